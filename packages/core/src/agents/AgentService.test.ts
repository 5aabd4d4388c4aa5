import { homedir } from 'node:os'
import { join } from 'node:path'
import { defaultRedactor } from '@velmora/ground'
import { expect, it, test } from 'vitest'
import { ScriptedProvider } from '../agent/ScriptedProvider.ts'
import { testEngine } from '../engine/testing/testEngine.ts'
import { Scheduler } from '../schedule/Scheduler.ts'
import { answer, TestTools, testTool } from '../testing/testTools.ts'
import { TaskToolsProvider } from '../tools/builtin/task/TaskToolsProvider.ts'
import { ToolRegistry } from '../tools/ToolRegistry.ts'
import { NEW_SPECIALIST } from '../types/agent.ts'
import type { Verification } from '../types/task.ts'
import { AgentService } from './AgentService.ts'
import type { AgentInput } from './records.ts'

const FILES = { tools: ['files_read'] }

async function open() {
  const { engine, store } = await testEngine({})
  // Its tasks stay queued until the test ends them.
  await engine.shutdown()
  const tools = ['files_read', 'files_write'].map(name => testTool(name, { run: () => answer('ok') }))
  const registry = new ToolRegistry([
    new TaskToolsProvider({ store, redactor: defaultRedactor }),
    new TestTools(tools),
  ])
  const folders = () => [{ name: 'Downloads', path: '~/Téléchargements' }]
  const agents = new AgentService({ store, engine, registry, folders })
  const test = (id: string, verification: Verification = 'unverified') => {
    const task = agents.testRun(id, 'Try it')
    const result = { summary: 'Done.', verification, evidence: [] }
    store.updateTask(task.id, { state: 'completed', result, endedAt: '2026-06-01T10:00:00.000Z' })
    return task
  }
  const turnedOn = (input: Partial<AgentInput> = {}) => {
    const { id } = agents.create({ name: 'Writer', purpose: '', ...input })
    test(id)
    return agents.setEnabled(id, true)
  }
  return { agents, engine, store, test, turnedOn }
}

it('creates a specialist that may do little and is off', async () => {
  const { agents } = await open()
  expect(agents.create({ name: ' Résumé   reader ', purpose: '' })).toMatchObject({
    id: 're-sume-reader',
    name: 'Résumé reader',
    grants: { tools: ['task_*'], apps: [], directories: [], domains: [], scope: 'strict' },
    autonomy: 'guided',
    memoryScope: 'private',
    model: { provider: 'anthropic', model: 'claude-opus-5-5', effort: 'medium' },
    budget: NEW_SPECIALIST.budget,
    notifications: { onComplete: true, onApproval: true, onFailure: true },
    delegation: { canDelegateTo: [], maxDepth: 0 },
    enabled: false,
    test: { state: 'none', detail: 'Not tested yet.' },
  })
  const budgeted = { name: 'Operator', purpose: '', budget: { perRunUsd: 5 }, grants: FILES }
  expect(agents.create({ ...budgeted, delegation: { canDelegateTo: ['operator'] } })).toMatchObject({
    id: 'operator-2',
    budget: { perDayUsd: 5 },
    grants: { tools: ['files_read', 'task_*', 'agents_delegate'] },
    delegation: { maxDepth: 1 },
  })
  agents.update('operator-2', { name: 'Invoices™', purpose: '' })
  expect(agents.create({ name: 'Operator', purpose: '' }).id).toBe('operator-3')
  expect(agents.create({ name: 'Invoices', purpose: '' }).id).toBe('invoices')
  expect(agents.list().map(({ name }) => name)).toEqual([
    'Velmora',
    'Invoices',
    'Invoices™',
    'Operator',
    'Résumé reader',
  ])
})

