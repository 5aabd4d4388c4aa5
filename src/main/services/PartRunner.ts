import type { ProviderStatus } from '@velmora/core'
import { defaultRedactor, inTime, type Logger, messageOf } from '@velmora/ground'
import type { Off } from '@velmora/platform'
import type { AppContext } from '../app/AppContext.ts'
import type { ServicePart } from './ServicePart.ts'

/** Servers are given a few seconds each to end, and end side by side. */
const STOP_TIMEOUT_MS = 15_000

/** Starts and stops services so that one which fails takes no other along. */
export class PartRunner {
  readonly #log: Logger
  readonly #failed = new Map<string, ProviderStatus>()

  constructor(log: Logger) {
    this.#log = log
  }

  attach(part: ServicePart, app: AppContext): Off {
    try {
      return part.attach?.(app) ?? (() => {})
    } catch (error) {
      this.#fail(part, error)
      return () => {}
    }
  }

  async start(part: ServicePart, isClosed: () => boolean): Promise<void> {
    try {
      await part.start?.(isClosed)
    } catch (error) {
      this.#fail(part, error)
    }
  }

  /** In the opposite order of their start. One that takes too long goes on stopping while the others do. */
  async stop(parts: readonly ServicePart[]): Promise<void> {
    for (const part of parts.toReversed()) {
      await attempt(
        () => inTime(Promise.resolve(part.stop?.()), STOP_TIMEOUT_MS, 'it took too long'),
        error => this.#log.warn(`${part.name} stop failed: ${messageOf(error)}`),
      )
    }
  }

  /** Those that could not start, as the user sees them beside the tools. */
  failures(): readonly ProviderStatus[] {
    return [...this.#failed.values()]
  }

  #fail({ name }: ServicePart, error: unknown): void {
    const detail = defaultRedactor.redact(messageOf(error))
    this.#log.warn(`${name} failed to start: ${detail}`)
    const title = name.charAt(0).toUpperCase() + name.slice(1)
    this.#failed.set(name, { id: name, title, state: 'failed', detail, toolCount: 0 })
  }
}

export async function attempt(step: () => unknown, failed: (error: unknown) => void): Promise<void> {
  try {
    await step()
  } catch (error) {
    failed(error)
  }
}
