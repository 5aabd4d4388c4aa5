import { BLOCKING_PAUSES, needsMending } from '../engine/whyPaused.ts'
import { localDay } from '../observation/localDay.ts'
import type { Task } from '../types/task.ts'

/** How long something that passes by itself may take before it is worth a word. */
const PATIENCE_MS = 120_000

/**
 * Tells which pauses the user should hear of. The runs of one schedule count as one task until one of them is done,
 * and a model that is off keeps them all: that is told once a day.
 */
export class PauseNews {
  readonly #tell: (task: Task) => void
  readonly #told = new Set<string>()
  /** By task id, for those that go on by themselves. */
  readonly #patience = new Map<string, NodeJS.Timeout>()

  constructor(tell: (task: Task) => void) {
    this.#tell = tell
  }

  /** To be called whenever a task has come to another state. */
  moved(task: Task): void {
    const { id, state, pauseReason, passingReason, origin } = task
    this.forget(id)
    const work = origin.kind === 'schedule' ? origin.scheduleId : id
    // Who read that a task goes on by itself has yet to hear that it doesn't.
    let news = passingReason ? `${work} passes` : work
    if (work !== id && passingReason === 'model_off') news = `model off on ${localDay(new Date())}`
    if (state === 'completed') for (const each of [work, `${work} passes`]) this.#told.delete(each)
    if (state !== 'paused' || !pauseReason || !BLOCKING_PAUSES.includes(pauseReason)) return
    if (this.#told.has(news)) return
    const tell = () => {
      // One that needs the user each time is told each time.
      if (passingReason || work !== id) this.#told.add(news)
      this.#tell(task)
    }
    if (needsMending(task)) tell()
    else this.#patience.set(id, setTimeout(tell, PATIENCE_MS).unref())
  }

  /** To be called when a task doesn't go on by itself, or no longer. */
  forget(taskId: string): void {
    clearTimeout(this.#patience.get(taskId))
    this.#patience.delete(taskId)
  }

  stop(): void {
    for (const id of [...this.#patience.keys()]) this.forget(id)
  }
}
