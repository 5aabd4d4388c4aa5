import type {
  Action,
  ProviderStatus,
  TaskEvent,
  TaskEventData,
  TaskEventKind,
  TaskState,
} from '@velmora/core/types'
import type {
  ApprovalView,
  OpenQuestion,
  SettingsView,
  TaskPreview,
  TaskView,
  ToolCallView,
} from '../../src/shared/bridge/index.ts'
import { mapValues } from '../../src/shared/mapValues.ts'
import { SWITCHES } from '../../src/shared/switches.ts'

/** The moment at which the sample world stands still. */
export const NOW = '2026-06-15T09:41:40.000Z'

export function minutesAgo(minutes: number): string {
  return new Date(Date.parse(NOW) - minutes * 60_000).toISOString()
}

export function sampleId(prefix: 'task' | 'tc' | 'apr' | 'evt', index: number): string {
  return `${prefix}_0mqf4k2${String(index).padStart(17, '0')}`
}

let made = 100

export function sampleTask(fields: Partial<TaskView> = {}): TaskView {
  const id = fields.id ?? sampleId('task', made++)
  const title = fields.title ?? 'Rename the holiday photos'
  const state = fields.state ?? 'completed'
  const ended = state === 'completed' || state === 'failed' || state === 'cancelled'
  const createdAt = fields.createdAt ?? minutesAgo(30)
  return {
    id,
    rootId: id,
    parentId: null,
    depth: 0,
    agentId: 'operator',
    title,
    intent: title,
    successCriteria: [],
    origin: { kind: 'local' },
    state,
    stateReason: null,
    pauseReason: null,
    autonomy: 'guided',
    grantExtensions: { apps: [], directories: [], domains: [] },
    execution: 'background',
    budget: { maxCostUsd: 2, maxSteps: 60, maxDurationMs: 1_800_000 },
    usage: {
      costUsd: 0.04,
      inputTokens: 18_400,
      outputTokens: 2_100,
      cacheReadTokens: 0,
      cacheWriteTokens: 0,
      modelCalls: 9,
      toolCalls: 12,
      activeMs: 80_000,
    },
    toolNames: [],
    model: 'claude-opus-5-5',
    result: null,
    error: null,
    createdAt,
    updatedAt: ended ? minutesAgo(20) : createdAt,
    startedAt: createdAt,
    endedAt: ended ? minutesAgo(20) : null,
    ...fields,
  }
}

export const INVOICES = sampleTask({
  id: sampleId('task', 1),
  title: 'Sort the invoices in Downloads by date',
  state: 'awaiting_approval',
  createdAt: minutesAgo(2),
})
export const HEADLINES = sampleTask({
  id: sampleId('task', 2),
  title: 'Headlines from example.com, with a sentence for each',
  state: 'running',
  createdAt: minutesAgo(4),
})

/** One task in every state, newest first. */
export const TASKS: readonly TaskView[] = [
  INVOICES,
  HEADLINES,
  sampleTask({
    title: 'Rename the holiday photos',
    createdAt: minutesAgo(50),
    result: {
      summary: 'All 214 photos now carry the date and the place, for example **2026-05-02 Lisbon 014.jpg**.',
      verification: 'verified',
      evidence: [
        {
          criterion: 'Every photo has a new name',
          toolCallIds: [sampleId('tc', 1)],
          explanation: 'The folder lists 214 files, all of the new form.',
          accepted: true,
        },
      ],
    },
  }),
  sampleTask({
    title: 'Draft a reply to the landlord',
    state: 'awaiting_clarification',
    createdAt: minutesAgo(65),
  }),
  sampleTask({
    title: 'Compare three phone contracts',
    state: 'paused',
    pauseReason: 'user',
    createdAt: minutesAgo(90),
  }),
  sampleTask({ title: 'Back up the studio folder', state: 'queued', createdAt: minutesAgo(120) }),
  sampleTask({ title: 'Plan the week from my calendar', state: 'planning', createdAt: minutesAgo(150) }),
  sampleTask({
    title: 'Fill in the travel expenses',
    state: 'waiting_for_resource',
    createdAt: minutesAgo(190),
  }),
  sampleTask({
    title: 'Find the warranty of the printer',
    state: 'failed',
    error: 'The page asked for a sign-in.',
    createdAt: minutesAgo(1500),
  }),
  sampleTask({ title: 'Order more paper', state: 'cancelled', createdAt: minutesAgo(1700) }),
  sampleTask({ title: 'Collect the meeting notes', state: 'draft', createdAt: minutesAgo(3000) }),
]

/** Long enough a list to show whether the page stays quick. */
export function manyTasks(count: number): readonly TaskView[] {
  const states: readonly TaskState[] = ['running', 'completed', 'completed', 'paused', 'failed', 'completed']
  return Array.from({ length: count }, (_, index) =>
    sampleTask({
      id: sampleId('task', 1000 + index),
      title: `Invoice run ${index + 1} for the studio`,
      state: states[index % states.length] ?? 'completed',
      createdAt: minutesAgo(index + 1),
    }),
  )
}

const DELETE_DUPLICATES: Action = {
  tool: 'files_delete',
  class: 'delete',
  summary: 'Delete 2 duplicate invoices',
  targets: [
    { kind: 'path', value: '/home/ana/Downloads/invoice-0412 (1).pdf' },
    { kind: 'path', value: '/home/ana/Downloads/invoice-0413 (1).pdf' },
  ],
  consequential: true,
  reversible: false,
  needsForeground: false,
  payloadDigest: '5d0c2f',
  digest: '9b1e44',
}

