import { freeDiskBytes } from '@velmora/download'
import type { AiContext } from './AiContext.ts'

const LOOK_EVERY_MS = 5_000
/** Less isn't worth a new recommendation. */
const NOTABLE_BYTES = 100_000_000

/** Looks for the drive of the models and its room, of which nothing else tells: drives come and go, and fill up. */
export class DriveWatch {
  readonly #context: AiContext
  readonly #back: () => void
  #timer: NodeJS.Timeout | undefined

  /** `back` hears when the folder can be used again. */
  constructor(context: AiContext, back: () => void) {
    this.#context = context
    this.#back = back
  }

  start(): void {
    this.#timer = setTimeout(async () => {
      await this.#look()
      if (!this.#context.closed) this.start()
    }, LOOK_EVERY_MS).unref()
  }

  stop(): void {
    clearTimeout(this.#timer)
  }

  async #look(): Promise<void> {
    const { store, hardware, moving, changed } = this.#context
    if (!store || moving) return
    const before = store.folderProblem
    if (before || store.holdsModels) await store.reopenFolder()
    if (store.folderProblem !== before) {
      changed()
      if (!store.folderProblem) this.#back()
    }
    const free = await freeDiskBytes(store.folder)
    const known = hardware?.reading?.hardware.freeDiskBytes
    if (free === undefined || known === undefined || Math.abs(free - known) < NOTABLE_BYTES) return
    await hardware?.refreshFreeSpace()
    changed()
  }
}
