import type { ProviderStatus } from '@velmora/core'

const PROVIDER_POLL_MS = 2000

/** Notices when the state of tools or services changes; providers don't tell by themselves. */
export class ProviderWatch {
  readonly #statuses: () => readonly ProviderStatus[]
  readonly #changed: (statuses: readonly ProviderStatus[]) => void
  #lastProviders = ''
  #providerTimer: NodeJS.Timeout | undefined

  constructor(
    statuses: () => readonly ProviderStatus[],
    changed: (statuses: readonly ProviderStatus[]) => void,
  ) {
    this.#statuses = statuses
    this.#changed = changed
  }

  start(): void {
    this.#lastProviders = JSON.stringify(this.#statuses())
    this.#providerTimer = setInterval(() => this.pushProviders(), PROVIDER_POLL_MS)
  }

  pushProviders(): void {
    if (!this.#providerTimer) return
    const statuses = this.#statuses()
    const now = JSON.stringify(statuses)
    if (now === this.#lastProviders) return
    this.#lastProviders = now
    this.#changed(statuses)
  }

  stop(): void {
    clearInterval(this.#providerTimer)
    this.#providerTimer = undefined
  }
}
