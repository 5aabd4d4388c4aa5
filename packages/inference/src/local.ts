import { type LocalEndpoint, mapFinish } from '@velmora/core/types'
import { fetchWith, numberIn, recordIn, recordsIn, textIn } from '@velmora/ground'
import { type JsonRecord, parseRecord } from '@velmora/ground/json'
import type { AnswerPiece, AnswerUsage, AnswerWithCalls, ToolCall } from './Answer.ts'
import { askStream, askWhole, type ModelService } from './ModelService.ts'

/** Long prompts take a slow model many minutes, after which the platform's own client would give up. */
const LOCAL: ModelService = {
  name: 'The model on this computer',
  fetch: fetchWith({ headersTimeout: 0, bodyTimeout: 0 }),
}

/** A part of a request. */
export const NO_THINKING = { chat_template_kwargs: { enable_thinking: false } }

export interface LocalAnswer extends AnswerWithCalls {
  /** How fast the server was by its own clock. */
  readonly timings: JsonRecord
}

/** Streams what the model answers to a chat completions request, of which the model's name may be left out. */
export async function* streamLocal(
  endpoint: LocalEndpoint,
  body: object,
  signal?: AbortSignal,
): AsyncGenerator<AnswerPiece> {
  const streamed = { ...body, stream: true, stream_options: { include_usage: true } }
  yield* parseChatStream(askStream(LOCAL, chatRequest(endpoint, streamed, signal)))
}

/** The same, once the answer is whole. */
export async function askLocal(
  endpoint: LocalEndpoint,
  body: object,
  signal?: AbortSignal,
): Promise<LocalAnswer> {
  const answer = await askWhole(LOCAL, chatRequest(endpoint, body, signal))
  const [choice = {}] = recordsIn(answer, 'choices')
  const message = recordIn(choice, 'message')
  return {
    text: textIn(message, 'content'),
    reasoning: textIn(message, 'reasoning_content'),
    calls: recordsIn(message, 'tool_calls').flatMap(readCall),
    stopReason: mapFinish(choice.finish_reason, false),
    usage: usageIn(answer) ?? null,
    timings: recordIn(answer, 'timings'),
  }
}

/** What the model would write between two texts. Not every model can. */
export async function fillIn(endpoint: LocalEndpoint, body: object, signal?: AbortSignal): Promise<string> {
  const url = `${endpoint.baseUrl.replace(/\/v1\/?$/, '')}/infill`
  return textIn(await askWhole(LOCAL, { url, headers: bearer(endpoint), body, signal }), 'content')
}

/** Reads the events of a streamed chat completion. */
export async function* parseChatStream(events: AsyncIterable<JsonRecord>): AsyncGenerator<AnswerPiece> {
  let finish: unknown
  let usage: AnswerUsage | null = null
  for await (const event of events) {
    for (const choice of recordsIn(event, 'choices')) {
      const delta = recordIn(choice, 'delta')
      const content = textIn(delta, 'content')
      const reasoning = textIn(delta, 'reasoning_content')
      if (content || reasoning)
        yield { type: 'delta', ...(content && { content }), ...(reasoning && { reasoning }) }
      finish = choice.finish_reason ?? finish
    }
    usage = usageIn(event) ?? usage
  }
  yield { type: 'done', stopReason: mapFinish(finish, false), usage }
}

function chatRequest(endpoint: LocalEndpoint, body: object, signal: AbortSignal | undefined) {
  const url = `${endpoint.baseUrl.replace(/\/+$/, '')}/chat/completions`
  return { url, headers: bearer(endpoint), body: { model: endpoint.model, ...body }, signal }
}

function bearer({ apiKey }: LocalEndpoint) {
  return { authorization: `Bearer ${apiKey}` }
}

/** What the server still knew of the conversation isn't told apart, since it costs nothing. */
function usageIn(answer: JsonRecord): AnswerUsage | undefined {
  const usage = recordIn(answer, 'usage')
  const inputTokens = numberIn(usage, 'prompt_tokens')
  if (inputTokens === undefined) return undefined
  const outputTokens = numberIn(usage, 'completion_tokens') ?? 0
  return { inputTokens, outputTokens, cacheWriteTokens: 0, cacheReadTokens: 0 }
}

function readCall(call: JsonRecord, index: number): ToolCall[] {
  const called = recordIn(call, 'function')
  const name = textIn(called, 'name')
  if (name === '') return []
  const id = textIn(call, 'id') || `call_${Date.now()}_${index}`
  return [{ id, name, args: parseRecord(textIn(called, 'arguments')) ?? {} }]
}
