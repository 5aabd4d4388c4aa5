import type { Task } from '@velmora/core/types'

type Kin = Pick<Task, 'id' | 'rootId' | 'follows' | 'conversation'>

interface Page {
  readonly hasTab: boolean
  /** Something was entered there, or waits to be sent. */
  readonly isUnsent: boolean
  /** Nobody comes back to it. */
  end(): void
}

interface Known<Own> {
  readonly page: Own
  /** The tasks that work on it: those of one conversation, and the specialists that they wait for. */
  readonly taskIds: Set<string>
}

/** So that the user can come back to what they asked for. */
const MAX_ENDED = 10
/** What is left of a page once its tab is closed is its address. */
const MAX_KNOWN = 200

/** The page of each task. A conversation keeps its own, and a specialist works on that of the task that waits for it. */
export class TaskPages<Own extends Page> {
  readonly #make: () => Own
  readonly #isOpen: (taskId: string) => boolean
  /** From the one that was used last. */
  #known: readonly Known<Own>[] = []

  constructor(make: () => Own, isOpen: (taskId: string) => boolean) {
    this.#make = make
    this.#isOpen = isOpen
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
    const own = known ?? { page: this.#make(), taskIds: new Set<string>() }
    for (const each of kin) own.taskIds.add(each)
    if (this.#known[0] !== own) {
      const latest = [own, ...this.#known.filter(each => each !== own)]
      this.#known = latest.slice(0, MAX_KNOWN)
      for (const { page } of latest.slice(MAX_KNOWN)) page.end()
    }
    return own.page
  }

  /** The pages of ended tasks that needn't stay open; those with something unsent come last. */
  outdated(): readonly Own[] {
    const ended = this.#known
      .filter(({ page, taskIds }) => page.hasTab && ![...taskIds].some(this.#isOpen))
      .map(({ page }) => page)
    const [written, others] = [true, false].map(is => ended.filter(page => page.isUnsent === is))
    return [...(written ?? []), ...(others ?? [])].slice(MAX_ENDED)
  }
}
