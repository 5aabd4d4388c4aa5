import {
  type Approval,
  createDefaultOperatorAgent,
  ScriptedProvider,
  SqliteStore,
  type TaskEngine,
  TaskToolsProvider,
  ToolRegistry,
} from '@velmora/core'
import { sampleAction, sampleCall } from '@velmora/core/testing'
import { AgreedPrograms } from '@velmora/git'
import { defaultRedactor, newId } from '@velmora/ground'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AccountManager } from '../account/AccountManager.ts'
import { ANTHROPIC_KEY } from '../account/anthropicKey.ts'
import type { SecretStore } from '../account/secrets.ts'
import { operatorAgent } from '../settings/operator.ts'
import { idleEngine } from '../testing/idleEngine.ts'
import { openSecrets } from '../testing/openSecrets.ts'
import { accountMethods } from './account.ts'
import { approvalMethods } from './approvals.ts'
import { modelKeyMethods } from './modelKey.ts'
import { taskMethods } from './tasks.ts'

let store: SqliteStore
let secrets: SecretStore
let engine: TaskEngine
let registry: ToolRegistry
const modelFor = () => new ScriptedProvider([])

beforeEach(async () => {
  vi.stubEnv('ANTHROPIC_API_KEY', '')
  store = await SqliteStore.open(':memory:')
  store.upsertAgent(createDefaultOperatorAgent(new Date().toISOString()))
  registry = new ToolRegistry([new TaskToolsProvider({ store, redactor: defaultRedactor })])
  engine = idleEngine(store, registry)
  secrets = await openSecrets()
})
afterEach(() => vi.unstubAllEnvs())

const tasks = () =>
  taskMethods({
    engine,
    store,
    registry,
    modelFor,
    settings: { operator: () => operatorAgent(store), stopShortcut: () => 'Control+Alt+Escape' },
    openQuestions: () => [],
    secrets: { retry: async () => {} },
    stopAll: reason => engine.stopAll(reason),
  })

test('the page gives a task, sees it in the list and stops everything', async () => {
  const task = await tasks().createTask({ intent: 'Tidy the desk', autonomy: 'suggest' })
  expect(task).toMatchObject({ state: 'queued', autonomy: 'suggest', origin: { kind: 'local' } })
  expect(task).not.toHaveProperty('systemPrompt')
  await tasks().stopAll()
  expect(await tasks().listTasks()).toMatchObject([
    { id: task.id, state: 'paused', stateReason: 'Stopped: Stopped from the Velmora window' },
  ])
  const resultText = 'The user answered: Comma'
  for (const seq of [1, 2]) store.insertToolCall(sampleCall(`tc${seq}`, { taskId: task.id, seq, resultText }))
  expect(await tasks().getTaskDetail(task.id)).toMatchObject({
    task: { id: task.id },
    agentName: 'Velmora',
    toolCalls: [{ resultText }, { resultText }],
    subtasks: [],
  })
  expect(await tasks().getTaskDetail(newId('task'))).toBeNull()
})

test('a follow-up is called what the user asked now', async () => {
  const intent = 'And the shelf\n\n[Earlier in this conversation]\nYou: Tidy the desk'
  expect(await tasks().createTask({ intent })).toMatchObject({ title: 'And the shelf', intent })
})

test('a task that lacks its key has the keyring asked again before it starts', async () => {
  let unlocked = false
  const ready = vi.fn(() => (unlocked ? { ok: true as const } : { ok: false as const, reason: 'No key.' }))
  const methods = taskMethods({
    engine,
    store,
    registry,
    modelFor: () => Object.assign(new ScriptedProvider([]), { ready }),
    settings: { operator: () => operatorAgent(store), stopShortcut: () => '' },
    openQuestions: () => [],
    secrets: {
      retry: async () => {
        unlocked = true
      },
    },
    stopAll: () => {},
  })
  await methods.createTask({ intent: 'Tidy the desk' })
  expect(unlocked).toBe(true)
})

test('a stop that failed is not reported as done', () => {
  const broken = taskMethods({
    engine,
    store,
    registry,
    modelFor,
    settings: { operator: () => operatorAgent(store), stopShortcut: () => '' },
    openQuestions: () => [],
    secrets: { retry: async () => {} },
    stopAll: () => {
      throw new Error('database is locked')
    },
  })
  expect(() => broken.stopAll()).toThrow('database is locked')
})

test('the preview says what the task may use and what it asks first', async () => {
  const preview = await tasks().previewTask({ autonomy: 'guided' })
  expect(preview).toMatchObject({
    agent: { id: 'operator', effort: 'medium' },
    toolGroups: [
      { category: 'agents', label: 'Other agents', tools: 1 },
      { category: 'task', label: 'Task control', tools: 5 },
    ],
    mayUseForeground: false,
    budgetUsd: 2,
    asksFirst:
      'Consequential steps ask you first: saving files, running programs, deleting, sending, publishing, buying, installing or changing security settings — and so does the first use of any app, folder or site.',
    model: { ok: true },
    stopShortcut: 'Ctrl+Alt+Esc',
  })
  expect(() => tasks().previewTask({ autonomy: 'guided', agentId: 'nobody' })).toThrow(
    'That agent is not available. Turn it on in Settings → Agents first.',
  )
  expect(() => tasks().previewTask({ autonomy: 'guided', budgetUsd: 0.01 })).toThrow(
    'The budget must be between 0.05 and 100.',
  )
})

