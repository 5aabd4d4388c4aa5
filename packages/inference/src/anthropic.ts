import { mapStopReason } from '@velmora/core/types'
import { numberIn, recordIn, recordsIn, textIn } from '@velmora/ground'
import { isRecord, type JsonRecord } from '@velmora/ground/json'
import type { AnswerPiece, AnswerUsage, AnswerWithCalls, ToolCall } from './Answer.ts'
import { askStream, askWhole, type ModelService } from './ModelService.ts'

const ANTHROPIC: ModelService = { name: 'Anthropic', fetch: (url, init) => fetch(url, init) }

export interface AnthropicTarget {
  readonly model: string
  /** The user's own. */
  readonly key: string
  /** Hears what each answer used. Of one that was broken off or stopped, that is what Anthropic had told till then. */
  readonly spent: (model: string, usage: AnswerUsage) => void
}

/** Streams what Claude answers to a request of the Messages API, of which the model's name may be left out. */
export async function* streamAnthropic(
  target: AnthropicTarget,
  body: object,
  signal?: AbortSignal,
): AsyncGenerator<AnswerPiece> {
  const events = askStream(ANTHROPIC, messageRequest(target, { ...body, stream: true }, signal))
  yield* parseMessageStream(events, usage => target.spent(target.model, usage))
}

/** The same, once the answer is whole. */
export async function askAnthropic(
  target: AnthropicTarget,
  body: object,
  signal?: AbortSignal,
): Promise<AnswerWithCalls> {
  const answer = await askWhole(ANTHROPIC, messageRequest(target, body, signal))
  const usage = usageIn(answer, null)
  if (usage) target.spent(target.model, usage)
  const blocks = recordsIn(answer, 'content')
  return {
    text: blocks.map(block => (block.type === 'text' ? textIn(block, 'text') : '')).join(''),
    reasoning: blocks.map(block => (block.type === 'thinking' ? textIn(block, 'thinking') : '')).join(''),
    calls: blocks.flatMap(readCall),
    stopReason: mapStopReason(textIn(answer, 'stop_reason')),
    usage,
  }
}

async function* parseMessageStream(
  events: AsyncIterable<JsonRecord>,
  spent: (usage: AnswerUsage) => void,
): AsyncGenerator<AnswerPiece> {
  let stopReason = ''
  let usage: AnswerUsage | null = null
  try {
    for await (const event of events) {
      const delta = recordIn(event, 'delta')
      switch (event.type) {
        case 'message_start':
          usage = usageIn(recordIn(event, 'message'), usage)
          break
        case 'content_block_delta': {
          const content = delta.type === 'text_delta' ? textIn(delta, 'text') : ''
          const reasoning = delta.type === 'thinking_delta' ? textIn(delta, 'thinking') : ''
          if (content) yield { type: 'delta', content }
          if (reasoning) yield { type: 'delta', reasoning }
          break
        }
        case 'message_delta':
          stopReason = textIn(delta, 'stop_reason') || stopReason
          usage = usageIn(event, usage)
      }
    }
  } finally {
    if (usage) spent(usage)
  }
  yield { type: 'done', stopReason: mapStopReason(stopReason), usage }
}

function messageRequest({ key, model }: AnthropicTarget, body: object, signal: AbortSignal | undefined) {
  const headers = { 'x-api-key': key, 'anthropic-version': '2023-06-01' }
  return { url: 'https://api.anthropic.com/v1/messages', headers, body: { model, ...body }, signal }
}

/** The counts are sums: each that is told replaces the one before. */
function usageIn({ usage }: JsonRecord, before: AnswerUsage | null): AnswerUsage | null {
  if (!isRecord(usage)) return before
  return {
    inputTokens: numberIn(usage, 'input_tokens') ?? before?.inputTokens ?? 0,
    outputTokens: numberIn(usage, 'output_tokens') ?? before?.outputTokens ?? 0,
    cacheWriteTokens: numberIn(usage, 'cache_creation_input_tokens') ?? before?.cacheWriteTokens ?? 0,
    cacheReadTokens: numberIn(usage, 'cache_read_input_tokens') ?? before?.cacheReadTokens ?? 0,
  }
}

function readCall(block: JsonRecord): ToolCall[] {
  const [id, name] = [textIn(block, 'id'), textIn(block, 'name')]
  if (block.type !== 'tool_use' || id === '' || name === '') return []
  return [{ id, name, args: recordIn(block, 'input') }]
}
