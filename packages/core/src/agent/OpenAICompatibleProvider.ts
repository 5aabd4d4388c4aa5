import { fetchWith, limitTime } from '@velmora/ground'
import { isRecord, type JsonRecord } from '@velmora/ground/json'
import { readStep } from './chatAnswer.ts'
import { type ChatMessage, parseJson, toolText, toWire } from './chatMessages.ts'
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
import { explainLocalError, failureIn, LocalModelError, LocalModelNotRunning } from './localErrors.ts'
import { noteText } from './transcript.ts'

/** As much of `fetch` as a step needs. */
export type HttpFetch = (
  url: string,
  init: {
    readonly method: 'POST'
    readonly headers: Record<string, string>
    readonly body: string
    readonly signal: AbortSignal
  },
) => Promise<{ readonly status: number; text(): Promise<string> }>

export interface OpenAICompatibleOptions {
  /** Asked at every call, since the server comes and goes and has a new key at each launch. */
  readonly endpoint: () => LocalEndpoint | undefined
  /** Told to the user while there is no endpoint. */
  readonly notReady: string
  readonly id?: string
  readonly temperature?: number
  readonly fetch?: HttpFetch
  readonly timeoutMs?: number
}

/** A model on this computer, over the chat completions endpoint of its server. Its steps cost nothing. */
export class OpenAICompatibleProvider implements ModelProvider {
  readonly id: string
  readonly explainError: (error: unknown) => ErrorExplanation | undefined = explainLocalError
  readonly #options: OpenAICompatibleOptions

  constructor(options: OpenAICompatibleOptions) {
    this.#options = options
    this.id = options.id ?? 'local'
  }

  get model(): string {
    return this.#options.endpoint()?.model ?? 'local'
  }

  ready(): Readiness {
    return this.#options.endpoint() ? { ok: true } : { ok: false, reason: this.#options.notReady }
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
  buildParams(request: ModelRequest, model: string, context?: number) {
    const { temperature } = this.#options
    const system: ChatMessage = { role: 'system', content: request.system.toWellFormed() }
    const tools = request.tools.map(({ name, description, inputSchema }) => ({
      type: 'function',
      function: { name, description: description.toWellFormed(), parameters: inputSchema },
    }))
    return {
      model,
      messages: [system, ...request.messages.flatMap(toWire)],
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
    const answer = await this.#ask(
      endpoint,
      this.buildParams(request, endpoint.model, endpoint.context),
      signal,
    )
    return readStep(answer, endpoint.model)
  }

  async #ask({ baseUrl, apiKey }: LocalEndpoint, params: object, signal: AbortSignal): Promise<JsonRecord> {
    const { fetch = patientFetch, timeoutMs = 600_000 } = this.#options
    const tooLong = new Error('The local model took too long to answer.')
    const limit = limitTime(signal, timeoutMs, tooLong)
    try {
      const response = await fetch(`${baseUrl.replace(/\/+$/, '')}/chat/completions`, {
        method: 'POST',
        headers: { 'content-type': 'application/json', authorization: `Bearer ${apiKey}` },
        body: JSON.stringify(params),
        signal: limit.signal,
      })
      return readAnswer(response.status, await response.text())
    } finally {
      limit.release()
    }
  }
}

function readAnswer(status: number, text: string): JsonRecord {
  const answer = parseJson(text)
  const record = isRecord(answer) ? answer : {}
  if (status < 200 || status > 299) throw new LocalModelError(status, failureIn(record, text, status))
  return record
}

/** The platform's own client gives up after five minutes, while a slow model is still answering. */
const patientFetch: HttpFetch = fetchWith({ headersTimeout: 0, bodyTimeout: 0 })
