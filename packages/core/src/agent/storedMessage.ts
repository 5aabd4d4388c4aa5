import { textIn, textsIn } from '@velmora/ground'
import { isRecord, type Json } from '@velmora/ground/json'
import type { TranscriptMessage } from './contract.ts'
import { holdsPictures, withPictures } from './latestPictures.ts'
import { stripThinking } from './stripThinking.ts'
import { blocksText } from './transcript.ts'

/** What is said in a stored message of either shape, without thoughts and the results of tools. */
export function wordsIn({ role, content }: TranscriptMessage): string {
  if (typeof content === 'string') return content
  if (!isRecord(content)) return blocksText(content)
  if (role !== 'assistant') return textsIn(content, 'notes').join('\n\n')
  return stripThinking(stripThinking(textIn(content, 'content'), 'begun'), 'unfinished')
}

type Edit = (text: string, modelCallId: string) => string

/** The message with the texts of its results edited. */
export function withResults({ role, content }: TranscriptMessage, edit: Edit): TranscriptMessage {
  if (Array.isArray(content)) {
    const blocks = content.map((block: Json) => {
      if (!isRecord(block) || !Array.isArray(block.content)) return block
      const id = textIn(block, 'tool_use_id')
      return { ...block, content: block.content.map((part: Json) => withText(part, text => edit(text, id))) }
    })
    return { role, content: blocks }
  }
  if (!isRecord(content) || !Array.isArray(content.results)) return { role, content }
  const results = content.results.map((result: Json) =>
    withText(result, text => edit(text, isRecord(result) ? textIn(result, 'id') : '')),
  )
  return { role, content: { ...content, results } }
}

export function withoutPictures({ role, content }: TranscriptMessage): TranscriptMessage {
  return { role, content: holdsPictures(content) ? withPictures(content, false) : content }
}

/** A picture takes about as much room as a text of so many characters. */
const PICTURE_CHARS = 5_000

/** How much room a message takes, in characters of prose. */
export function sizeOfMessage(message: TranscriptMessage, isLocal: boolean): number {
  const pictures = holdsPictures(message.content) ? PICTURE_CHARS : 0
  return sizeOfText(JSON.stringify(withoutPictures(message).content), isLocal) + pictures
}

/**
 * Models on this computer mostly read each digit by itself, like a word, and of Greek, Hindi or Chinese hardly more than a
 * letter at once.
 */
export function sizeOfText(text: string, isLocal: boolean): number {
  const count = (signs: RegExp) => text.match(signs)?.length ?? 0
  return isLocal
    ? text.length + 2.5 * count(/\d/g) + 1.5 * count(/[\u0370-\u03ff\u0800-\uffff]/g)
    : text.length
}

function withText(part: Json, edit: (text: string) => string): Json {
  return isRecord(part) && typeof part.text === 'string' ? { ...part, text: edit(part.text) } : part
}
