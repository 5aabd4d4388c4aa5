import { defaultRedactor, type Logger, messageOf } from '@velmora/ground'
import type {
  LateDeed,
  ProviderStatus,
  ToolContext,
  ToolDescriptor,
  ToolInput,
  ToolProvider,
  ToolResult,
} from './contract.ts'
import { failure } from './failure.ts'

const MAX_DETAIL = 400

/** Keeps a tool provider that fails or hangs from stopping the application. */
export class SupervisedProvider implements ToolProvider {
  readonly id: string
  readonly title: string
  readonly foresee?: NonNullable<ToolProvider['foresee']>
  readonly looksBeside: boolean
  readonly userPages?: NonNullable<ToolProvider['userPages']>
  readonly #inner: ToolProvider
  readonly #log: Logger
  #startError: string | null = null
  #starting = false

  constructor(inner: ToolProvider, log: Logger) {
    this.id = inner.id
    this.title = inner.title
    this.#inner = inner
    this.#log = log
    this.looksBeside = inner.looksBeside === true
    if (inner.foresee) this.foresee = inner.foresee.bind(inner)
    if (inner.userPages) this.userPages = inner.userPages
  }

  /** Never fails: the status tells. */
  async start(): Promise<void> {
    this.#starting = true
    this.#startError = null
    const startedAt = Date.now()
    try {
      await this.#inner.start()
      this.#log.info(`provider ${this.id} started in ${Date.now() - startedAt} ms`)
    } catch (error) {
      this.#startError = redactedMessage(error)
      this.#log.warn(`provider ${this.id} failed to start: ${this.#startError}`)
    } finally {
      this.#starting = false
    }
  }

  stop(): Promise<void> {
    return this.#inner.stop()
  }

  status(): ProviderStatus {
    let status: ProviderStatus
    try {
      status = this.#inner.status()
    } catch (error) {
      return failedStatus(this, redactedMessage(error))
    }
    if (this.#startError !== null && status.state !== 'ready' && status.state !== 'unsupported')
      return { ...status, state: 'failed', detail: oneLine(this.#startError) }
    if (this.#starting && status.state === 'stopped')
      return { ...status, state: 'starting', detail: 'Starting…' }
    return status
  }

  list(): readonly ToolDescriptor[] {
    try {
      return this.#inner.list()
    } catch {
      return []
    }
  }

  execute(name: string, input: ToolInput, context: ToolContext): Promise<ToolResult> {
    return this.#inner.execute(name, input, context)
  }

  stayReady(): void {
    this.#inner.stayReady?.()
  }

  takeBack(taskId: string, toolCallId: string): boolean {
    return this.#inner.takeBack?.(taskId, toolCallId) === true
  }

  async finish(taskId: string, signal: AbortSignal): Promise<string | LateDeed | undefined> {
    return await this.#inner.finish?.(taskId, signal)
  }

  settleLate(taskId: string, isAgreed: boolean): void {
    this.#inner.settleLate?.(taskId, isAgreed)
  }
}

/** Stands where a provider could not be built, so that the user sees what is missing and why. */
export function unavailableProvider(id: string, title: string, detail: string): ToolProvider {
  return {
    id,
    title,
    start: async () => {},
    stop: async () => {},
    status: () => failedStatus({ id, title }, detail),
    list: () => [],
    execute: async () => failure(detail),
  }
}

function failedStatus({ id, title }: Pick<ToolProvider, 'id' | 'title'>, detail: string): ProviderStatus {
  return { id, title, state: 'failed', detail, toolCount: 0 }
}

export function redactedMessage(error: unknown): string {
  return defaultRedactor.redact(messageOf(error))
}

function oneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim().slice(0, MAX_DETAIL)
}
