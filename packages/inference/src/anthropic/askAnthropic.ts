import type Anthropic from '@anthropic-ai/sdk'
import type { Middleware } from '@anthropic-ai/sdk'
import type {
  BetaMessage,
  BetaMessageParam,
  MessageCreateParamsNonStreaming,
} from '@anthropic-ai/sdk/resources/beta/messages/messages'
import {
  firstWithPictures,
  holdsPictures,
  type ModelToolSpec,
  type StopReason,
  sentBlocks,
  type TranscriptMessage,
} from '@velmora/core'
import { untilSleep } from '@velmora/ground'
import { isRecord, type Json, type JsonRecord } from '@velmora/ground/json'
import type { Answer, AnswerListener, AnswerUsage, ToolCall } from '../Answer.ts'
import { gotNowhere } from '../gotNowhere.ts'
import { looseTool } from '../looseTool.ts'
import { lost, ModelFailure } from '../ModelFailure.ts'
import type { Question } from '../Question.ts'
import { requestBody } from '../requestBody.ts'
import { isPictureRefusal, refusedTool } from './anthropicErrors.ts'
import { toAnthropic } from './anthropicMessages.ts'

export interface AnthropicTarget {
  readonly model: string
  /** The user's own. */
  readonly key: string
  /** Hears what each answer used. Of one that was broken off or stopped, that is what Anthropic had told till then. */
  readonly spent: (model: string, usage: AnswerUsage) => void
}

export interface ClaudeQuestion extends Question {
  /** Further members of the request. */
  readonly more?: Partial<MessageCreateParamsNonStreaming>
}

export interface ClaudeAnswer extends Answer {
  readonly message: BetaMessage
}

export interface ClientOptions {
  readonly baseURL?: string | undefined
  readonly timeoutMs?: number | undefined
  /** How often the client library itself asks again. */
  readonly maxRetries?: number
}

const WHO = 'Anthropic'

/** The names of the tools of which the service refused the schema. */
const looseTools = new Set<string>()
/** The messages whose pictures it refused. */
const refusedPictures = new WeakSet<TranscriptMessage>()

/** What Claude answers. Outside servers send schemas and pictures that the service refuses: one ends no work. */
export async function askAnthropic(
  target: AnthropicTarget,
  question: ClaudeQuestion,
  signal?: AbortSignal,
  listener?: AnswerListener,
  options: ClientOptions = {},
): Promise<ClaudeAnswer> {
  const { messages, tools = [] } = question
  for (;;) {
    // Somebody else may learn of the same tool meanwhile.
    const sentLoose = new Set(looseTools)
    try {
      return readAnswer(await answerOf(target, paramsOf(target.model, question), signal, listener, options))
    } catch (error) {
      const tool = tools[refusedTool(error) ?? -1]
      if (tool && !sentLoose.has(tool.name)) looseTools.add(tool.name)
      else if (!isPictureRefusal(error) || !leaveOutPictures(messages)) throw error
    }
  }
}

function paramsOf(model: string, question: ClaudeQuestion): MessageCreateParamsNonStreaming {
  const { system, messages, tools = [], mayCall = true, maxTokens, goesOn, more } = question
  const kept = goesOn && ({ cache_control: { type: 'ephemeral' } } as const)
  return {
    model,
    max_tokens: maxTokens,
    // Marked of its own for the service's cache: tools and prompt are the same for one task after another.
    system: [{ type: 'text', text: system.toWellFormed(), ...kept }],
    messages: kept
      ? withOpeningKept(toAnthropic(messages, refusedPictures))
      : toAnthropic(messages, refusedPictures),
    // The service refuses a choice without tools.
    ...(tools.length > 0 && {
      tools: tools.map(sentTool),
      ...(!mayCall && { tool_choice: { type: 'none' } }),
    }),
    ...kept,
    ...more,
  }
}

/**
 * A task that goes on with a conversation opens with a message for each earlier one, and its own request after them. The
 * next task begins with the same, so the service keeps the conversation up to there, too.
 */
function withOpeningKept(messages: readonly BetaMessageParam[]): BetaMessageParam[] {
  const answered = messages.findIndex(({ role }) => role !== 'user')
  const last = (answered < 0 ? messages.length : answered) - 2
  return messages.map((message, index) => {
    const { content = '' } = message
    const text = index === last && content.length === 1 ? content[0] : undefined
    if (typeof text !== 'object' || text.type !== 'text') return message
    return { role: 'user', content: [{ ...text, cache_control: { type: 'ephemeral' } }] }
  })
}

function sentTool(tool: ModelToolSpec) {
  const { name, description, inputSchema } = looseTools.has(tool.name) ? looseTool(tool) : tool
  const input_schema = { ...inputSchema, type: 'object' as const }
  return { name, description: description.toWellFormed(), input_schema }
}

