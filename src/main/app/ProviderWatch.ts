import type { ProviderStatus } from '@velmora/core'

const POLL_MS = 2000

/** Notices when the state of tools or services changes; providers don't tell by themselves. */
export class ProviderWatch {
  readonly #statuses: () => readonly ProviderStatus[]
  readonly #changed: (statuses: readonly ProviderStatus[]) => void
  #last = ''
  #timer: NodeJS.Timeout | undefined

  constructor(
    statuses: () => readonly ProviderStatus[],
    changed: (statuses: readonly ProviderStatus[]) => void,
  ) {
    this.#statuses = statuses
    this.#changed = changed
  }

  start(): void {
    this.#last = JSON.stringify(this.#statuses())
    this.#timer = setInterval(() => this.look(), POLL_MS)
  }

  look(): void {
    if (!this.#timer) return
    const statuses = this.#statuses()
    const now = JSON.stringify(statuses)
    if (now === this.#last) return
    this.#last = now
    this.#changed(statuses)
  }

  stop(): void {
    clearInterval(this.#timer)
    this.#timer = undefined
  }
}
