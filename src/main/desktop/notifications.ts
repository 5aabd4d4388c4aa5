import {
  type Agent,
  type Approval,
  type EngineEvent,
  type Task,
  type TaskEvent,
  type TaskState,
  whyPaused,
} from '@velmora/core'
import { defaultRedactor, type Logger, messageOf } from '@velmora/ground'
import type { Notices } from '@velmora/platform'
import type { NotificationChoice } from '../../shared/bridge/index.ts'
import type { Route } from '../../shared/route.ts'
import { cleanTitle } from '../../shared/title.ts'
import { PauseNews } from './PauseNews.ts'

interface Collaborators {
  readonly notices: Notices
  readonly preference: () => NotificationChoice
  readonly agentForTask: (taskId: string) => Agent | null
  /** Whether the user is looking at the main window. */
  readonly windowFocused: () => boolean
  readonly open: (target: Route) => void
  readonly icon: () => Uint8Array
  readonly log: Logger
}

/** Tells the user through the desktop's notifications what tasks need or have finished. */
export class Notifier {
  readonly #with: Collaborators
  readonly #announced = new Set<string>()
  readonly #states = new Map<string, TaskState>()
  readonly #pauses = new PauseNews(task => this.#tellPause(task))

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  /** Remembers how tasks stand, so that only later changes are announced. */
  seed(tasks: readonly Task[]): void {
    for (const task of tasks) this.#states.set(task.id, task.state)
  }

  handle(event: EngineEvent): void {
    if (event.type === 'approval.updated') this.#onApproval(event.approval)
    if (event.type === 'task.event' && event.event.kind === 'clarification.requested')
      this.#onQuestion(event.event)
    if (event.type === 'task.updated') this.#onTask(event.task)
  }

  /** Says nothing that the user sees in the window anyway. */
  show(title: string, body: string, target: Route): void {
    if (!this.#with.windowFocused()) this.#present(title, body, target)
  }

  /** Tells also who is in front of the window: none of its pages comes up with this by itself. */
  warn(title: string, body: string, target: Route): void {
    if (this.#with.preference() !== 'none') this.#present(title, body, target)
  }

  /** Confirms what the user did, also while the window is in front. `onMissed` runs when that can't be shown. */
  confirm(title: string, body: string, onMissed?: () => void): void {
    this.#present(title, body, null, onMissed)
  }

  #onApproval({ id, taskId, state, action }: Approval): void {
    if (state !== 'pending' || this.#announced.has(id)) return
    this.#announced.add(id)
    if (this.#wants(taskId, 'onApproval'))
      this.show('Velmora needs your approval', action.summary, { view: 'needs' })
  }

  #onQuestion({ taskId, data }: TaskEvent<'clarification.requested'>): void {
    if (this.#wants(taskId, 'onApproval'))
      this.show('Velmora has a question', data.question || 'A task has a question for you.', {
        view: 'task',
        taskId,
      })
  }

  #onTask(task: Task): void {
    const before = this.#states.get(task.id)
    this.#states.set(task.id, task.state)
    // The user has paused it for good meanwhile.
    if (!task.passingReason) this.#pauses.forget(task.id)
    if (before === undefined || before === task.state) return
    this.#pauses.moved(task)
    const title = cleanTitle(task.title)
    const target: Route = { view: 'task', taskId: task.id }
    if (task.state === 'completed' && this.#wants(task.id, 'onComplete')) {
      const verified = task.result?.verification === 'verified'
      this.show(verified ? 'Task finished and verified' : 'Task finished', title, target)
    }
    if (task.state === 'failed' && this.#wants(task.id, 'onFailure')) {
      const why = task.stateReason ?? task.error ?? 'open the task for details'
      this.show('Task could not be completed', `${title} — ${why}`, target)
    }
  }

  #tellPause(task: Task): void {
    const { id, title } = task
    if (this.#wants(id, 'onFailure'))
      this.show('Task paused', `${cleanTitle(title)} — ${whyPaused(task)}`, { view: 'task', taskId: id })
  }

  #wants(taskId: string, kind: keyof Agent['notifications']): boolean {
    const preference = this.#with.preference()
    if (preference === 'none' || (preference === 'approvals_and_failures' && kind === 'onComplete'))
      return false
    return this.#with.agentForTask(taskId)?.notifications[kind] ?? true
  }

  async #present(title: string, body: string, target: Route | null, onMissed?: () => void): Promise<void> {
    const { notices, open, icon, log } = this.#with
    try {
      if (!(await notices.supported())) return onMissed?.()
      notices.show(
        { title, body: clip(defaultRedactor.redact(body)), icon: icon() },
        {
          click: () => target && open(target),
          fail: why => {
            log.warn(`notification not shown: ${why}`)
            onMissed?.()
          },
        },
      )
    } catch (error) {
      log.warn(`notification failed: ${messageOf(error)}`)
      onMissed?.()
    }
  }
}

export function clip(text: string, max = 180): string {
  const line = text.replace(/\s+/g, ' ').trim()
  return line.length > max ? `${line.slice(0, max - 1)}…` : line
}
