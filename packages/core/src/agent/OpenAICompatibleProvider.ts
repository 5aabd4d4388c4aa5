import { fetchWith } from '@velmora/ground'
import { type JsonRecord, parseRecord } from '@velmora/ground/json'
import type { PassingReason } from '../types/task.ts'
import { readStep } from './chatAnswer.ts'
import { type ChatMessage, toolText, toWire } from './chatMessages.ts'
import { looserTools, toChatTools } from './chatTools.ts'
import { inTurns, isTurnsRefusal } from './chatTurns.ts'
import type {
  ErrorExplanation,
  LocalEndpoint,
  ModelProvider,
  ModelRequest,
  ModelStep,
  Readiness,
  ToolResultInput,
  TranscriptMessage,
} from './contract.ts'
import {
  explainLocalError,
  failureIn,
  isSchemaRefusal,
  LACKS_MEMORY,
  LocalModelError,
  LocalModelNotRunning,
  TOO_LONG,
} from './localErrors.ts'
import { requestBody } from './requestBody.ts'
import { noteText } from './transcript.ts'
import { whileItWorks } from './whileItWorks.ts'

/** As much of `fetch` as a step needs. */
export type HttpFetch = (
  url: string,
  init: {
    readonly method: 'POST'
    readonly headers: Record<string, string>
    readonly body: ReadableStream
    readonly duplex: 'half'
    readonly signal: AbortSignal
  },
) => Promise<{ readonly status: number; text(): Promise<string> }>

export interface OpenAICompatibleOptions {
  /** Asked at every call, since the server comes and goes and has a new key at each launch. */
  readonly endpoint: () => LocalEndpoint | undefined
  /** Told to the user while there is no endpoint. */
  readonly notReady: string
  /** Told instead while the server is on its way, and needs nothing of the user. */
  readonly coming?: () => string | undefined
  /** Told instead when something keeps it from running, with what to do about that. */
  readonly trouble?: () => string | undefined
  readonly id?: string
  readonly temperature?: number
  readonly fetch?: HttpFetch
  /** After it, a server that has nothing in work is given up. */
  readonly timeoutMs?: number
}

/** A model on this computer, over the chat completions endpoint of its server. Its steps cost nothing. */
export class OpenAICompatibleProvider implements ModelProvider {
  readonly id: string
  readonly #options: OpenAICompatibleOptions
  /** The names of the tools of which the server refused the schema. */
  #looseTools: ReadonlySet<string> = new Set()
  /** The models that refused two messages of the user in a row. */
  readonly #inTurns = new Set<string>()

  constructor(options: OpenAICompatibleOptions) {
    this.#options = options
    this.id = options.id ?? 'local'
  }

  get model(): string {
    return this.#options.endpoint()?.model ?? 'local'
  }

  get context(): number | undefined {
    return this.#options.endpoint()?.context
  }

