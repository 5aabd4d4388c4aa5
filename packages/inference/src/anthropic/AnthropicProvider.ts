import type { BetaMessage } from '@anthropic-ai/sdk/resources/beta/messages/messages'
import {
  blockMessages,
  classifyModelError,
  costOf,
  type ModelProvider,
  type ModelRefusal,
  type ModelRequest,
  type ModelStep,
  type ModelUsage,
  type Readiness,
  sentBlocks,
} from '@velmora/core'
import { textIn } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import type { AnswerUsage } from '../Answer.ts'
import { ModelFailure } from '../ModelFailure.ts'
import { explainAnthropicError, isTooLong } from './anthropicErrors.ts'
import { askAnthropic, type ClaudeAnswer, type ClaudeQuestion, plainJson } from './askAnthropic.ts'

export interface AnthropicOptions {
  /** Asked at every step, so a key that the user changes counts from the next one on. */
  readonly apiKey: () => string | undefined
  /** Why a key that was saved can't be read now, in whole sentences. */
  readonly keyTrouble?: (() => string | undefined) | undefined
  readonly model: string
  readonly baseURL?: string
  readonly timeoutMs?: number
  /** How often a step that failed is asked for again before the engine hears of it. */
  readonly maxRetries?: number
  readonly refusalFallback?: boolean
  readonly progressUpdates?: boolean
}

/** Claude over Anthropic's Messages API, on the user's own key. */
export class AnthropicProvider implements ModelProvider {
  readonly id = 'anthropic'
  readonly explainError = explainAnthropicError
  readonly isTooLong = isTooLong
  readonly model: string
  readonly userMessage = blockMessages.userMessage
  readonly operatorNote = blockMessages.operatorNote
  readonly toolResultsMessage = blockMessages.toolResultsMessage
  readonly #options: AnthropicOptions
  /** What the service had told of an answer's cost when the step failed with that error. */
  readonly #paidFailures = new WeakMap<object, ModelUsage>()
  /** The key that the service refused, until it takes one again. */
  #refusedKey: string | undefined

  constructor(options: AnthropicOptions) {
    this.#options = options
    this.model = options.model
  }

  ready(): Readiness {
    const { apiKey, keyTrouble } = this.#options
    if (apiKey()) return { ok: true }
    const passes = 'model_off'
    const trouble = keyTrouble?.()
    if (trouble) return { ok: false, reason: trouble, passes }
    return {
      ok: false,
      passes,
      reason:
        'No Anthropic API key is set. Add one in Settings → Account and AI (it is stored in your system keychain), then resume.',
      plain:
        'No Anthropic API key is set. Add one in Settings → Account and AI (it is stored in your system keychain).',
    }
  }

  /** Any answer will do, but a refused key waits for another one. */
  async isReachable(signal: AbortSignal): Promise<boolean> {
    if (this.#refusedKey && this.#refusedKey === this.#options.apiKey()) return false
    try {
      await fetch(this.#options.baseURL ?? 'https://api.anthropic.com', { method: 'HEAD', signal })
      return true
    } catch {
      return false
    }
  }

  async step(request: ModelRequest, signal: AbortSignal): Promise<ModelStep> {
    const { apiKey, baseURL, timeoutMs, maxRetries = 2 } = this.#options
    const key = apiKey()
    if (!key) {
      const refusal = { status: 401, text: '' }
      throw new ModelFailure('off', 'No Anthropic API key is set.', { refusal })
    }
    let usage: ModelUsage | undefined
    const spent = (model: string, used: AnswerUsage) => {
      usage = priced(model, used)
    }
    try {
      const target = { key, model: this.model, spent }
      const options = { baseURL, timeoutMs, maxRetries }
      const answer = await askAnthropic(target, this.#question(request), signal, undefined, options)
      this.#refusedKey = undefined
      return { ...stepOf(answer), usage: usage ?? priced(this.model, NOTHING) }
    } catch (error) {
      if (classifyModelError(error) === 'auth') this.#refusedKey = key
      if (usage && typeof error === 'object' && error !== null) this.#paidFailures.set(error, usage)
      throw error
    }
  }

  costOfFailure(error: unknown): ModelUsage | undefined {
    return typeof error === 'object' && error !== null ? this.#paidFailures.get(error) : undefined
  }

  #question({ effort, ...request }: ModelRequest): ClaudeQuestion {
    const { refusalFallback = true, progressUpdates = true } = this.#options
    const betas = ['thinking-binding-controls-2026-08-01']
    if (refusalFallback) betas.push('server-side-fallback-2026-07-01')
    if (progressUpdates) betas.push('thinking-display-updates-2026-08-18')
    return {
      ...request,
      goesOn: true,
      more: {
        thinking: {
          type: 'adaptive',
          display: progressUpdates ? 'updates' : 'omitted',
          block_binding: { prefix_mismatch_behavior: 'drop_block' },
        },
        output_config: { effort },
        betas,
        ...(refusalFallback && { fallbacks: 'default' }),
      },
    }
  }
}

const NOTHING: AnswerUsage = { inputTokens: 0, outputTokens: 0, cacheReadTokens: 0, cacheWriteTokens: 0 }

/** The price follows the model that answered, which a fallback may have changed. */
function priced(model: string, tokens: AnswerUsage): ModelUsage {
  return { model, ...tokens, costUsd: costOf(model, tokens) }
}

function stepOf({ message, calls, stopReason, gotNowhere }: ClaudeAnswer): Omit<ModelStep, 'usage'> {
  const blocks = sentBlocks(message.content)
  const texts = blocks.flatMap(block => (block.type === 'text' && block.text ? block.text : []))
  const thoughts = blocks.flatMap(block => (block.type === 'thinking' ? block.thinking.trim() : []))
  return {
    assistant: { role: 'assistant', content: plainJson(message.content) },
    toolCalls: calls.map(({ id, name, args }) => ({ id, name, input: args })),
    text: texts.join('\n').trim(),
    progress: thoughts.filter(thought => thought !== ''),
    stopReason,
    gotNowhere,
    ...(stopReason === 'refusal' && { refusal: refusalOf(message) }),
  }
}

function refusalOf({ stop_details }: BetaMessage): ModelRefusal {
  const details = isRecord(stop_details) ? stop_details : {}
  return {
    category: textIn(details, 'category') || null,
    explanation: textIn(details, 'explanation') || null,
  }
}
