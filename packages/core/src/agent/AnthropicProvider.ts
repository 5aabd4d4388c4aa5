import type Anthropic from '@anthropic-ai/sdk'
import type { Middleware } from '@anthropic-ai/sdk'
import type {
  BetaMessage,
  MessageCreateParamsNonStreaming,
} from '@anthropic-ai/sdk/resources/beta/messages/messages'
import { textIn } from '@velmora/ground'
import { isRecord, type Json } from '@velmora/ground/json'
import { costOf } from '../budget/pricing.ts'
import { explainAnthropicError, isPictureRefusal, plainly, refusedTool } from './anthropicErrors.ts'
import { toAnthropic } from './anthropicMessages.ts'
import type {
  ModelProvider,
  ModelRefusal,
  ModelRequest,
  ModelStep,
  ModelToolCall,
  ModelUsage,
  Readiness,
  TranscriptMessage,
} from './contract.ts'
import { firstWithPictures, holdsPictures } from './latestPictures.ts'
import { looseTool } from './looseTool.ts'
import { requestBody } from './requestBody.ts'
import { mapStopReason } from './stopReasons.ts'
import { blockMessages, sentBlocks } from './transcript.ts'

export interface AnthropicOptions {
  /** Asked at every step, so a key that the user changes counts from the next one on. */
  readonly apiKey: () => string | undefined
  readonly model: string
  /** With a client of its own, the provider needs no key. */
  readonly client?: Anthropic
  readonly baseURL?: string
  readonly timeoutMs?: number
  readonly refusalFallback?: boolean
  readonly progressUpdates?: boolean
}

/** Claude over Anthropic's Messages API, on the user's own key. */
export class AnthropicProvider implements ModelProvider {
  readonly id = 'anthropic'
  readonly explainError = explainAnthropicError
  readonly model: string
  readonly userMessage = blockMessages.userMessage
  readonly operatorNote = blockMessages.operatorNote
  readonly toolResultsMessage = blockMessages.toolResultsMessage
  readonly #options: AnthropicOptions
  #cached: { readonly key: string; readonly client: Anthropic } | undefined
  /** The names of the tools of which the service refused the schema. */
  readonly #looseTools = new Set<string>()
  /** The messages whose pictures the service refused. */
  readonly #refusedPictures = new WeakSet<TranscriptMessage>()
  /** What the service had told of an answer's cost when the step failed with that error. */
  readonly #paidFailures = new WeakMap<object, ModelUsage>()

  constructor(options: AnthropicOptions) {
    this.#options = options
    this.model = options.model
  }

