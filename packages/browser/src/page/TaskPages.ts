import type { Task } from '@velmora/core/types'

type Kin = Pick<Task, 'id' | 'rootId' | 'follows' | 'conversation'>

interface Page {
  readonly hasTab: boolean
  /** Something was entered there, or waits to be sent. */
  readonly isUnsent: boolean
  /** Something that the user agreed to may yet go out. */
  readonly isSending: boolean
  /** Nobody comes back to it. */
  end(): void
}

interface Known<Own> {
  readonly page: Own
  /** The tasks that work on it: those of one conversation, and the specialists that they wait for. */
  readonly taskIds: Set<string>
  usedAt: number
}

export interface TaskStages {
  /** Whether a task has yet to end. */
  readonly isOpenTask: (taskId: string) => boolean
  /** Whether nobody asked for it just now, so that nobody comes back to its page. */
  readonly isScheduledTask: (taskId: string) => boolean
}

/** So long, the user may come back to what they asked for last. */
const MAX_ENDED_MS = 600_000
/** What is left of a page once its tab is closed is its address. */
const MAX_KNOWN = 200

/** The page of each task. A conversation keeps its own, and a specialist works on that of the task that waits for it. */
export class TaskPages<Own extends Page> {
  readonly #make: () => Own
  readonly #stages: TaskStages
  /** From the one that was used last. */
  #known: readonly Known<Own>[] = []

  constructor(make: () => Own, stages: TaskStages) {
    this.#make = make
    this.#stages = stages
  }

  get all(): readonly Own[] {
    return this.#known.map(({ page }) => page)
  }

  find(taskId: string): Own | undefined {
    return this.#known.find(({ taskIds }) => taskIds.has(taskId))?.page
  }

  of({ id, rootId, follows, conversation }: Kin): Own {
    const kin = [id, rootId, follows, conversation?.id].filter(each => each !== undefined)
    const known = this.#known.find(({ taskIds }) => kin.some(each => taskIds.has(each)))
    const own = known ?? { page: this.#make(), taskIds: new Set<string>(), usedAt: 0 }
    own.usedAt = Date.now()
    for (const each of kin) own.taskIds.add(each)
    if (this.#known[0] !== own) {
      const latest = [own, ...this.#known.filter(each => each !== own)]
      this.#known = latest.slice(0, MAX_KNOWN)
      for (const { page } of latest.slice(MAX_KNOWN)) page.end()
    }
    return own.page
  }

  /** The other tasks at work that would lose what they have on their pages, if those closed. */
  unsentBeside(taskId: string): readonly string[] {
    const others = this.#known.filter(({ taskIds }) => !taskIds.has(taskId))
    return others
      .filter(({ page }) => page.hasTab && page.isUnsent)
      .flatMap(({ taskIds }) => [...taskIds].filter(this.#stages.isOpenTask))
  }

  /** The pages of ended tasks that are to close: they go on working, and news never end. */
  outdated(): readonly Own[] {
    const { isOpenTask, isScheduledTask } = this.#stages
    const ended = this.#known.filter(({ page, taskIds }) => page.hasTab && ![...taskIds].some(isOpenTask))
    const last = ended.find(({ taskIds }) => ![...taskIds].some(isScheduledTask))
    const isKept = (each: Known<Own>) =>
      each.page.isSending || (each === last && Date.now() - each.usedAt < MAX_ENDED_MS)
    return ended.filter(each => !isKept(each)).map(({ page }) => page)
  }
}
