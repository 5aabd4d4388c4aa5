import { randomBytes } from 'node:crypto'
import { messageOf } from '@velmora/ground'
import { InvalidInput } from '@velmora/ground/validate'
import { explainLocalError } from '@velmora/inference'
import { EngineError } from '../server/EngineError.ts'
import type { LlamaServer } from '../server/LlamaServer.ts'
import type { TryChatEvent } from '../types/index.ts'

const TRY_MAX_TOKENS = 768
const MAX_ERROR = 500

/** Single questions to the main model, to get to know it. */
export class TryOut {
  readonly #publish: (event: TryChatEvent) => void
  readonly #running = new Map<string, AbortController>()

  constructor(publish: (event: TryChatEvent) => void) {
    this.#publish = publish
  }

  /** Gives the id under which the answer follows. */
  ask(server: LlamaServer | undefined, prompt: string): string {
    if (!server?.endpoint()) throw new InvalidInput('Load a model first.')
    const id = `try_${randomBytes(8).toString('hex')}`
    const stop = new AbortController()
    this.#running.set(id, stop)
    void this.#answer(server, { id, prompt, signal: stop.signal }).then(event => {
      this.#running.delete(id)
      this.#publish(event)
    })
    return id
  }

  cancel(id: string): void {
    this.#running.get(id)?.abort()
  }

  cancelAll(): void {
    for (const stop of this.#running.values()) stop.abort()
  }

  /** Publishes the answer as it comes, and gives the event that ends it. */
  async #answer(
    server: LlamaServer,
    { id, prompt, signal }: { readonly id: string; readonly prompt: string; readonly signal: AbortSignal },
  ): Promise<TryChatEvent> {
    const startedAt = Date.now()
    const request = { messages: [{ role: 'user', content: prompt }], maxTokens: TRY_MAX_TOKENS } as const
    const end = { t: 'done', id } as const
    try {
      for await (const chunk of server.chat(request, signal)) {
        if (chunk.type === 'done')
          return { ...end, finish: chunk.finish, ms: Date.now() - startedAt, usage: chunk.usage }
        const { content, reasoning } = chunk
        this.#publish({ t: 'delta', id, ...(content && { content }), ...(reasoning && { reasoning }) })
      }
      return { ...end, finish: 'stop', ms: Date.now() - startedAt, usage: null }
    } catch (error) {
      if (signal.aborted) return { ...end, finish: 'cancelled', ms: Date.now() - startedAt, usage: null }
      // Other devices get the server's own words; here, somebody reads them.
      const plain = explainLocalError(error instanceof EngineError && error.cause)?.plain
      return { t: 'error', id, message: (plain ?? messageOf(error)).slice(0, MAX_ERROR) }
    }
  }
}