  ready(): Readiness {
    if (this.#options.endpoint()) return { ok: true }
    return { ok: false, ...(this.#whyOff() ?? { reason: this.#options.notReady, passes: 'model_off' }) }
  }

  explainError(error: unknown): ErrorExplanation | undefined {
    const explained = explainLocalError(error)
    if (explained?.message === TOO_LONG && this.#options.endpoint()?.lacksMemory) return LACKS_MEMORY
    const why = explained?.passes === 'model_off' ? this.#whyOff() : undefined
    return why ? { pause: true, message: why.reason, passes: why.passes } : explained
  }

  userMessage(text: string): TranscriptMessage {
    return { role: 'user', content: text.toWellFormed() }
  }

  operatorNote(text: string): TranscriptMessage {
    return this.userMessage(noteText(text))
  }

  toolResultsMessage(results: readonly ToolResultInput[], notes: readonly string[] = []): TranscriptMessage {
    return {
      role: 'user',
      content: {
        kind: 'tool_results',
        results: results.map(({ modelCallId, content, isError }) => {
          return { id: modelCallId, text: toolText(content, isError).toWellFormed() }
        }),
        notes: notes.map(note => note.toWellFormed()),
      },
    }
  }

  /** The body of one step. It asks for one tool call a turn, so that approvals and checks come one by one. */
  buildParams(request: ModelRequest, model: string, context?: number, loose = this.#looseTools) {
    const { temperature } = this.#options
    const system: ChatMessage = { role: 'system', content: request.system.toWellFormed() }
    const messages = request.messages.flatMap(toWire)
    const tools = toChatTools(request.tools, loose)
    return {
      model,
      messages: [system, ...(this.#inTurns.has(model) ? inTurns(messages) : messages)],
      ...(tools.length > 0 && { tools, tool_choice: 'auto', parallel_tool_calls: false }),
      max_tokens: context
        ? Math.min(request.maxTokens, Math.max(1_024, Math.floor(context / 4)))
        : request.maxTokens,
      stream: false,
      ...(temperature !== undefined && { temperature }),
    }
  }

  async step(request: ModelRequest, signal: AbortSignal): Promise<ModelStep> {
    const endpoint = this.#options.endpoint()
    if (!endpoint) throw new LocalModelNotRunning(this.#options.notReady)
    const { model } = endpoint
    // Another task may learn the same of this model meanwhile.
    const sentInTurns = this.#inTurns.has(model)
    try {
      return readStep(await this.#askWithTools(endpoint, request, signal), model)
    } catch (error) {
      if (sentInTurns || !isTurnsRefusal(error)) throw error
      this.#inTurns.add(model)
      return this.step(request, signal)
    }
  }

  /** A schema that the server refuses costs its tool the help of the grammar, and not the task its answer. */
  async #askWithTools(
    endpoint: LocalEndpoint,
    request: ModelRequest,
    signal: AbortSignal,
  ): Promise<JsonRecord> {
    let refusal: unknown
    for (const loose of looserTools(request.tools, this.#looseTools)) {
      try {
        const params = this.buildParams(request, endpoint.model, endpoint.context, loose)
        const answer = await this.#ask(endpoint, params, signal)
        this.#looseTools = loose
        return answer
      } catch (error) {
        if (!isSchemaRefusal(error)) throw error
        refusal ??= error
      }
    }
    throw refusal
  }

  /** What is known of a server that doesn't run. */
  #whyOff(): { readonly reason: string; readonly passes: PassingReason } | undefined {
    const { coming, trouble } = this.#options
    const arrival = coming?.()
    if (arrival) return { reason: arrival, passes: 'model_loading' }
    const reason = trouble?.()
    return reason ? { reason, passes: 'model_off' } : undefined
  }

  async #ask(
    endpoint: LocalEndpoint,
    params: ReturnType<typeof this.buildParams>,
    signal: AbortSignal,
  ): Promise<JsonRecord> {
    const { fetch = patientFetch, timeoutMs = 600_000 } = this.#options
    const { baseUrl, apiKey } = endpoint
    const limit = whileItWorks(endpoint, signal, timeoutMs)
    const { body, length } = requestBody(params)
    try {
      const response = await fetch(`${baseUrl.replace(/\/+$/, '')}/chat/completions`, {
        method: 'POST',
        headers: {
          'content-type': 'application/json',
          'content-length': String(length),
          authorization: `Bearer ${apiKey}`,
        },
        body,
        duplex: 'half',
        signal: limit.signal,
      })
      return readAnswer(response.status, await response.text())
    } finally {
      limit.release()
    }
  }
}

function readAnswer(status: number, text: string): JsonRecord {
  const answer = parseRecord(text) ?? {}
  if (status < 200 || status > 299) throw new LocalModelError(status, failureIn(answer, text, status))
  return answer
}

/** The platform's own client gives up after five minutes, while a slow model is still answering. */
const patientFetch: HttpFetch = fetchWith({ headersTimeout: 0, bodyTimeout: 0 })
