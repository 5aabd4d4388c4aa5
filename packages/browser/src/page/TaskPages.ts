import type { Task } from '@velmora/core/types'
import type { TaskPage } from './TaskPage.ts'

type Kin = Pick<Task, 'id' | 'rootId' | 'follows' | 'conversation'>

interface Known {
  readonly page: TaskPage
  /** The tasks that work on it: those of one conversation, and the specialists that they wait for. */
  readonly taskIds: Set<string>
}

/** So that the user can come back to what they asked for. */
const MAX_ENDED = 10
/** What is left of a page once its tab is closed is its address. */
const MAX_KNOWN = 200

/** The page of each task. A conversation keeps its own, and a specialist works on that of the task that waits for it. */
export class TaskPages {
  readonly #make: () => TaskPage
  readonly #isOpen: (taskId: string) => boolean
  /** From the one that was used last. */
  #known: readonly Known[] = []

  constructor(make: () => TaskPage, isOpen: (taskId: string) => boolean) {
    this.#make = make
    this.#isOpen = isOpen
  }

  get all(): readonly TaskPage[] {
    return this.#known.map(({ page }) => page)
  }

  find(taskId: string): TaskPage | undefined {
    return this.#known.find(({ taskIds }) => taskIds.has(taskId))?.page
  }

  of({ id, rootId, follows, conversation }: Kin): TaskPage {
    const kin = [id, rootId, follows, conversation?.id].filter(each => each !== undefined)
    const known = this.#known.find(({ taskIds }) => kin.some(each => taskIds.has(each)))
    const own = known ?? { page: this.#make(), taskIds: new Set() }
    for (const each of kin) own.taskIds.add(each)
    if (this.#known[0] !== own) {
      this.#known = [own, ...this.#known.filter(each => each !== own)].slice(0, MAX_KNOWN)
    }
    return own.page
  }

  /** The pages of ended tasks that needn't stay open; those with something unsent come last. */
  outdated(): readonly TaskPage[] {
    const ended = this.#known
      .filter(({ page, taskIds }) => page.hasTab && ![...taskIds].some(this.#isOpen))
      .map(({ page }) => page)
    const [written, others] = [true, false].map(is => ended.filter(page => page.isUnsent === is))
    return [...(written ?? []), ...(others ?? [])].slice(MAX_ENDED)
  }
}
