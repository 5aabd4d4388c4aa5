import {
  ANSWER_HELD_BACK,
  answerIn,
  FOREGROUND_RESOURCE,
  type TaskEvent,
  type TaskEventData,
  type TaskState,
  whyPaused,
} from '@velmora/core/types'
import type { ApprovalView, TaskDetailView, ToolCallView } from '../../../src/shared/bridge/index.ts'
import { reachText } from '../taskFacts.ts'

/** One entry of what the agent did; `key`, `seq` and `at` are those of the event that it came from. */
export type TimelineItem = { readonly key: string; readonly seq: number; readonly at: string } & (
  | { readonly kind: 'quiet' | 'progress' | 'error' | 'user'; readonly text: string }
  | { readonly kind: 'state'; readonly to: TaskState; readonly text: string }
  | { readonly kind: 'message'; readonly text: string; readonly note: boolean }
  | {
      readonly kind: 'action'
      readonly call: ToolCallView
      /** Oldest first. */
      readonly approvals: readonly ApprovalView[]
      readonly notes: readonly string[]
    }
  | {
      readonly kind: 'question'
      readonly question: string
      readonly answer: string | null
      /** What was typed was a secret. */
      readonly heldBack: boolean
      readonly open: boolean
    }
)

export type ActionItem = Extract<TimelineItem, { kind: 'action' }>
type Content = TimelineItem extends infer Item
  ? Item extends TimelineItem
    ? Omit<Item, 'key' | 'seq' | 'at'>
    : never
  : never

/** Tools whose calls show as what they say, never as steps. */
const NOTE_TOOLS = ['task_note', 'task_ask_user']

/**
 * What happened, in the order of the events. A step stands where its call was proposed and shows the call as it
 * is now, so most kinds of event add nothing of their own. The last `unread` messages of the user are left out: the
 * agent knows nothing of them yet.
 */
export function buildTimeline(
  { toolCalls, approvals, events }: Pick<TaskDetailView, 'toolCalls' | 'approvals' | 'events'>,
  unread = 0,
): readonly TimelineItem[] {
  const calls = new Map(toolCalls.map(call => [call.id, call]))
  const requests = groupByCall(approvals)
  const notes = new Map<string, string[]>()

  const contentOf = (event: TaskEvent): Content | null => {
    const { kind, data } = event
    switch (kind) {
      case 'task.created':
        return { kind: 'quiet', text: `${TASK_CREATED} · ${reachText(data.execution)}` }
      case 'task.state': {
        const text = stateChangeText(data)
        return text ? { kind: 'state', to: data.to, text } : null
      }
      case 'agent.message':
        return { kind: 'message', text: data.message, note: data.note === true }
      case 'user.message':
        return { kind: 'user', text: data.message }
      case 'agent.progress':
        return { kind: 'progress', text: data.message }
      case 'tool.proposed': {
        const call = calls.get(data.toolCallId)
        if (!call || NOTE_TOOLS.includes(call.tool) || notes.has(call.id)) return null
        const own: string[] = []
        notes.set(call.id, own)
        return { kind: 'action', call, approvals: requests.get(call.id) ?? NONE, notes: own }
      }
      case 'clarification.requested': {
        const call = calls.get(data.toolCallId)
        return {
          kind: 'question',
          question: data.question || 'The agent asked a question.',
          answer: answerIn(call?.resultText)?.trim() ?? null,
          heldBack: call?.resultText?.includes(ANSWER_HELD_BACK) ?? false,
          open: call?.state === 'awaiting_answer',
        }
      }
      case 'note': {
        const { toolCallId, message: text } = data
        if (NOTE_TOOLS.includes(calls.get(toolCallId)?.tool ?? '')) return null
        const step = notes.get(toolCallId)
        step?.push(text)
        return !step && text ? { kind: 'quiet', text } : null
      }
      case 'lock': {
        // Whatever else a task takes, such as its browser, is never the user's.
        if (!data.reason && data.resources?.includes(FOREGROUND_RESOURCE) === false) return null
        const why = data.reason === 'idle' ? ' (not needed for a minute)' : ''
        return { kind: 'quiet', text: `Gave back the mouse and keyboard${why}` }
      }
      case 'error':
        return { kind: 'error', text: data.message || 'Something went wrong.' }
      default:
        return null
    }
  }

  const items: TimelineItem[] = []
  for (const event of events) {
    const content = contentOf(event)
    if (content) items.push({ key: event.id, seq: event.seq, at: event.at, ...content })
  }
  for (let left = unread; left > 0; left--) {
    const last = items.findLastIndex(item => item.kind === 'user')
    if (last >= 0) items.splice(last, 1)
  }
  return items
}

