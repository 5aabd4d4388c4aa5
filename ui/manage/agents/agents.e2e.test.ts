import type { AgentDraft, MemoryEntry } from '@velmora/core/types'
import { expect } from 'vitest'
import type { ToolView } from '../../../src/shared/bridge/index.ts'
import { SIGNED_OUT } from '../../testing/account.ts'
import { sampleAgent, sampleMemory, UNTESTED, VELMORA } from '../../testing/automation.ts'
import { lookAt } from '../../testing/lookAt.ts'
import { sampleTask } from '../../testing/samples.ts'
import { test } from '../../testing/test.ts'

const tool = (name: string, title: string, category: ToolView['category'], group: string) => ({
  name,
  title,
  category,
  group,
})
const FILES = 'Files in allowed folders'
const TOOLS: readonly ToolView[] = [
  tool('task_complete', 'Finish task', 'task', 'Task control'),
  tool('agents_delegate', 'Delegate to a specialist', 'agents', 'Other agents'),
  tool('memory_recall', 'Recall from memory', 'memory', 'Its own memory (saving asks first)'),
  tool('files_list', 'List folder', 'files', FILES),
  tool('files_read', 'Read file', 'files', FILES),
  tool('files_write', 'Write file', 'files', FILES),
  tool('terminal_run', 'Run a program', 'terminal', 'Approved terminal programs'),
  tool('desktop_open_app', 'Open an app', 'desktop', 'Windows apps (mouse and keyboard)'),
  tool('web_read', 'Read a web page', 'browser', 'Web browser (its own profile)'),
]
const DRAFTER = sampleAgent('request-drafter', 'Request drafter')
const TIDIER = sampleAgent('report-tidier', 'Report tidier', {
  ...UNTESTED,
  purpose: 'Sorts the files in the Reports folder into subfolders by month.',
})
const LEAD = { ...VELMORA, delegation: { canDelegateTo: ['request-drafter'], maxDepth: 2 } }
const LETTERS = '/home/ana/Documents/Correspondence/Landlord/Letters'
const DRAFT: AgentDraft = {
  input: {
    name: 'Request drafter 2',
    purpose: 'Drafts replies to new requests; never sends anything.',
    instructions: 'Each morning, read the requests that arrived in the Requests folder since the last run.',
    grants: {
      tools: ['files_*', 'task_*', 'mail_send'],
      apps: [],
      directories: ['/home/ana/Requests'],
      domains: [],
      scope: 'strict',
    },
    autonomy: 'guided',
    alwaysAsk: ['write_local'],
    memoryScope: 'shared_read',
    budget: { perRunUsd: 2, perDayUsd: 4 },
    successCriteria: ['Every new request has a draft', 'Nothing was sent'],
  },
  notes: ['Per-run budget capped at $2.00 for a new specialist.'],
  suggestedSchedule: {
    cron: '0 8 * * 1-5',
    prompt: 'Draft a reply to each new request.',
    description: 'Weekdays at 08:00',
  },
}
const route = { view: 'agents' } as const
const answers = {
  listAgents: () => [LEAD, DRAFTER, TIDIER],
  listTools: () => TOOLS,
  draftAgent: () => DRAFT,
  listMemories: () => [
    sampleMemory(1, 'Ana signs replies to clients with “Kind regards, Ana”.'),
    sampleMemory(12, 'Requests about invoices go to Requests/Accounts.', { promotedFrom: 'operator' }),
  ],
}

test.for([
  { width: 1200, height: 800 },
  { width: 880, height: 600 },
])('Everybody can read and use the agents at $width × $height', async (size, { open }) => {
  const { page } = await open({ ...size, route, answers })
  await page.getByRole('button', { name: 'Memory', exact: true }).nth(1).click()
  await page.getByText('Kind regards, Ana').waitFor()
  expect(await lookAt(page, `agents-${size.width}`)).toEqual([])
  await page.getByRole('button', { name: 'Specialists and connections' }).click()
  expect(await lookAt(page, `agents-handoff-${size.width}`)).toEqual([])
  await page.getByRole('button', { name: 'Cancel', exact: true }).click()
  await page.getByRole('button', { name: 'New specialist' }).click()
  await page.keyboard.type('Draft replies')
  expect(await lookAt(page, `agents-describe-${size.width}`)).toEqual([])
  await page.getByRole('button', { name: 'Draft it' }).click()
  await page.getByRole('heading', { name: 'New specialist' }).waitFor()
  expect(await lookAt(page, `agent-form-${size.width}`)).toEqual([])
  await page.getByLabel('Step limit').scrollIntoViewIfNeeded()
  expect(await lookAt(page, `agent-form-middle-${size.width}`)).toEqual([])
  await page.getByLabel('Output format').scrollIntoViewIfNeeded()
  expect(await lookAt(page, `agent-form-end-${size.width}`)).toEqual([])
})