test.each<[input: Partial<AgentInput>, sentence: string]>([
  [{ name: 'VELMORA' }, 'There is already an agent called "Velmora".'],
  [{ instructions: 'Use sk-ant-api03-abcdefghijklmnopqrst.' }, 'The instructions look like they contain'],
  [{ grants: { tools: ['files_burn'] } }, 'No tool matches "files_burn".'],
  [{ grants: { tools: ['a b'] } }, '"a b" is not a valid tool name or pattern.'],
  [{ grants: { directories: ['Documents'] } }, '"Documents" is not a full folder path.'],
  [{ grants: { domains: ['https://example.com'] } }, '"https://example.com" is not a website name'],
  [{ budget: { perRunUsd: 5, perDayUsd: 3 } }, 'The daily budget must be at least the per-run budget.'],
  [{ budget: { maxDurationMs: 30_000 } }, 'The time limit must be between 60000 and 28800000.'],
  [{ delegation: { canDelegateTo: ['nobody'] } }, 'There is no agent "nobody" to delegate to.'],
  [{ delegation: { maxDepth: 3.4 } }, 'The delegation depth must be between 0 and 3.'],
  [{ accounts: ['conn_1'] }, 'One of the chosen connections no longer exists.'],
  [{ successCriteria: ['x'.repeat(501)] }, `Success criteria: "${'x'.repeat(40)}…" is too long.`],
])('refuses %o', async (input, sentence) => {
  const { agents } = await open()
  expect(() => agents.create({ name: 'Writer', purpose: '', ...input })).toThrow(sentence)
  expect(agents.list()).toHaveLength(1)
})

it('turns a specialist on after one test run, and off when what it does changes', async () => {
  const { agents, engine, test } = await open()
  const { id } = agents.create({
    name: 'Writer',
    purpose: '',
    grants: FILES,
    alwaysAsk: ['input', 'execute'],
  })
  expect(() => agents.setEnabled(id, true)).toThrow('Run a test first')
  const cancelled = agents.testRun(id, 'Try it')
  expect(() => agents.testRun(id, 'Again')).toThrow('A test run of this agent is already in progress.')
  engine.cancelTask(cancelled.id)
  expect(agents.get(id)?.test).toMatchObject({ state: 'failed', detail: 'The test run ended cancelled.' })
  test(id, 'failed')
  expect(() => agents.setEnabled(id, true)).toThrow('Run a test first')
  test(id)
  expect(agents.setEnabled(id, true)).toMatchObject({ enabled: true, test: { state: 'passed' } })

  const same = {
    name: 'Author',
    purpose: 'Writes.',
    budget: { perRunUsd: 1 },
    alwaysAsk: ['execute', 'input'],
  }
  expect(agents.update(id, { ...same, alwaysAsk: ['execute', 'input'] })).toMatchObject({ enabled: true })
  expect(agents.update(id, { name: 'Author', purpose: '', model: { effort: 'high' } })).toMatchObject({
    enabled: false,
    test: { state: 'none' },
  })
  expect(() => agents.setEnabled('operator', false)).toThrow('The built-in operator cannot be turned off.')
})

it('keeps a tool that is gone for a while when something else changes, and takes no further one', async () => {
  const { agents, store, turnedOn } = await open()
  const { id, grants } = turnedOn({ grants: FILES })
  const agent = store.getAgent(id)
  const tools = ['notes_add', ...grants.tools]
  if (agent) store.upsertAgent({ ...agent, grants: { ...grants, tools } })
  const form = { name: 'Author', purpose: '', grants: { ...grants, tools } }
  expect(agents.update(id, form)).toMatchObject({ name: 'Author', enabled: true, grants: { tools } })
  const further = { ...grants, tools: [...tools, 'notes_burn'] }
  expect(() => agents.update(id, { ...form, grants: further })).toThrow('No tool matches "notes_burn".')
})

it('deletes a specialist with its memory, and leaves those that handed work to it as they are', async () => {
  const { agents, engine, store, turnedOn } = await open()
  const { id } = turnedOn()
  const lead = turnedOn({ name: 'Lead', grants: FILES, delegation: { canDelegateTo: [id], maxDepth: 2 } })
  store.insertMemory({
    id: 'mem_1',
    agentId: id,
    text: 'Short letters.',
    sourceTaskId: '',
    createdAt: '2026-06-01T10:00:00.000Z',
  })
  const scheduler = new Scheduler({ store, engine })
  const schedule = scheduler.create({ name: 'Daily', prompt: 'Write', cron: '@daily', agentId: id })
  expect(() => agents.remove(id)).toThrow('Writer has schedules. Delete them first.')
  scheduler.remove(schedule.id)
  const task = engine.createTask({ intent: 'Write', agentId: id })
  expect(() => agents.remove(id)).toThrow('Writer has unfinished tasks. Cancel or finish them first.')
  engine.cancelTask(task.id)

  agents.remove(id)
  expect(store.listMemories({ agentId: id })).toEqual([])
  expect(agents.get(lead.id)).toMatchObject({ enabled: true, delegation: { canDelegateTo: [] } })
  // Its form sends everything, so nothing may look changed by the deletion.
  const { grants } = agents.get(lead.id) ?? lead
  const unchanged = { grants, delegation: { canDelegateTo: [], maxDepth: 0 } }
  expect(agents.update(lead.id, { name: 'Head', purpose: '', ...unchanged }).enabled).toBe(true)
})

