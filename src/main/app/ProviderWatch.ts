import type { ProviderStatus, ToolRegistry } from '@velmora/core'

const POLL_MS = 2000

/** Notices when a tool provider's state changes; providers don't tell by themselves. */
export class ProviderWatch {
  readonly #registry: Pick<ToolRegistry, 'statuses'>
  readonly #changed: (statuses: readonly ProviderStatus[]) => void
  #last = ''
  #timer: NodeJS.Timeout | undefined

  constructor(
    registry: Pick<ToolRegistry, 'statuses'>,
    changed: (statuses: readonly ProviderStatus[]) => void,
  ) {
    this.#registry = registry
    this.#changed = changed
  }

  start(): void {
    this.#last = JSON.stringify(this.#registry.statuses())
    this.#timer = setInterval(() => this.look(), POLL_MS)
  }

  look(): void {
    if (!this.#timer) return
    const statuses = this.#registry.statuses()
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
