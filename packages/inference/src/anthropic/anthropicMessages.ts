import type { BetaMessageParam } from '@anthropic-ai/sdk/resources/beta/messages/messages'
import {
  blocksText,
  firstWithPictures,
  noteText,
  sentBlocks,
  stripThinking,
  type TranscriptMessage,
  withPictures,
} from '@velmora/core'
import { recordsIn, textIn, textsIn } from '@velmora/ground'
import { isRecord, type Json, type JsonRecord } from '@velmora/ground/json'
import { ERROR_MARK, parseArguments } from '../local/chatMessages.ts'
import { wholeCharacters, wholeJsonText } from '../wholeCharacters.ts'

/**
 * The stored messages, of either shape, as Anthropic's API takes them. It refuses some of what it answered itself, such
 * as blank text and messages that hold nothing, some of what models on this computer and tools answer, and a system
 * message anywhere but between a user's and an answer.
 */
export function toAnthropic(
  messages: readonly TranscriptMessage[],
  refusedPictures: Pick<WeakSet<TranscriptMessage>, 'has'> = new WeakSet(),
): BetaMessageParam[] {
  const first = firstWithPictures(messages)
  const sent = messages
    .map((message, i) => known(message, i >= first && !refusedPictures.has(message)))
    .filter(({ content }) => content.length > 0)
  return sent.map((message, i) => {
    const isInPlace = sent[i - 1]?.role === 'user' && (sent[i + 1]?.role ?? 'assistant') === 'assistant'
    if (message.role !== 'system' || isInPlace) return message
    const { content } = message
    const text = noteText(typeof content === 'string' ? content : blocksText(content))
    return { role: 'user', content: [{ type: 'text', text }] }
  }) as BetaMessageParam[]
}

interface SentMessage {
  readonly role: TranscriptMessage['role']
  readonly content: string | readonly Json[]
}

/**
 * Every request carries the whole conversation, but each message is converted once, and once more when its pictures
 * make room.
 */
const converted = new WeakMap<
  TranscriptMessage,
  { readonly sent: SentMessage; readonly hasPictures: boolean }
>()

function known(message: TranscriptMessage, hasPictures: boolean): SentMessage {
  const done = converted.get(message)
  if (done?.hasPictures === hasPictures) return done.sent
  const sent = convert(message, hasPictures)
  converted.set(message, { sent, hasPictures })
  return sent
}

function convert({ role, content }: TranscriptMessage, hasPictures: boolean): SentMessage {
  const whole = wholeCharacters(Array.isArray(content) ? withPictures(content, hasPictures) : content)
  if (Array.isArray(whole)) return { role, content: sendable(whole) }
  if (!isRecord(whole)) return { role, content: typeof whole === 'string' ? whole : '' }
  return { role, content: sendable(role === 'assistant' ? fromChatAssistant(whole) : fromChatResults(whole)) }
}

/** Without blank text, and without thinking that was cut off before anything followed. */
function sendable(content: readonly Json[]): readonly Json[] {
  const blocks = sentBlocks(content).filter(hasText).map(withSendableCall)
  return blocks.slice(0, blocks.findLastIndex(block => !isThinking(block)) + 1)
}

/** Models on this computer make up names that the service refuses, and a tool may find nothing to say. */
function withSendableCall(block: Json): Json {
  if (!isRecord(block)) return block
  if (block.type === 'tool_use')
    return { ...block, id: plainName(block.id), name: plainName(block.name).slice(0, 128) }
  if (block.type !== 'tool_result') return block
  const content = Array.isArray(block.content) ? block.content.filter(hasText) : []
  return {
    ...block,
    tool_use_id: plainName(block.tool_use_id),
    content: content.length > 0 ? content : [{ type: 'text', text: '(empty)' }],
  }
}

function plainName(name: unknown): string {
  return String(name).replace(/[^\w-]/g, '_') || 'unnamed'
}

function hasText(block: Json): boolean {
  return !isRecord(block) || block.type !== 'text' || textIn(block, 'text').trim() !== ''
}

function isThinking(block: Json): boolean {
  return isRecord(block) && (block.type === 'thinking' || block.type === 'redacted_thinking')
}

function fromChatAssistant(message: JsonRecord): readonly Json[] {
  const text = textIn(message, 'thought') || stripThinking(textIn(message, 'content'))
  const calls = recordsIn(message, 'tool_calls').map((call): Json => {
    const called = isRecord(call.function) ? call.function : {}
    return {
      type: 'tool_use',
      id: textIn(call, 'id'),
      name: textIn(called, 'name'),
      input: parseArguments(wholeJsonText(textIn(called, 'arguments'))),
    }
  })
  return [...(text ? [{ type: 'text', text }] : []), ...calls]
}

function fromChatResults(message: JsonRecord): readonly Json[] {
  const results = recordsIn(message, 'results').map((result): Json => {
    const text = textIn(result, 'text')
    const isError = text.startsWith(ERROR_MARK)
    return {
      type: 'tool_result',
      tool_use_id: textIn(result, 'id'),
      ...(isError && { is_error: true }),
      content: [{ type: 'text', text: isError ? text.slice(ERROR_MARK.length) : text }],
    }
  })
  return [...results, ...textsIn(message, 'notes').map(note => ({ type: 'text', text: noteText(note) }))]
}
