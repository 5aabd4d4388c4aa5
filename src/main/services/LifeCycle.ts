import type { SqliteStore, TaskEngine, ToolProvider, ToolRegistry } from '@velmora/core'
import { type Logger, messageOf, within } from '@velmora/ground'
import { attempt, type PartRunner } from './PartRunner.ts'
import type { ServicePart } from './ServicePart.ts'

/** How long the engine waits for tools; a provider that takes longer joins when it is there. */
const PROVIDER_START_GRACE_MS = 30_000
const PROVIDER_STOP_TIMEOUT_MS = 8_000

interface Collaborators {
  readonly log: Logger
  readonly store: SqliteStore
  readonly registry: ToolRegistry
  readonly engine: TaskEngine
  /** Started in this order once the engine runs, and stopped in the opposite order once it has paused its tasks. */
  readonly parts: readonly ServicePart[]
  readonly runner: PartRunner
}

/** Brings the services up and down in one fixed order, each once. */
export class LifeCycle {
  /** Resolves when every tool provider has started or failed; not before `start`. */
  readonly providersSettled: Promise<void>
  readonly #with: Collaborators
  #settle = (): void => undefined
  #started: Promise<void> | undefined
  #engineReady = false
  #closed = false

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
    this.providersSettled = new Promise(resolve => {
      this.#settle = resolve
    })
  }

  engineReady(): boolean {
    return this.#engineReady
  }

  start(): Promise<void> {
    this.#started ??= this.#start()
    return this.#started
  }

  /** Never fails. The services `around` the core end before those that they stand on. */
  async shutdown(around: readonly ServicePart[] = []): Promise<void> {
    if (this.#closed) return
    // From here on a start that is still under way begins no task and no service.
    this.#closed = true
    const { log, store, registry, engine, parts, runner } = this.#with
    // First, or the tasks at work would lose their models and connections and take that for a failure of theirs.
    await attempt(
      () => engine.shutdown(),
      error => log.error('engine shutdown failed', error),
    )
    await runner.stop([...parts, ...around])
    await Promise.all(registry.providers().map(provider => this.#stopProvider(provider)))
    await attempt(
      () => store.close(),
      error => log.error('store close failed', error),
    )
    log.info('services stopped')
  }

  async #start(): Promise<void> {
    const { log, registry, engine, parts, runner } = this.#with
    const providers = Promise.allSettled(registry.providers().map(async provider => provider.start()))
    void providers.then(() => this.#settle())
    await within(providers, PROVIDER_START_GRACE_MS)
    if (this.#closed) return
    await engine.start()
    this.#engineReady = true
    log.info('engine started')
    for (const part of parts) {
      if (this.#closed) return
      await runner.start(part, () => this.#closed)
    }
  }

  async #stopProvider(provider: ToolProvider): Promise<void> {
    await attempt(
      () => within(provider.stop(), PROVIDER_STOP_TIMEOUT_MS),
      error => this.#with.log.warn(`provider ${provider.id} stop failed: ${messageOf(error)}`),
    )
  }
}
