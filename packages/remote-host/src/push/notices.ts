import type { EngineEvent, PauseReason, Task, TaskState } from '@velmora/core/types'
import type { PushTopic } from '../DeviceRegistry.ts'
import type { PushRequest } from './PushSender.ts'

export const PUSH_TOPICS: readonly PushTopic[] = ['approvals', 'progress', 'outcomes']

export const PUSH_KIND_TOPIC = {
  approval: 'approvals',
  question: 'approvals',
  started: 'progress',
  finished: 'outcomes',
  failed: 'outcomes',
  blocked: 'outcomes',
} as const satisfies Readonly<Record<string, PushTopic>>

/** A test has no topic: it goes to every device that can be told of anything. */
export type NoticeKind = keyof typeof PUSH_KIND_TOPIC | 'test'

/** One notification before it is addressed to devices. */
export interface Notice {
  readonly kind: NoticeKind
  readonly taskId?: string
  readonly approvalId?: string
  /** A newer notification takes the place of an older one with the same tag. */
  readonly tag: string
  readonly detail: string
  readonly urgency: PushRequest['urgency']
}

/** The pauses that end only when the user does something. The user's own are none of them. */
export const BLOCKING_PAUSES: readonly PauseReason[] = [
  'budget',
  'recovery_needed',
  'approval_expired',
  'error',
  'screen_locked',
  'user_took_control',
  'app_restarted',
]

const MAX_ANNOUNCED = 2000
const BEFORE_START: readonly (TaskState | undefined)[] = [undefined, 'queued', 'planning', 'draft']

/** Tells news from repetition: what was announced once, and how each task stood. */
export class News {
  /** The oldest first. */
  readonly #announced = new Set<string>()
  readonly #states = new Map<string, TaskState>()

  seed(tasks: readonly Pick<Task, 'id' | 'state'>[]): void {
    for (const { id, state } of tasks) this.#states.set(id, state)
  }

  noticeOf(event: EngineEvent): Notice | undefined {
    if (event.type === 'approval.updated') {
      const { id, taskId, state, action } = event.approval
      const tag = `approval:${id}`
      if (state !== 'pending' || !this.#isNew(tag)) return undefined
      return { kind: 'approval', taskId, approvalId: id, tag, detail: action.summary, urgency: 'high' }
    }
    if (event.type === 'task.event' && event.event.kind === 'clarification.requested') {
      const { id, taskId, data } = event.event
      if (!this.#isNew(`question:${id}`)) return undefined
      const detail = data.question ?? ''
      return { kind: 'question', taskId, tag: `question:${taskId}`, detail, urgency: 'high' }
    }
    return event.type === 'task.updated' ? this.#taskNotice(event.task) : undefined
  }

  #taskNotice(task: Task): Notice | undefined {
    const before = this.#states.get(task.id)
    this.#states.set(task.id, task.state)
    if (task.parentId !== null || before === task.state) return undefined
    const about = { taskId: task.id, tag: `task:${task.id}` }
    if (task.state === 'running' && BEFORE_START.includes(before) && this.#isNew(`started:${task.id}`))
      return { kind: 'started', ...about, detail: task.title, urgency: 'low' }
    if (before === undefined) return undefined
    switch (task.state) {
      case 'completed':
        return { kind: 'finished', ...about, detail: task.title, urgency: 'normal' }
      case 'failed': {
        const why = task.stateReason || task.error || ''
        return { kind: 'failed', ...about, detail: `${task.title} — ${why}`, urgency: 'normal' }
      }
      case 'paused': {
        if (!task.pauseReason || !BLOCKING_PAUSES.includes(task.pauseReason)) return undefined
        // A model that is off is all that waits for the user.
        if (task.passingReason && task.passingReason !== 'model_off') return undefined
        const why = task.stateReason || 'it needs you'
        return { kind: 'blocked', ...about, detail: `${task.title} — ${why}`, urgency: 'normal' }
      }
      default:
        return undefined
    }
  }

  #isNew(key: string): boolean {
    if (this.#announced.has(key)) return false
    this.#announced.add(key)
    const [oldest] = this.#announced
    if (this.#announced.size > MAX_ANNOUNCED && oldest !== undefined) this.#announced.delete(oldest)
    return true
  }
}

const MAX_DETAIL = 120

/** What a notification says. Without details it names nothing but the computer. */
export function noticeTexts({ kind, detail }: Notice, host: string, details: boolean) {
  const { title, body } = wordsOf(kind, host)
  const line = details && kind !== 'test' ? detail.replace(/\s+/g, ' ').trim() : ''
  const cut = line.length > MAX_DETAIL ? `${line.slice(0, MAX_DETAIL - 1)}…` : line
  return { title, body: cut || body }
}

function wordsOf(kind: NoticeKind, host: string): { readonly title: string; readonly body: string } {
  switch (kind) {
    case 'approval':
      return { title: 'Approval needed', body: `${host} is waiting for you. Open Velmora to review it.` }
    case 'question':
      return { title: 'Velmora has a question', body: `A task on ${host} needs an answer.` }
    case 'started':
      return { title: 'Task started', body: `Work started on ${host}.` }
    case 'finished':
      return { title: 'Task finished', body: `A task on ${host} is done.` }
    case 'failed':
      return {
        title: 'Task could not be completed',
        body: `A task on ${host} stopped. Open Velmora for details.`,
      }
    case 'blocked':
      return { title: 'Task is waiting for you', body: `A task on ${host} is paused and needs you.` }
    case 'test':
      return {
        title: 'Velmora notifications work',
        body: `This device will be told when ${host} needs you.`,
      }
  }
}
