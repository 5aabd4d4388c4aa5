import { blocksText, type ContentPart, noteText, sentBlocks, type TranscriptMessage } from '@velmora/core'
import { recordsIn, textIn, textsIn } from '@velmora/ground'
import { isRecord, type Json, type JsonRecord, parseRecord } from '@velmora/ground/json'
import { wholeCharacters, wholeJsonText } from '../wholeCharacters.ts'

/** A message of the chat completions protocol. */
export type ChatMessage =
  | { readonly role: 'system' | 'user'; readonly content: string }
  | AssistantMessage
  | { readonly role: 'tool'; readonly tool_call_id: string; readonly content: string }

export type AssistantMessage = {
  readonly role: 'assistant'
  readonly content: string | null
  readonly tool_calls?: readonly ChatToolCall[]
}

/** An answer as it is stored: with what the model thought where it called a tool without a word. */
export type StoredAnswer = AssistantMessage & { readonly thought?: string }

export type ChatToolCall = {
  readonly id: string
  readonly type: 'function'
  readonly function: { readonly name: string; readonly arguments: string }
}

type Block = Readonly<Record<string, unknown>>

export const IMAGE_OMITTED =
  "[Image omitted: this model cannot see images. Use a text tool such as reading the window's text instead.]"

/** Begins the text of a result that is an error. */
export const ERROR_MARK = 'Error: '

/** Every request carries the whole conversation, but each message is converted once. */
const converted = new WeakMap<TranscriptMessage, readonly ChatMessage[]>()

/** A whole conversation as the local server takes it. */
export function toChat(system: string, messages: readonly TranscriptMessage[]): readonly ChatMessage[] {
  return [{ role: 'system', content: system }, ...messages.flatMap(toWire)]
}

/** One stored message, of either shape, as the local server takes it. */
export function toWire(message: TranscriptMessage): readonly ChatMessage[] {
  const done = converted.get(message) ?? convert(message)
  converted.set(message, done)
  return done
}

function convert({ role, content }: TranscriptMessage): readonly ChatMessage[] {
  if (role === 'system') return [user(noteText(typeof content === 'string' ? content : blocksText(content)))]
  if (role === 'assistant') return [fromAssistant(wholeCharacters(content))]
  if (Array.isArray(content)) return fromAnthropicUser(content.filter(isRecord))
  if (isRecord(content) && content.kind === 'tool_results') return fromToolResults(content)
  return [user(typeof content === 'string' ? content : '')]
}

/** What the model is shown of one tool result. */
export function toolText(content: readonly ContentPart[], isError: boolean): string {
  return marked(isError, content.map(part => (part.type === 'text' ? part.text : IMAGE_OMITTED)).join('\n'))
}

/** A call's input. Arguments that are no JSON record stay visible, so that the tool's input check names them. */
export function parseArguments(text: string): JsonRecord {
  if (text.trim() === '') return {}
  return parseRecord(text) ?? { _unparsed_arguments: text }
}

function fromAssistant(content: Json): ChatMessage {
  if (Array.isArray(content)) return fromAnthropicAssistant(content.filter(isRecord))
  if (!isRecord(content) || content.role !== 'assistant') {
    return assistant(typeof content === 'string' ? content : '', [])
  }
  const calls = recordsIn(content, 'tool_calls').map((call): ChatToolCall => {
    const called = isRecord(call.function) ? call.function : {}
    const args = sendableArguments(textIn(called, 'arguments'))
    return {
      id: textIn(call, 'id'),
      type: 'function',
      function: { name: textIn(called, 'name'), arguments: args },
    }
  })
  // As thoughts it would be dropped again: by many chat templates, as soon as the user says something.
  return assistant(textIn(content, 'thought') || textOrNull(content.content), calls)
}

function textOrNull(content: unknown): string | null {
  return typeof content === 'string' ? content : null
}

function fromAnthropicAssistant(blocks: readonly Block[]): ChatMessage {
  const sent = sentBlocks(blocks)
  const calls = sent
    .filter(block => block.type === 'tool_use')
    .map((block): ChatToolCall => {
      const args = JSON.stringify(block.input ?? {})
      return {
        id: textIn(block, 'id'),
        type: 'function',
        function: { name: textIn(block, 'name'), arguments: args },
      }
    })
  return assistant(blocksText(sent) || null, calls)
}

/** The protocol wants every tool's answer directly after the call, so the remarks of the message follow them. */
function fromAnthropicUser(blocks: readonly Block[]): ChatMessage[] {
  const results = blocks
    .filter(block => block.type === 'tool_result')
    .map((block): ChatMessage => {
      const text = Array.isArray(block.content)
        ? visibleText(recordsIn(block, 'content'))
        : textIn(block, 'content')
      return {
        role: 'tool',
        tool_call_id: textIn(block, 'tool_use_id'),
        content: marked(block.is_error === true, text),
      }
    })
  const remarks = blocks.filter(block => block.type === 'text' || block.type === 'image')
  return remarks.length > 0 ? [...results, user(visibleText(remarks))] : results
}

function fromToolResults(content: JsonRecord): ChatMessage[] {
  const results = recordsIn(content, 'results').map((result): ChatMessage => {
    return { role: 'tool', tool_call_id: textIn(result, 'id'), content: textIn(result, 'text') }
  })
  const notes = textsIn(content, 'notes').map(noteText)
  return notes.length > 0 ? [...results, user(notes.join('\n'))] : results
}

/**
 * The model may have written broken arguments, or been cut off in the middle of them. Local servers read them
 * again on every later request, member by member, and would refuse the whole conversation.
 */
function sendableArguments(text: string): string {
  const whole = wholeJsonText(text)
  return parseRecord(whole) ? whole : JSON.stringify(parseArguments(whole))
}

function visibleText(blocks: readonly Block[]): string {
  return blocks.map(block => (block.type === 'text' ? textIn(block, 'text') : IMAGE_OMITTED)).join('\n')
}

function user(content: string): ChatMessage {
  return { role: 'user', content }
}

function assistant(content: string | null, calls: readonly ChatToolCall[]): ChatMessage {
  // An answer that holds neither is refused.
  return calls.length > 0
    ? { role: 'assistant', content, tool_calls: calls }
    : { role: 'assistant', content: content ?? '' }
}

function marked(isError: boolean, text: string): string {
  return isError ? ERROR_MARK + text : text
}