async function answerOf(
  { key, model, spent }: AnthropicTarget,
  { messages, ...params }: MessageCreateParamsNonStreaming,
  signal: AbortSignal | undefined,
  listener: AnswerListener | undefined,
  { baseURL, timeoutMs: timeout = 600_000, maxRetries = 0 }: ClientOptions,
): Promise<BetaMessage> {
  // Large, and not needed for the program to start.
  const library = await import('@anthropic-ai/sdk')
  const awake = untilSleep(signal, new Error('the network connection did not outlive the computer’s sleep.'))
  let begun: BetaMessage | undefined
  try {
    const answer = clientFor(library.default, key, baseURL).beta.messages.stream(
      { ...params, messages: [] },
      { signal: awake.signal, timeout, maxRetries, middleware: [withConversation(messages)] },
    )
    answer.on('streamEvent', (event, message) => {
      begun = message
      if (event.type !== 'content_block_delta') return
      const { delta } = event
      if (delta.type === 'text_delta') listener?.onText(delta.text)
      if (delta.type === 'thinking_delta') listener?.onReasoning?.(delta.thinking)
    })
    return await answer.finalMessage()
  } catch (error) {
    if (awake.signal.aborted) throw lost(WHO, awake.signal.reason, signal)
    if (!(error instanceof library.AnthropicError)) throw error
    const { status, apiMessage, type } = error instanceof library.APIError ? error : {}
    const reason = apiMessage ?? ''
    if (status !== undefined) {
      const message = `${WHO} answered ${status}${reason && `: ${reason}`}`
      throw new ModelFailure('refused', message, { reason, refusal: { status, text: reason } })
    }
    if (type) throw new ModelFailure('stopped', reason || `${WHO} stopped the answer.`, { reason, type })
    throw lost(WHO, error, signal)
  } finally {
    awake.release()
    if (begun) spent(begun.model || model, usageOf(begun))
  }
}

let latest: { readonly id: string; readonly client: Anthropic } | undefined

function clientFor(
  Client: typeof Anthropic,
  apiKey: string,
  baseURL = 'https://api.anthropic.com',
): Anthropic {
  const id = `${baseURL} ${apiKey}`
  if (latest?.id !== id) {
    const client = new Client({
      apiKey,
      baseURL,
      // Left out, it comes from the environment, where a stray value would send the key elsewhere.
      authToken: null,
      fetch: (url, init) => fetch(url, init),
    })
    latest = { id, client }
  }
  return latest.client
}

/** Puts the conversation into a request. The client library itself would write it out anew each time. */
function withConversation(messages: MessageCreateParamsNonStreaming['messages']): Middleware {
  return (request, next) => {
    const params = JSON.parse(String(request.body))
    const { body, length } = requestBody({ ...params, messages })
    request.headers.set('content-length', String(length))
    const streamed = { ...request, body, duplex: 'half' as const }
    return next(streamed)
  }
}

/** After a refused picture, of the latest message that has any. Gives whether there is something to try again. */
function leaveOutPictures(messages: readonly TranscriptMessage[]): boolean {
  const latest = messages
    .slice(firstWithPictures(messages))
    .findLast(message => holdsPictures(message.content) && !refusedPictures.has(message))
  if (latest) refusedPictures.add(latest)
  return latest !== undefined
}

function readAnswer(message: BetaMessage): ClaudeAnswer {
  const blocks = sentBlocks(message.content)
  const answer = {
    text: blocks.map(block => (block.type === 'text' ? block.text : '')).join(''),
    reasoning: blocks.map(block => (block.type === 'thinking' ? block.thinking : '')).join(''),
    calls: blocks.flatMap((block): ToolCall[] =>
      block.type === 'tool_use' ? [{ id: block.id, name: block.name, args: recordOf(block.input) }] : [],
    ),
    stopReason: whyStopped(message.stop_reason),
    usage: usageOf(message),
  }
  return { ...answer, gotNowhere: gotNowhere(answer), message }
}

export function whyStopped(reason: BetaMessage['stop_reason']): StopReason {
  switch (reason) {
    case 'end_turn':
    case 'stop_sequence':
      return 'end_turn'
    // What was being written, such as the text of a file, lacks its end as well.
    case 'model_context_window_exceeded':
      return 'max_tokens'
    case 'tool_use':
    case 'max_tokens':
    case 'refusal':
    case 'pause_turn':
      return reason
    default:
      return 'other'
  }
}

function usageOf({ usage }: BetaMessage): AnswerUsage {
  return {
    inputTokens: usage.input_tokens ?? 0,
    outputTokens: usage.output_tokens ?? 0,
    cacheWriteTokens: usage.cache_creation_input_tokens ?? 0,
    cacheReadTokens: usage.cache_read_input_tokens ?? 0,
  }
}

/** A copy without what the client library adds to its own records. */
export function plainJson(value: unknown): Json {
  return JSON.parse(JSON.stringify(value))
}

function recordOf(input: unknown): JsonRecord {
  const plain = plainJson(input ?? {})
  return isRecord(plain) ? plain : {}
}