const QUIET_STATE_CHANGES: readonly TaskState[] = [
  'queued',
  'planning',
  'running',
  'completed',
  'failed',
  'cancelled',
]

/** Leaves out what the rest of the page says already, and what only repeats the entry before it. */
export function condenseTimeline(items: readonly TimelineItem[]): readonly TimelineItem[] {
  const kept: TimelineItem[] = []
  for (const item of items) {
    // The error that ends a task comes right before its end, and is its result.
    if (item.kind === 'state' && item.to === 'failed' && kept.at(-1)?.kind === 'error') kept.pop()
    if (!isRoutine(item) && !repeats(item, kept.at(-1))) kept.push(item)
  }
  return kept
}

function isRoutine(item: TimelineItem): boolean {
  switch (item.kind) {
    case 'state':
      return QUIET_STATE_CHANGES.includes(item.to)
    case 'quiet':
      return item.text.startsWith(TASK_CREATED)
    case 'action':
      // What the agent asked for in a wrong way, or before it knew what the user had written, was never a step.
      if (!item.call.action || (item.call.state === 'cancelled' && !item.call.startedAt)) return true
      // What waits for the user stands on a card of its own.
      return item.call.tool === 'task_complete'
        ? item.call.state === 'succeeded' || item.call.state === 'cancelled'
        : item.approvals.at(-1)?.state === 'pending'
    case 'question':
      return item.open
    default:
      return false
  }
}

/** A task that goes on by itself may pause for the same reason again and again. */
function repeats(item: TimelineItem, last: TimelineItem | undefined): boolean {
  if (item.kind === 'state') return last?.kind === 'state' && item.text === last.text
  return item.kind === 'message' && last?.kind === 'message' && item.text.trim() === last.text.trim()
}

/** The words for a change of the task's state; null for one that needs none. */
function stateChangeText({
  from,
  to,
  reason,
  pauseReason,
  ...why
}: TaskEventData['task.state']): string | null {
  const because = reason ? ` — ${reason}` : ''
  switch (to) {
    case 'planning':
    case 'running':
      return from === 'queued' ? 'Started working' : null
    case 'queued':
      if (from === 'paused') return 'Resumed'
      return from === 'waiting_for_resource' ? 'Ready to continue' : null
    case 'paused':
      if (pauseReason === 'user') return reason ?? 'Paused'
      return `Paused — ${whyPaused({ stateReason: reason, ...why })}`
    case 'waiting_for_resource':
      return whyPaused({ stateReason: reason, ...why }) || 'Waiting'
    case 'completed':
      return 'Finished'
    case 'failed':
      return `Failed${because}`
    case 'cancelled':
      return `Cancelled${because}`
    default:
      return null
  }
}

const TASK_CREATED = 'Task created'
const NONE: readonly ApprovalView[] = []

function groupByCall(approvals: readonly ApprovalView[]): ReadonlyMap<string, readonly ApprovalView[]> {
  const groups = new Map<string, ApprovalView[]>()
  for (const approval of approvals) {
    const group = groups.get(approval.toolCallId)
    if (group) group.push(approval)
    else groups.set(approval.toolCallId, [approval])
  }
  return groups
}