test('a decision is checked before it counts, and a rejection remembers nothing', async () => {
  const { decideApproval, listPendingApprovals, deleteRule } = approvalMethods({ engine, store })
  const approval = askForApproval()
  expect(await listPendingApprovals()).toHaveLength(1)
  expect(() => decideApproval('x', 'maybe', { note: 1 })).toThrow('The note must be text.')
  expect(() => decideApproval('x', 'maybe', {})).toThrow('The decision must be one of: approve, reject.')
  expect(() => decideApproval('x', 'reject')).toThrow('Approval id is not a valid id.')
  const decide = vi.spyOn(engine, 'decideApproval')
  expect(
    await decideApproval(approval.id, 'reject', { note: '  ', remember: true, folder: true, alike: true }),
  ).toMatchObject({
    state: 'rejected',
    note: null,
  })
  expect(decide).toHaveBeenCalledWith(
    approval.id,
    'reject',
    { kind: 'local' },
    { remember: false, folder: false, alike: false },
  )
  expect(() => decideApproval(approval.id, 'approve')).toThrow('Approval is already rejected.')
  expect(() => deleteRule('rule-1')).toThrow('That rule no longer exists.')
})

test('what git may run for a project stands among the rules, and can be taken back', async () => {
  const { listRules, deleteRule } = approvalMethods({ engine, store })
  const programs = {
    folder: '/boats',
    text: '.husky/_ (core.hookspath)\nsign (gpg.program)',
    files: new Map(),
    folders: new Set<string>(),
    looksFurther: false,
    followsTexts: false,
    lasts: true,
  }
  const agreed = new AgreedPrograms(store)
  for (const digest of ['a', 'b']) agreed.add({ ...programs, digest })
  const [rule, ...others] = await listRules()
  expect([rule, others]).toMatchObject([
    {
      effect: 'allow',
      note: 'Git runs or follows what came with this project: .husky/_ (core.hookspath), sign (gpg.program)',
      targets: [{ kind: 'path', pattern: '/boats' }],
    },
    [],
  ])
  const isKnown = () => ['a', 'b'].map(digest => agreed.includes({ ...programs, digest }))
  expect(isKnown()).toEqual([true, true])
  expect(await deleteRule(rule?.id ?? '')).toEqual([])
  expect(isKnown()).toEqual([false, false])
})

function askForApproval(): Approval {
  const task = engine.createTask({ intent: 'Delete the drafts' })
  return engine.approvals.request({
    taskId: task.id,
    toolCallId: newId('call'),
    preview: '',
    action: sampleAction({ class: 'delete', consequential: true }),
  })
}

test('a stored key wins over the environment’s, and either lets Anthropic run the agent', async () => {
  const changed = vi.fn()
  const account = accountMethods(
    new AccountManager({
      store,
      secrets,
      changed,
      log: { info() {}, warn() {}, error() {} },
      apiOrigin: 'https://account.example',
      apiHeaders: {},
      version: '1.0',
      hostIdentity: () => Promise.reject(new Error('nobody signs in')),
      applyRevocation: async () => {},
      askApproval() {},
      openExternal() {},
    }),
  )
  const apiKeyChanged = vi.fn()
  const platform = { host: { installed: false }, desktop: { openAddress: vi.fn() } }
  const key = modelKeyMethods({ secrets, platform, apiKeyChanged })

  expect(await account.getAccountStatus()).toMatchObject({
    state: 'signed_out',
    aiSource: 'local',
    byokSet: false,
  })
  vi.stubEnv('ANTHROPIC_API_KEY', ' environment-key-1234 ')
  expect(await key.getApiKeyStatus()).toMatchObject({ source: 'environment', hint: '····1234' })
  expect(await account.getAccountStatus()).toMatchObject({ aiSource: 'byok', byokSet: false })
  expect(await key.setApiKey(' stored-key-5678 ')).toMatchObject({ source: 'stored', hint: '····5678' })
  expect(secrets.get(ANTHROPIC_KEY)).toBe('stored-key-5678')
  expect(await account.setAiSource('local')).toMatchObject({ aiSource: 'local', byokSet: true })
  expect(changed).toHaveBeenCalledOnce()
  expect(await key.clearApiKey()).toMatchObject({ source: 'environment' })
  expect(apiKeyChanged).toHaveBeenCalledTimes(2)
  await expect(key.setApiKey('two words')).rejects.toThrow('The key should be a single line with no spaces.')

  expect(await key.checkApiKey('two words')).toMatchObject({ ok: false, reason: 'malformed' })
  vi.stubEnv('VELMORA_TEST_KEYCHECK', 'rate_limited')
  expect(await key.checkApiKey(`sk-ant-${'a'.repeat(20)}`)).toMatchObject({ reason: 'rate_limited' })
  expect(() => key.openExternal('https://elsewhere.example')).toThrow('The page must be one of')
})
