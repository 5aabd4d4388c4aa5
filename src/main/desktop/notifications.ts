import {
  type Agent,
  approvalLine,
  type EngineEvent,
  letsHear,
  type News,
  type NewsKind,
  newsLine,
  type Task,
  TaskNews,
  whyFailed,
  whyPaused,
} from '@velmora/core'
import { defaultRedactor, type Logger, messageOf } from '@velmora/ground'
import type { Notices } from '@velmora/platform'
import type { NotificationChoice } from '../../shared/bridge/index.ts'
import type { Route } from '../../shared/route.ts'
import { cleanTitle } from '../../shared/title.ts'

const MAX_CHARS = 180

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
  readonly #news = new TaskNews(news => this.#hear(news))

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  /** Remembers how tasks stand, so that only later changes are announced. */
  seed(tasks: readonly Task[]): void {
    this.#news.seed(tasks)
  }

  handle(event: EngineEvent): void {
    this.#news.handle(event)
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

  #hear(news: News): void {
    if (news.kind === 'approval') {
      const { taskId } = news.approval
      if (this.#wants(taskId, news.kind))
        this.show('Velmora needs your approval', approvalLine(news.approval), { view: 'needs' })
    } else if (news.kind === 'question') {
      const { taskId, data } = news.event
      // The agent's words must not look like Velmora's own.
      const question = data.question ? `“${data.question}”` : 'A task has a question for you.'
      if (this.#wants(taskId, news.kind))
        this.show('The agent has a question', question, { view: 'task', taskId })
    } else if (news.kind !== 'started' && this.#wants(news.task.id, news.kind)) {
      const { kind, task } = news
      const [title, body] = wordsOf(kind, task)
      const target: Route = { view: 'task', taskId: task.id }
      if (kind === 'blocked' && isToldOnce(task)) this.warn(title, body, target)
      else this.show(title, body, target)
    }
  }

  #wants(taskId: string, kind: NewsKind): boolean {
    const preference = this.#with.preference()
    if (preference === 'none' || (preference === 'approvals_and_failures' && kind === 'finished'))
      return false
    return letsHear(this.#with.agentForTask(taskId), kind)
  }

  async #present(title: string, body: string, target: Route | null, onMissed?: () => void): Promise<void> {
    const { notices, open, icon, log } = this.#with
    try {
      if (!(await notices.supported())) return onMissed?.()
      notices.show(
        { title, body: newsLine(defaultRedactor.redact(body), MAX_CHARS), icon: icon() },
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

/** A model that is off keeps all schedules from their work, and only the first one that day says so. */
function isToldOnce({ origin, passingReason }: Task): boolean {
  return origin.kind === 'schedule' && passingReason === 'model_off'
}

function wordsOf(
  kind: 'finished' | 'undone' | 'answered' | 'failed' | 'blocked',
  task: Task,
): readonly [title: string, body: string] {
  const name = cleanTitle(task.title)
  switch (kind) {
    case 'finished':
      return [task.result?.verification === 'verified' ? 'Task finished and verified' : 'Task finished', name]
    case 'undone':
      return ['Not everything was done', `${name} — ${whyPaused(task)}`]
    case 'answered':
      return ['Answered', `${name} — ${task.result?.summary ?? ''}`]
    case 'failed':
      return ['Task could not be completed', `${name} — ${whyFailed(task)}`]
    case 'blocked':
      return ['Task paused', `${name} — ${whyPaused(task)}`]
  }
}
