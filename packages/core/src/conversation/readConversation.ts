import type { Redactor } from '@velmora/ground'
import { whyFailed } from '../engine/whyPaused.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import type { TaskSummary } from '../store/taskLists.ts'
import type { TaskEvent, TaskEventKind } from '../types/events.ts'
import { TERMINAL_TASK_STATES } from '../types/task.ts'
import { answerIn, type ToolCallState } from '../types/toolCall.ts'
import { turnsIn } from './joinedWords.ts'
import type { ConversationPart, EarlierStep, Said } from './records.ts'
import { requestAgain, requestOf, turnsOf } from './requestText.ts'

export interface ConversationSources {
  readonly store: Pick<
    SqliteStore,
    'getSchedule' | 'getToolCall' | 'listFamilyEvents' | 'listTasksBefore' | 'listToolCalls'
  >
  readonly redactor: Redactor
}

/**
 * The one record of what was said and done before a task, oldest first. The page shows it, and the task's agent is told
 * it. A part is read when it is asked for, and stays the same once its task has ended.
 */
export function* conversationBefore(
  sources: ConversationSources,
  task: Pick<TaskSummary, 'id' | 'intent' | 'parentId'>,
): Generator<ConversationPart, void> {
  for (const read of partsBefore(sources, task)) yield read()
}

/** The same for who wants a certain part. */
export function partsBefore(
  sources: ConversationSources,
  task: Pick<TaskSummary, 'id' | 'intent' | 'parentId'>,
): readonly (() => ConversationPart)[] {
  const tasks = sources.store.listTasksBefore(task.id)
  const requests = new Set([...tasks, task].map(requestOf))
  const parts = tasks.map(earlier => () => partOf(sources, earlier, requests))
  const turns = turnsOf(tasks[0] ?? task)
  if (turns.length === 0) return parts
  const said = turns.map(turn => ({ ...turn, text: sources.redactor.redact(turn.text, 'model') }))
  return [() => ({ taskId: null, at: null, said, steps: [], ending: null }), ...parts]
}

/** What a part is made of. Whatever was delegated belongs to it, but for what the agents said among themselves. */
const TOLD: readonly TaskEventKind[] = [
  'user.message',
  'agent.message',
  'clarification.requested',
  'clarification.answered',
  'approval.decided',
  'tool.decision',
  'tool.finished',
]

function partOf(
  { store, redactor }: ConversationSources,
  task: TaskSummary,
  /** All of the conversation. */
  requests: ReadonlySet<string>,
): ConversationPart {
  const { id, result, createdAt, origin, unread = [] } = task
  const schedule = origin.kind === 'schedule' ? store.getSchedule(origin.scheduleId) : null
  const events = store.listFamilyEvents(id, TOLD)
  const written = events.filter(({ kind, taskId }) => kind === 'user.message' && taskId === id)
  const late = written.slice(written.length - unread.length)
  // What was sent again stands where it was read.
  const isSentAgain = requests.has(requestAgain(unread))
  const said: Said[] = [{ who: 'user', text: requestOf(task) }]
  const steps = new Map<string, EarlierStep>()
  for (const event of events) {
    const words = wordsOf({ store }, event, id)
    const isLate = late.includes(event)
    if (!words) noteStep(steps, event)
    else if (!isLate) said.push(words)
    else if (!isSentAgain) said.push({ ...words, unread: true })
  }
  const summary = result?.summary.trim()
  if (summary) {
    const own = said.slice(said.findLastIndex(({ who }) => who === 'user') + 1).map(({ text }) => text)
    said.splice(said.length - turnsIn(summary, own))
    said.push({ who: 'agent', text: summary })
  }
  return {
    taskId: id,
    at: createdAt,
    ...(schedule && { schedule: redactor.redact(schedule.name, 'model') }),
    said: said.map(each => redactor.redactValue(each, 'model')),
    steps: [...steps.values()],
    ending: endingOf(task, redactor),
  }
}

/** In the words that the user has read. */
function endingOf(task: TaskSummary, redactor: Redactor): string | null {
  const { state, stateReason, result, cause } = task
  if (state === 'completed' && cause?.kind !== 'undone') return null
  if (!TERMINAL_TASK_STATES.includes(state)) return 'This is still open.'
  // An agent that gave up has said why.
  const isFault = state === 'failed' && !result
  return redactor.redact(isFault ? whyFailed(task) : (stateReason ?? state), 'model')
}

function wordsOf(
  { store }: Pick<ConversationSources, 'store'>,
  event: TaskEvent,
  taskId: string,
): Said | undefined {
  switch (event.kind) {
    case 'user.message':
      return { who: 'user', text: event.data.message }
    case 'agent.message':
      if (event.taskId !== taskId) return undefined
      return { who: 'agent', text: event.data.message, ...(event.data.note && { note: true }) }
    case 'clarification.requested':
      return { who: 'agent', text: event.data.question }
    case 'clarification.answered': {
      const text = answerIn(store.getToolCall(event.data.toolCallId)?.resultText)
      return text === undefined ? undefined : { who: 'user', text }
    }
    case 'approval.decided': {
      const { note, summary, decision } = event.data
      if (!note) return undefined
      return { who: 'user', text: note, ...(decision === 'reject' && { refused: summary }) }
    }
    default:
      return undefined
  }
}

/** The tools that steer a task do nothing that anybody would want to know later. */
export const STEERING = /^(?:task_|wait$)/

function noteStep(steps: Map<string, EarlierStep>, { kind, data }: TaskEvent): void {
  if (kind !== 'tool.decision' && kind !== 'tool.finished') return
  const { toolCallId, tool, summary } = data
  if (STEERING.test(tool)) return
  const known = steps.get(toolCallId)
  const changes = kind === 'tool.decision' ? !LOOKS.includes(data.class) : (known?.changes ?? false)
  const state: ToolCallState = kind === 'tool.finished' ? data.state : 'proposed'
  steps.set(toolCallId, { toolCallId, summary, state, changes })
}

const LOOKS: readonly string[] = ['observe', 'navigate']
