import { freeDiskBytes } from '@velmora/download'
import type { AiContext } from './AiContext.ts'

interface Collaborators {
  readonly context: AiContext
  readonly lookSeconds: number
  /** The folder can be used again. */
  readonly isBack: () => void
}

/** Less isn't worth a new recommendation. */
const NOTABLE_BYTES = 100_000_000

/** Looks for the drive of the models and its room, of which nothing else tells: drives come and go, and fill up. */
export class DriveWatch {
  readonly #with: Collaborators
  #timer: NodeJS.Timeout | undefined

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  start(): void {
    const { context, lookSeconds } = this.#with
    this.#timer = setTimeout(async () => {
      await this.#look()
      if (!context.closed) this.start()
    }, lookSeconds * 1000).unref()
  }

  stop(): void {
    clearTimeout(this.#timer)
  }

  async #look(): Promise<void> {
    const { context, isBack } = this.#with
    const { store, hardware, moving, changed } = context
    if (!store || moving) return
    const before = store.folderProblem
    if (before || store.holdsModels) await store.reopenFolder()
    if (store.folderProblem !== before) {
      changed()
      if (!store.folderProblem) isBack()
    }
    const free = await freeDiskBytes(store.folder)
    const known = hardware?.reading?.hardware.freeDiskBytes
    if (free === undefined || known === undefined || Math.abs(free - known) < NOTABLE_BYTES) return
    await hardware?.refresh()
    changed()
  }
}
