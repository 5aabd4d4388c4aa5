import { abridge } from '../tools/resultText.ts'
import { EARLIER_TOOL } from './tellConversation.ts'

/** So much of a request is always told whole, and so much of what the user adds to it. */
const LEAST_CHARS = { request: 8_000, later: 1_000 }

/** So much of an answer to the agent's question always stays. */
export const ANSWER_CHARS = 4_000

/**
 * How many characters of each text that the user wrote for a task are told at once, of the request first. Each gets a
 * quarter of what those before it have left, so that there is always room for another one.
 */
export function sharesOf(texts: readonly string[], room: number): readonly number[] {
  let left = room
  return texts.map(({ length }, index) => {
    const share = Math.max(index === 0 ? LEAST_CHARS.request : LEAST_CHARS.later, 2 * Math.floor(left / 8))
    left -= Math.min(length, share)
    return share
  })
}

/**
 * What the user wrote, or its two ends where the model could do no more with all of it: what is wanted stands at either.
 * The rest is read under the number, where the text begins at `offset`.
 */
export function tellWords(
  text: string,
  share: number,
  { number, offset = 0 }: { readonly number: string | number; readonly offset?: number },
): string {
  if (text.length <= share) return text
  const told = abridge(
    text.length,
    share,
    { head: length => text.slice(0, length), tail: length => text.slice(-length) },
    50,
  )
  return `${told}\n\n(This is too long for you to take in at once. Read what is left out with ${EARLIER_TOOL}, under the number ${number}, from offset ${offset + share / 2}.)`.toWellFormed()
}
