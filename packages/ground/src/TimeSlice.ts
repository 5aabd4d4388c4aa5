import { setImmediate } from 'node:timers/promises'

const SLICE_MS = 8

/**
 * Lets long work run in short slices, between which the program does everything else. Asking the file system many
 * thousand times costs far less this way than waiting for each answer.
 */
export class TimeSlice {
  #end = performance.now() + SLICE_MS

  get over(): boolean {
    return performance.now() >= this.#end
  }

  /** Lets others run, if it is their turn. */
  async pause(): Promise<void> {
    if (!this.over) return
    await setImmediate()
    this.#end = performance.now() + SLICE_MS
  }
}