export function sampleApproval(fields: Partial<ApprovalView> = {}): ApprovalView {
  return {
    id: sampleId('apr', 1),
    taskId: INVOICES.id,
    toolCallId: sampleId('tc', 4),
    action: DELETE_DUPLICATES,
    preview: 'Downloads/invoice-0412 (1).pdf\nDownloads/invoice-0413 (1).pdf',
    reason: '"delete" actions need the user\'s approval.',
    cause: { kind: 'class', class: 'delete' },
    notes: [],
    grantTargets: [],
    state: 'pending',
    requestedAt: minutesAgo(1),
    expiresAt: minutesAgo(-23 * 60),
    decidedAt: null,
    decidedBy: null,
    note: null,
    ...fields,
  }
}

export function sampleQuestion(fields: Partial<OpenQuestion> = {}): OpenQuestion {
  const task = TASKS.find(({ state }) => state === 'awaiting_clarification')
  return {
    taskId: task?.id ?? '',
    taskTitle: task?.title ?? '',
    taskState: 'awaiting_clarification',
    toolCallId: sampleId('tc', 20),
    question: 'Should the reply accept the new rent or ask for a meeting first?',
    wantsSecret: false,
    options: ['Accept it', 'Ask for a meeting'],
    askedAt: minutesAgo(40),
    page: null,
    ...fields,
  }
}

export function sampleToolCall(fields: Partial<ToolCallView> = {}): ToolCallView {
  const seq = fields.seq ?? 1
  return {
    id: sampleId('tc', seq),
    taskId: INVOICES.id,
    seq,
    modelCallId: `call_${seq}`,
    messageSeq: seq,
    tool: 'files_list',
    input: { path: '/home/ana/Downloads' },
    action: {
      ...DELETE_DUPLICATES,
      tool: 'files_list',
      class: 'observe',
      summary: 'List the files in Downloads',
      targets: [{ kind: 'path', value: '/home/ana/Downloads' }],
      consequential: false,
      reversible: true,
    },
    decision: { effect: 'allow', layer: 'default', alwaysAsk: false, reason: 'looking is always allowed.' },
    approvalId: null,
    idempotencyKey: `key-${seq}`,
    state: 'succeeded',
    attempt: 1,
    resultText: '41 files',
    resultData: null,
    resultTruncated: false,
    error: null,
    verification: null,
    startedAt: minutesAgo(1.5),
    endedAt: minutesAgo(1.4),
    ...fields,
  }
}

/** What happened, as a test tells it: only the data that it is about. */
export type Happening = {
  readonly [Kind in TaskEventKind]: { readonly kind: Kind; readonly data?: Partial<TaskEventData[Kind]> }
}[TaskEventKind]

type SampleEvent = Partial<Omit<TaskEvent, 'kind' | 'data'>> & (Happening | { readonly kind?: never })

/** A word of the agent, unless the test says otherwise. */
export function sampleEvent(fields?: SampleEvent): TaskEvent
export function sampleEvent(fields: SampleEvent = {}): object {
  const seq = fields.seq ?? 1
  return {
    id: sampleId('evt', seq),
    taskId: INVOICES.id,
    seq,
    at: minutesAgo(1.4),
    kind: 'agent.message',
    data: {},
    ...fields,
  }
}

export const PROVIDERS: readonly ProviderStatus[] = [
  { id: 'files', title: 'Files', state: 'ready', detail: 'Ready', toolCount: 7 },
  { id: 'browser', title: 'Browser', state: 'ready', detail: 'Starts when a task needs it', toolCount: 14 },
  { id: 'desktop', title: 'Desktop', state: 'starting', detail: 'Starting', toolCount: 0 },
]

export const SETTINGS: SettingsView = {
  ...mapValues(SWITCHES, ({ initially }) => initially),
  defaultAutonomy: 'guided',
  taskBudgetUsd: 2,
  operatorDailyBudgetUsd: 10,
  globalDailyBudgetUsd: 20,
  spentTodayUsd: 0.42,
  model: 'claude-opus-5-5',
  effort: 'medium',
  notifications: 'all',
  stopShortcut: { accelerator: 'Control+Alt+Escape', registered: true, error: null },
  automationEnabled: true,
  onboardingCompleted: true,
  hasTray: true,
  backgroundNoticeMissed: false,
  damagedDatabase: null,
}

/** What the main process foresees for a task of the usual kind. */
export const TASK_PREVIEW: TaskPreview = {
  computer: { label: 'This computer', hostname: 'studio', os: 'Linux 6.8 (6.8.0, x64)' },
  agent: { id: 'operator', name: 'Velmora', model: 'claude-opus-5-5', effort: 'medium' },
  toolGroups: [{ category: 'files', label: 'Files in allowed folders', tools: 7 }],
  mayUseForeground: true,
  starting: [],
  unavailable: [],
  autonomy: 'guided',
  budgetUsd: 2,
  asksFirst: 'Consequential steps ask you first: saving files or running programs.',
  model: { ok: true },
  automationEnabled: true,
  stopShortcut: 'Ctrl+Alt+Esc',
}