it('cuts a drafted specialist down to what its job needs, and says what it cut', async () => {
  const { agents, store } = await open()
  const proposal = {
    name: '',
    purpose: 'Drafts replies.',
    instructions: 'Use the key sk-ant-api03-abcdefghijklmnopqrst.',
    tools: ['*_*', 'files_read', 'mail_send'],
    directories: ['/home/ana/Requests', '~/Downloads', 'Desktop', '../shared'],
    apps: ['npm'],
    domains: ['*', '*.example.com'],
    autonomy: 'trusted',
    per_run_usd: 5,
    can_delegate_to: ['operator', 'nobody'],
    schedule: { cron: ' 0  8 * * 1-5', prompt: '' },
  }
  const draft = (input: Partial<Omit<typeof proposal, 'schedule'>> & { schedule?: { cron: string } }) =>
    agents.draft(
      'Reply to requests each morning',
      new ScriptedProvider([{ toolCalls: [{ name: 'propose_specialist', input }], costUsd: 0.01 }]),
    )
  expect(await draft(proposal)).toEqual({
    input: {
      name: 'New specialist',
      purpose: 'Drafts replies.',
      instructions: 'Use the key [REDACTED].',
      grants: {
        tools: ['files_read', 'task_*'],
        apps: [],
        directories: ['/home/ana/Requests', join(homedir(), 'Downloads'), join(homedir(), 'Desktop')],
        domains: ['*.example.com'],
        scope: 'strict',
      },
      autonomy: 'guided',
      alwaysAsk: [],
      memoryScope: 'private',
      budget: { perRunUsd: 2, perDayUsd: 2 },
      outputFormat: '',
      successCriteria: [],
      delegation: { canDelegateTo: ['operator'], maxDepth: 1 },
    },
    notes: [
      'A draft never gets every tool; only the tools it named are kept.',
      'Unknown tools left out: mail_send.',
      'Folders must be full paths; left out: ../shared.',
      'A draft never gets every website; only the sites it named are kept.',
      'Programs left out: npm. Agents use the windows of programs only on Windows. "Run a program" runs git, node, python, py and no others.',
      'Drafts start in Guided autonomy; you can raise it yourself after testing.',
      'Per-run budget capped at $2.00 for a new specialist.',
    ],
    suggestedSchedule: { cron: '0 8 * * 1-5', prompt: 'Drafts replies.', description: 'Weekdays at 08:00' },
  })
  expect((await draft({ schedule: { cron: '0 0 8 * * 1' } })).notes).toEqual([
    'The suggested timetable was not valid (A schedule needs 5 fields (minute hour day month weekday); got 6.); add one in Schedules after testing.',
  ])
  const unlimited = await draft({ tools: ['files_*'] })
  expect(unlimited.input.grants?.scope).toBe('open')
  expect(unlimited.notes).toEqual(['It names no folder, so it asks you before it first uses one.'])
  await expect(draft({ name: 'Cheap', per_run_usd: 0.004 })).rejects.toThrow(
    'The per-run budget must be between 0.01 and 100.',
  )
  const offline = new ScriptedProvider(() => {
    throw new TypeError('fetch failed')
  })
  await expect(agents.draft('Reply', offline)).rejects.toThrow(
    'The model provider is unreachable right now. Try again.',
  )
  const plain = 'It took too long. Try again, or pick another model.'
  const slow = Object.assign(offline, { explainError: () => ({ pause: true as const, message: '', plain }) })
  await expect(agents.draft('Reply', slow)).rejects.toThrow(/another model\.$/)
  const written = 'Here it is:\n```json\n{"name": "Typed", "purpose": "Reply"}\n```'
  const writer = new ScriptedProvider([{ text: written }])
  expect((await agents.draft('Reply', writer)).input.name).toBe('Typed')
  expect(writer.requests[0]?.system).toContain('Downloads is "~/Téléchargements"')
  await expect(agents.draft('Reply', new ScriptedProvider([{ text: 'No.', costUsd: 0.01 }]))).rejects.toThrow(
    'No draft came back.',
  )
  const since = '2026-01-01T00:00:00.000Z'
  expect(store.sumUsage({ since, agentId: 'operator', category: 'model' })).toBeCloseTo(0.05)
  expect(agents.list()).toHaveLength(1)
})
