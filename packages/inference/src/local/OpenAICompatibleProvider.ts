import type {
  ErrorExplanation,
  LocalEndpoint,
  ModelProvider,
  ModelRequest,
  ModelStep,
  PassingReason,
  Readiness,
  RequestBeginning,
  ToolResultInput,
  TranscriptMessage,
} from '@velmora/core'
import { noteText, stripThinking } from '@velmora/core'
import { numberIn } from '@velmora/ground'
import { ModelFailure } from '../ModelFailure.ts'
import { askLocal, NO_THINKING, readLocal } from './askLocal.ts'
import { type ChatMessage, toChat, toolText, toWire } from './chatMessages.ts'
import { habitsOf } from './habits.ts'
import { exceedsContext, explainLocalError, LACKS_MEMORY, roomTakenBy, TOO_LONG } from './localErrors.ts'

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
  /** After it, a server that has nothing in work is given up. */
  readonly timeoutMs?: number
}

/** A model that lost itself once may do so again, which takes a slow computer a quarter of an hour each time. */
const ENOUGH_FOR_A_CALL = 2_048

/** How many tokens may be read again so that the user knows how far the model is. The first request takes longest. */
const WORTH_KNOWING = { first: 1_024, later: 64 }

/** A model on this computer, over the chat completions endpoint of its server. Its steps cost nothing. */
export class OpenAICompatibleProvider implements ModelProvider {
  readonly id: string
  readonly isTooLong = exceedsContext
  readonly roomTakenBy = roomTakenBy
  readonly #options: OpenAICompatibleOptions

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

  async readAhead({ system, messages, tools }: RequestBeginning, signal: AbortSignal): Promise<void> {
    const endpoint = this.#options.endpoint()
    if (endpoint)
      await readLocal(endpoint, { messages: toChat(system, messages), tools }, signal, { isAhead: true })
  }

  async step(
    request: ModelRequest,
    signal: AbortSignal,
    onReading?: (share: number) => void,
  ): Promise<ModelStep> {
    const { endpoint: find, notReady, temperature, timeoutMs } = this.#options
    const endpoint = find()
    if (!endpoint) throw new ModelFailure('off', notReady)
    const { system, messages, tools, maxTokens } = request
    const { context } = endpoint
    const longest = context ? Math.min(maxTokens, Math.max(1_024, Math.floor(context / 4))) : maxTokens
    const asked = {
      messages: toChat(system, messages),
      tools,
      max_tokens: longest,
      temperature,
      ...(saidNothing(messages) && { ...NO_THINKING, max_tokens: Math.min(longest, ENOUGH_FOR_A_CALL) }),
    }
    const habits = habitsOf(endpoint)
    const isFirst = messages.every(({ role }) => role !== 'assistant')
    const readsFirst = onReading && habits.readsAgain <= (isFirst ? WORTH_KNOWING.first : WORTH_KNOWING.later)
    if (readsFirst) await readLocal(endpoint, asked, signal, { timeoutMs, onReading })
    const answer = await askLocal(endpoint, asked, signal, { timeoutMs })
    const { inputTokens = 0, outputTokens = 0 } = answer.usage ?? {}
    if (readsFirst) habits.readsAgain = numberIn(answer.timings, 'prompt_n') ?? 0
    const reasoning = answer.reasoning.trim()
    return {
      assistant: { role: 'assistant', content: answer.message },
      toolCalls: answer.calls.map(({ id, name, args }) => ({ id, name, input: args })),
      text: answer.text,
      progress: reasoning ? [shorten(reasoning)] : [],
      stopReason: answer.stopReason,
      gotNowhere: answer.gotNowhere,
      roomTaken: answer.roomTaken,
      usage: {
        model: answer.model,
        inputTokens,
        outputTokens,
        cacheReadTokens: 0,
        cacheWriteTokens: 0,
        costUsd: 0,
      },
    }
  }

  /** What is known of a server that doesn't run. */
  #whyOff(): { readonly reason: string; readonly passes: PassingReason } | undefined {
    const { coming, trouble } = this.#options
    const arrival = coming?.()
    if (arrival) return { reason: arrival, passes: 'model_loading' }
    const reason = trouble?.()
    return reason ? { reason, passes: 'model_off' } : undefined
  }
}

/** Whether the model's last answer held nothing. Then it may have lost itself in its thoughts. */
function saidNothing(messages: readonly TranscriptMessage[]): boolean {
  const last = messages.findLast(({ role }) => role === 'assistant')
  return last?.content !== undefined && isEmptyAnswer(toWire(last))
}

function isEmptyAnswer([answer]: readonly ChatMessage[]): boolean {
  return (
    answer?.role === 'assistant' && !answer.tool_calls && !stripThinking(answer.content ?? '', 'unfinished')
  )
}

/** The last paragraph, which says best where the model is. */
function shorten(text: string): string {
  const paragraphs = text.split(/\n[^\S\n]*\n/).filter(paragraph => paragraph.trim())
  const last = (paragraphs.at(-1) ?? text).trim()
  return last.length > 400 ? `${last.slice(0, 399)}…` : last
}
