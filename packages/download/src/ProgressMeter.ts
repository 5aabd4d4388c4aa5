export interface DownloadProgress {
  readonly bytes: number
  readonly total: number
  /** Bytes per second over the last three seconds. */
  readonly speed: number
  /** What an earlier run had left. */
  readonly resumedFrom: number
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
  #reportedAt = 0
  #samples: { readonly at: number; readonly bytes: number }[] = []

  constructor(options: Options) {
    this.#options = options
  }

  /** The server begins to send. */
  begin(bytes: number): void {
    this.#reportedAt = 0
    this.#samples = [{ at: Date.now(), bytes }]
  }

  advance(bytes: number): void {
    if (Date.now() - this.#reportedAt >= this.#options.everyMs) this.report(bytes)
  }

  report(bytes: number): void {
    const { report, total, resumedFrom } = this.#options
    if (!report) return
    this.#reportedAt = Date.now()
    report({ bytes, total, speed: this.#speed(bytes), resumedFrom })
  }

  #speed(bytes: number): number {
    const now = Date.now()
    this.#samples.push({ at: now, bytes })
    while (this.#samples.length > 2 && (this.#samples[0]?.at ?? now) < now - SPEED_OVER_MS)
      this.#samples.shift()
    const [oldest] = this.#samples
    return oldest && now > oldest.at ? ((bytes - oldest.bytes) * 1000) / (now - oldest.at) : 0
  }
}