  ready(): Readiness {
    if (this.#options.client || this.#options.apiKey()) return { ok: true }
    return {
      ok: false,
      reason:
        'No Anthropic API key is set. Add one in Settings → Account and AI (it is stored in your system keychain), then resume.',
      plain:
        'No Anthropic API key is set. Add one in Settings → Account and AI (it is stored in your system keychain).',
    }
  }

  /** Any answer will do. */
  async isReachable(signal: AbortSignal): Promise<boolean> {
    if (this.#options.client) return true
    try {
      await fetch(this.#baseUrl, { method: 'HEAD', signal })
      return true
    } catch {
      return false
    }
  }

  /** The body of one step. It asks for one tool call a turn, so that approvals and checks come one by one. */
  buildParams(request: ModelRequest): MessageCreateParamsNonStreaming {
    const { refusalFallback = true, progressUpdates = true } = this.#options
    const betas = ['thinking-binding-controls-2026-08-01']
    if (refusalFallback) betas.push('server-side-fallback-2026-07-01')
    if (progressUpdates) betas.push('thinking-display-updates-2026-08-18')
    return {
      model: this.model,
      max_tokens: request.maxTokens,
      // Marked for the service's cache: tools and prompt are the same for one task after another.
      system: [{ type: 'text', text: request.system.toWellFormed(), cache_control: { type: 'ephemeral' } }],
      tools: request.tools
        .map(tool => (this.#looseTools.has(tool.name) ? looseTool(tool) : tool))
        .map(({ name, description, inputSchema }) => ({
          name,
          description: description.toWellFormed(),
          input_schema: { ...inputSchema, type: 'object' },
        })),
      // The service refuses a choice without tools.
      ...(request.tools.length > 0 && { tool_choice: { type: 'auto', disable_parallel_tool_use: true } }),
      messages: toAnthropic(request.messages, this.#refusedPictures),
      thinking: {
        type: 'adaptive',
        display: progressUpdates ? 'updates' : 'omitted',
        block_binding: { prefix_mismatch_behavior: 'drop_block' },
      },
      output_config: { effort: request.effort },
      cache_control: { type: 'ephemeral' },
      betas,
      ...(refusalFallback && { fallbacks: 'default' }),
    }
  }

  async step(request: ModelRequest, signal: AbortSignal): Promise<ModelStep> {
    const message = await this.#ask(await this.#client(), request, signal)
    const texts: string[] = []
    const progress: string[] = []
    const toolCalls: ModelToolCall[] = []
    for (const block of sentBlocks(message.content)) {
      if (block.type === 'text' && block.text) texts.push(block.text)
      if (block.type === 'thinking' && block.thinking.trim()) progress.push(block.thinking.trim())
      if (block.type === 'tool_use') {
        toolCalls.push({ id: block.id, name: block.name, input: plainJson(block.input ?? {}) })
      }
    }
    return {
      assistant: { role: 'assistant', content: plainJson(message.content) },
      toolCalls,
      text: texts.join('\n').trim(),
      progress,
      stopReason: mapStopReason(message.stop_reason),
      ...(message.stop_reason === 'refusal' && { refusal: refusalOf(message) }),
      usage: this.#usageOf(message),
    }
  }

  costOfFailure(error: unknown): ModelUsage | undefined {
    return typeof error === 'object' && error !== null ? this.#paidFailures.get(error) : undefined
  }

  /** Outside servers send schemas and pictures that the service refuses. One such thing must not end the task. */
  async #ask(client: Anthropic, request: ModelRequest, signal: AbortSignal): Promise<BetaMessage> {
    for (;;) {
      // Another task may learn of the same tool meanwhile.
      const sentLoose = new Set(this.#looseTools)
      let begun: BetaMessage | undefined
      try {
        const { messages, ...params } = this.buildParams(request)
        const options = { signal, middleware: [withConversation(messages)] }
        const answer = client.beta.messages.stream({ ...params, messages: [] }, options)
        answer.on('streamEvent', event => {
          if (event.type === 'message_start') begun = event.message
        })
        return await answer.finalMessage()
      } catch (error) {
        if (begun && error instanceof Error) this.#paidFailures.set(error, this.#usageOf(begun))
        const tool = request.tools[refusedTool(error) ?? -1]
        if (tool && !sentLoose.has(tool.name)) this.#looseTools.add(tool.name)
        else if (!this.#leaveOutPictures(error, request.messages)) throw plainly(error)
      }
    }
  }

  get #baseUrl(): string {
    return this.#options.baseURL ?? 'https://api.anthropic.com'
  }

  /** After a refused picture, of the latest message that has any. Gives whether there is something to try again. */
  #leaveOutPictures(error: unknown, messages: readonly TranscriptMessage[]): boolean {
    if (!isPictureRefusal(error)) return false
    const latest = messages
      .slice(firstWithPictures(messages))
      .findLast(message => holdsPictures(message.content) && !this.#refusedPictures.has(message))
    if (latest) this.#refusedPictures.add(latest)
    return latest !== undefined
  }

  async #client(): Promise<Anthropic> {
    if (this.#options.client) return this.#options.client
    const key = this.#options.apiKey()
    if (!key) throw Object.assign(new Error('No Anthropic API key is set.'), { status: 401 })
    if (this.#cached?.key !== key) {
      // Large, and not needed for the program to start.
      const { default: Client } = await import('@anthropic-ai/sdk')
      const client = new Client({
        apiKey: key,
        // Left out, these two come from the environment, where a stray value would send the key elsewhere.
        authToken: null,
        baseURL: this.#baseUrl,
        maxRetries: 2,
        timeout: this.#options.timeoutMs ?? 600_000,
      })
      this.#cached = { key, client }
    }
    return this.#cached.client
  }

  /** The price follows the model that answered, which a fallback may have changed. */
  #usageOf({ model, usage }: BetaMessage): ModelUsage {
    const tokens = {
      inputTokens: usage.input_tokens ?? 0,
      outputTokens: usage.output_tokens ?? 0,
      cacheReadTokens: usage.cache_read_input_tokens ?? 0,
      cacheWriteTokens: usage.cache_creation_input_tokens ?? 0,
    }
    const answered = model || this.model
    return { model: answered, ...tokens, costUsd: costOf(answered, tokens) }
  }
}

/** Puts the conversation into a request. The client library itself would write it out anew each time. */
function withConversation(messages: MessageCreateParamsNonStreaming['messages']): Middleware {
  return (request, next) => {
    const params = JSON.parse(String(request.body))
    const { body, length } = requestBody({ ...params, messages })
    request.headers.set('content-length', String(length))
    return next({ ...request, body, duplex: 'half' as const })
  }
}

function refusalOf({ stop_details }: BetaMessage): ModelRefusal {
  const details = isRecord(stop_details) ? stop_details : {}
  return {
    category: textIn(details, 'category') || null,
    explanation: textIn(details, 'explanation') || null,
  }
}

/** A copy without what the client library adds to its own records. */
function plainJson(value: unknown): Json {
  return JSON.parse(JSON.stringify(value))
}
