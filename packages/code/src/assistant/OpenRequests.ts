import { randomBytes } from 'node:crypto'
import { defaultRedactor, messageOf } from '@velmora/ground'
import type { Reply } from '../models/conversation.ts'
import type { CodeAiEvent } from '../types/index.ts'

const MAX_ERROR = 600

type News = CodeAiEvent extends infer Event
  ? Event extends CodeAiEvent
    ? Omit<Event, 'chatId'>
    : never
  : never

/** One question to the assistant, while it is being answered. */
export interface OpenRequest {
  readonly id: string
  /** Fires when the user cancels the request, or everything is stopped. */
  readonly signal: AbortSignal
  tell(news: News): void
  /** Waits until the user says whether a command may run; cancelling the request means no. */
  approval(toolId: string): Promise<boolean>
}

export interface Outcome {
  readonly tokens: number | null
  readonly steps: number
  /** The answer reached the longest length that was allowed. */
  readonly cut?: boolean
}

/** The model wouldn't answer. */
class Declined extends Error {
  constructor() {
    super('The model declined to answer this. Ask in other words, or choose another model.')
  }
}

/** Ends a request whose model is no help, with what the user can do about that. */
export function refuseUseless({ declined, gotNowhere }: Pick<Reply, 'declined' | 'gotNowhere'>): void {
  if (declined) throw new Declined()
  if (gotNowhere) throw new Error(`${NO_PROGRESS[gotNowhere]} Try again, or choose another model.`)
}

const NO_PROGRESS = {
  thinks: 'The model only thinks and comes to no answer.',
  repeats: 'The model only repeats itself and gets no further.',
}

export const NO_ANSWER = 'The model gave no answer. Try again, or choose another model.'

/** The requests that are being answered, each with an end of its own that the page always hears of. */
export class OpenRequests {
  readonly #emit: (event: CodeAiEvent) => void
  readonly #open = new Map<string, AbortController>()
  readonly #approvals = new Map<string, (allow: boolean) => void>()

  constructor(emit: (event: CodeAiEvent) => void) {
    this.#emit = emit
  }

  /** Gives the new request's id at once; the last thing told of it is that it is done, or why it failed. */
  start(answer: (request: OpenRequest) => Promise<Outcome>): string {
    const chatId = `cc_${randomBytes(8).toString('hex')}`
    const controller = new AbortController()
    this.#open.set(chatId, controller)
    const request: OpenRequest = {
      id: chatId,
      signal: controller.signal,
      tell: news => this.#emit({ chatId, ...news }),
      approval: toolId => this.#ask(`${chatId}:${toolId}`, controller.signal),
    }
    void this.#follow(request, answer).finally(() => this.#open.delete(chatId))
    return chatId
  }

  cancel(chatId: string): void {
    this.#open.get(chatId)?.abort()
  }

  cancelAll(): void {
    for (const controller of this.#open.values()) controller.abort()
  }

  /** The answer that a command waits for, if it does. */
  waiting(chatId: string, toolId: string): ((allow: boolean) => void) | undefined {
    return this.#approvals.get(`${chatId}:${toolId}`)
  }

  async #follow(request: OpenRequest, answer: (request: OpenRequest) => Promise<Outcome>): Promise<void> {
    const { signal, tell } = request
    const began = performance.now()
    const done = (outcome: Outcome) => {
      tell({ t: 'done', ms: Math.round(performance.now() - began), ...outcome })
    }
    try {
      const outcome = await answer(request)
      // A cancelled stream may also just end.
      signal.throwIfAborted()
      done(outcome)
    } catch (error) {
      if (signal.aborted) done({ tokens: null, steps: 0 })
      else {
        const message = defaultRedactor.redact(messageOf(error)).slice(0, MAX_ERROR)
        tell({ t: 'error', message, ...(error instanceof Declined && { declined: true }) })
      }
    }
  }

  #ask(key: string, signal: AbortSignal): Promise<boolean> {
    return new Promise(resolve => {
      const answer = (allow: boolean) => {
        this.#approvals.delete(key)
        signal.removeEventListener('abort', refuse)
        resolve(allow)
      }
      const refuse = () => answer(false)
      this.#approvals.set(key, answer)
      if (signal.aborted) refuse()
      else signal.addEventListener('abort', refuse)
    })
  }
}