test('A drafted specialist is reviewed, narrowed further and saved', async ({ open }) => {
  let choose = (_: string) => {}
  const chooseDirectory = () => new Promise<string>(resolve => (choose = resolve))
  const { page, bridge } = await open({
    route,
    answers: { ...answers, createAgent: () => TIDIER, chooseDirectory },
  })
  await page.getByRole('button', { name: 'New specialist' }).click()
  await page.keyboard.type('Draft replies')
  await page.getByRole('button', { name: 'Draft it' }).click()
  // Whoever wants another draft has only to change a few words.
  await page.getByRole('button', { name: 'Create specialist' }).waitFor()
  await page.getByRole('button', { name: 'Cancel', exact: true }).click()
  await page.getByRole('button', { name: 'New specialist' }).click()
  expect(await page.getByLabel('Describe the specialist').inputValue()).toBe('Draft replies')
  await page.getByRole('button', { name: 'Draft it' }).click()
  const read = page.getByLabel('Read file')
  expect(await read.isDisabled()).toBe(true)
  await page.getByRole('button', { name: 'Add folder…' }).click()
  await page.getByRole('button', { name: 'files_*' }).click()
  await page.getByRole('button', { name: 'mail_send' }).click()
  expect(await read.isChecked()).toBe(false)
  await read.check()
  // What was changed while the system's dialog was open stays.
  choose(LETTERS)
  await page.getByText(LETTERS).waitFor()
  // However long its path is, a folder covers nothing beside it.
  const [folder, apps] = [
    await page.getByText(LETTERS).boundingBox(),
    await page.getByLabel('Apps (').boundingBox(),
  ]
  expect((folder?.x ?? 0) + (folder?.width ?? 0)).toBeLessThan(apps?.x ?? 0)
  await page.getByLabel('Websites (').fill(' example.com \n\n')
  const steps = page.getByLabel('Step limit')
  await steps.fill('')
  await steps.pressSequentially('25')
  expect(await steps.inputValue()).toBe('25')
  await page.getByLabel('Always ask before: running programs').check()
  await page.getByLabel('finishes').uncheck()
  await page.getByRole('checkbox', { name: 'Velmora' }).check()
  await page.getByRole('button', { name: 'Create specialist' }).click()
  await page.getByRole('button', { name: 'New specialist' }).waitFor()
  expect(bridge.callsOf('createAgent')).toEqual([
    [
      {
        ...DRAFT.input,
        grants: {
          ...DRAFT.input.grants,
          tools: ['task_*', 'files_read', 'agents_delegate'],
          directories: ['/home/ana/Requests', LETTERS],
          domains: ['example.com'],
        },
        alwaysAsk: ['write_local', 'execute'],
        budget: { perRunUsd: 2, perDayUsd: 4, maxSteps: 25 },
        notifications: { onComplete: false },
        delegation: { canDelegateTo: ['operator'], maxDepth: 1 },
      },
    ],
  ])
  await page.getByRole('button', { name: 'New specialist' }).click()
  expect(await page.getByLabel('Describe the specialist').inputValue()).toBe('')
})

test('A draft that comes late waits for the form that is being filled in', async ({ open }) => {
  let deliver = (_: AgentDraft) => {}
  const draftAgent = () => new Promise<AgentDraft>(resolve => (deliver = resolve))
  const { page, bridge } = await open({
    route,
    answers: { ...answers, draftAgent, updateAgent: () => DRAFTER },
  })
  await page.getByRole('button', { name: 'New specialist' }).click()
  await page.keyboard.type('Draft replies')
  await page.getByRole('button', { name: 'Draft it' }).click()
  await page.getByRole('button', { name: 'Edit' }).first().click()
  await page.getByLabel('Name', { exact: true }).fill('Letter drafter')
  deliver(DRAFT)
  await page.clock.runFor(500)
  await page.getByRole('button', { name: 'Save changes' }).click()
  await page.getByText('Velmora narrowed the draft:').waitFor()
  // Everything else is sent as it was, in its order, so that the specialist stays on.
  const { grants, delegation, accounts, successCriteria } = DRAFTER
  expect(bridge.callsOf('updateAgent')).toMatchObject([
    [DRAFTER.id, { name: 'Letter drafter', grants, delegation, accounts, successCriteria }],
  ])
})

