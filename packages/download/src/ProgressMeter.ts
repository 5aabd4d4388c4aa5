import type { DownloadError } from './DownloadError.ts'

export interface DownloadProgress {
  readonly bytes: number
  readonly total: number
  /** Bytes per second over the last three seconds. */
  readonly speed: number
  /** What an earlier run had left. */
  readonly resumedFrom: number
  /** Why nothing comes at the moment, although it goes on trying. */
  readonly trouble?: DownloadError
}

interface Options {
  readonly total: number
  readonly resumedFrom: number
  readonly everyMs: number
  readonly report: ((progress: DownloadProgress) => void) | undefined
}

const SPEED_OVER_MS = 3_000

/** Reports how far a download is, now and then. */
export class ProgressMeter {
  readonly #options: Options
  #reportedAt = Number.NEGATIVE_INFINITY
  #samples: { readonly at: number; readonly bytes: number }[] = []

  constructor(options: Options) {
    this.#options = options
  }

  /** The server begins to send. */
  begin(bytes: number): void {
    this.#reportedAt = Number.NEGATIVE_INFINITY
    this.#samples = [{ at: now(), bytes }]
  }

  advance(bytes: number): void {
    if (now() - this.#reportedAt >= this.#options.everyMs) this.report(bytes)
  }

  report(bytes: number): void {
    const { report, total, resumedFrom } = this.#options
    if (!report) return
    this.#reportedAt = now()
    report({ bytes, total, speed: this.#speed(bytes), resumedFrom })
  }

  wait(bytes: number, trouble: DownloadError): void {
    const { report, total, resumedFrom } = this.#options
    report?.({ bytes, total, speed: 0, resumedFrom, trouble })
  }

  #speed(bytes: number): number {
    const time = now()
    this.#samples.push({ at: time, bytes })
    while (this.#samples.length > 2 && (this.#samples[0]?.at ?? time) < time - SPEED_OVER_MS)
      this.#samples.shift()
    const [oldest] = this.#samples
    return oldest && time > oldest.at ? ((bytes - oldest.bytes) * 1000) / (time - oldest.at) : 0
  }
}

/** In whole milliseconds, by a clock that nobody sets. */
function now(): number {
  return Math.trunc(performance.now())
}
