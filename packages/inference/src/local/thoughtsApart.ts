import { withoutBlankLines } from '@velmora/core/types'
import type { AnswerPiece } from '../Answer.ts'

const START = '<think>'
const END = '</think>'

/**
 * An answer whose model thinks aloud between tags in its text, with these thoughts told as its reasoning. What
 * `withoutThoughts` does to a whole text, this does while it comes.
 */
export async function* thoughtsApart(pieces: AsyncIterable<AnswerPiece>): AsyncGenerator<AnswerPiece> {
  let inside = false
  /** What may be the beginning of a tag. */
  let held = ''
  /** Blank lines behind a thought belong to it. */
  let isBehindThought = false
  const tell = (text: string): AnswerPiece[] =>
    text === '' ? [] : [{ type: 'delta', [inside ? 'reasoning' : 'content']: text }]
  for await (const piece of pieces) {
    if (piece.type === 'done') {
      yield* tell(held)
      yield piece
      return
    }
    const { content = '', reasoning } = piece
    if (reasoning) yield { type: 'delta', reasoning }
    let text = held + content
    for (;;) {
      if (isBehindThought) text = withoutBlankLines(text)
      isBehindThought &&= text.trim() === ''
      if (isBehindThought) {
        held = text
        break
      }
      const tag = inside ? END : START
      const at = text.indexOf(tag)
      if (at < 0) {
        held = beginningOf(tag, text)
        yield* tell(text.slice(0, text.length - held.length))
        break
      }
      yield* tell(text.slice(0, at))
      isBehindThought = inside
      inside = !inside
      text = text.slice(at + tag.length)
    }
  }
}

/** The longest beginning of the tag that the text ends in. */
function beginningOf(tag: string, text: string): string {
  for (let length = tag.length - 1; length > 0; length--) {
    const beginning = tag.slice(0, length)
    if (text.endsWith(beginning)) return beginning
  }
  return ''
}