test('A specialist is tested and turned off, and Velmora may hand work to it', async ({ open }) => {
  const task = sampleTask({ title: 'Report tidier (test run)', state: 'running' })
  const { page, bridge } = await open({
    route,
    answers: {
      ...answers,
      setAgentEnabled: () => {
        throw new Error('The agent service is not ready.')
      },
      updateAgent: () => LEAD,
      testAgent: () => task,
    },
  })
  const card = (id: string) => page.locator(`[data-agent="${id}"]`)
  expect(await card('operator').getByRole('switch').count()).toBe(0)
  expect(await card('report-tidier').getByRole('switch').isDisabled()).toBe(true)
  expect(await card('request-drafter').locator('.item-facts').textContent()).toBe(
    'Guided · tools: List folder, Read file, Write file · folders: /home/ana/Requests · nothing else · $0.50 per run, $2.00 per day · up to 500 steps and 8 h 00 min a run · memory: private',
  )
  await page.getByRole('switch', { name: 'Turn off Request drafter' }).click()
  await card('request-drafter').getByRole('alert').getByText('not ready').waitFor()

  await page.getByRole('button', { name: 'Specialists and connections' }).press('Enter')
  // The first choice has the focus, and afterwards the button that led here.
  await page.keyboard.press('Space')
  await page.getByLabel('Report tidier (off — used once it is turned on)').check()
  await page.getByRole('button', { name: 'Save' }).click()
  await expect
    .poll(() => card('operator').locator(':focus').textContent())
    .toBe('Specialists and connections')
  expect(bridge.callsOf('updateAgent')).toMatchObject([
    ['operator', { delegation: { canDelegateTo: ['report-tidier'], maxDepth: 2 }, accounts: [] }],
  ])

  await card('report-tidier').getByRole('button', { name: 'Run a test' }).click()
  // What it begins with can be gone on from, or replaced.
  await page.keyboard.type(' Only those of May.')
  expect(await page.getByLabel('Test request').inputValue()).toMatch(/\w\. Only those of May\.$/)
  await page.getByLabel('Test request').fill('Sort the reports of May')
  await page.getByRole('button', { name: 'Run test now' }).click()
  await expect.poll(() => bridge.callsOf('getTaskDetail')).toEqual([[task.id]])
  expect(bridge.callsOf('testAgent')).toEqual([['report-tidier', 'Sort the reports of May']])
})

test('An agent on Claude is held to its own limits', async ({ open }) => {
  const getAccountStatus = () => ({ ...SIGNED_OUT, aiSource: 'byok' }) as const
  const { page } = await open({ route, answers: { ...answers, getAccountStatus } })
  await page.locator('[data-agent="request-drafter"]').getByText('up to 40 steps and 20 min a run').waitFor()
})

test('A memory is shared and deleted', async ({ open }) => {
  let own: readonly MemoryEntry[] = answers.listMemories()
  const { page, bridge } = await open({
    route,
    answers: {
      ...answers,
      listAgents: () => [LEAD],
      listMemories: agentId => (agentId === null ? [] : own),
      shareMemory: () => {
        own = own.slice(1)
        return sampleMemory(1, '')
      },
      deleteMemory: () => {
        own = []
      },
    },
  })
  await page.getByText('No specialists yet.').waitFor()
  await page.getByRole('button', { name: 'Memory', exact: true }).click()
  await page.getByRole('button', { name: 'Share' }).first().click()
  await expect.poll(() => page.getByRole('button', { name: 'Share' }).count()).toBe(1)
  await page.getByRole('button', { name: 'Delete' }).click()
  await page.getByText('Nothing remembered yet.').waitFor()
  await page.getByRole('button', { name: 'Show' }).click()
  await expect.poll(() => bridge.callsOf('listMemories').at(-1)).toEqual([null])
})
