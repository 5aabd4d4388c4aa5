/** A busy program is late by seconds; one whose computer slept, by minutes. */
const LATE_MS = 30_000

/** Milliseconds of work. It stands still while the computer sleeps, so that a closed lid uses up no task's time. */
export class WorkClock {
  #sleptMs = 0
  #lastTick = Date.now()

  now(): number {
    return Date.now() - this.#sleptMs
  }

  /** To be called every `intervalMs`: after a sleep that is long overdue. */
  tick(intervalMs: number): void {
    const now = Date.now()
    const late = now - this.#lastTick - intervalMs
    if (late > LATE_MS) this.#sleptMs += late
    this.#lastTick = now
  }
}
