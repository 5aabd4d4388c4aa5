import { brotliCompressSync, constants } from 'node:zlib'
import type { NoProgress } from '@velmora/core/types'
import type { Answer } from './Answer.ts'

/** A shorter text may well say something twice. */
const SHORTEST = 1_000
/** Of each character in the latter half of a loop, so many bytes are new at most. Data and code come close to it. */
const NEWS_IN_LOOPS = 0.0075
/** Who thinks in circles says the same sentences in any order. */
const NEWS_IN_CIRCLES = 0.08

/** How an answer reached its longest length in vain, if it did: going on would help nobody. */
export function gotNowhere(answer: Omit<Answer, 'gotNowhere'>): NoProgress | undefined {
  const { stopReason, text, calls } = answer
  if (stopReason !== 'max_tokens') return undefined
  if (repeatsItself(answer)) return 'repeats'
  return calls.length === 0 && text === '' ? 'thinks' : undefined
}

/** Whether the latter half of an answer says hardly anything that the first didn't. */
function repeatsItself({ text, reasoning, calls }: Pick<Answer, 'text' | 'reasoning' | 'calls'>): boolean {
  // A file may hold the same sentences over and over, as a list of licences does.
  if (calls.length > 0) return newsIn(JSON.stringify(calls.map(({ args }) => args))) < NEWS_IN_LOOPS
  return [text, reasoning].some(said => newsIn(said) < (isProse(said) ? NEWS_IN_CIRCLES : NEWS_IN_LOOPS))
}

/** How many bytes each character in the latter half of a text adds to what the first half said. */
function newsIn(text: string): number {
  if (text.length < SHORTEST) return 1
  const half = Math.floor(text.length / 2)
  return (packedSize(text) - packedSize(text.slice(0, half))) / (text.length - half)
}

/** What is known already takes hardly any room. */
function packedSize(text: string): number {
  return brotliCompressSync(text, { params: { [constants.BROTLI_PARAM_QUALITY]: 5 } }).length
}

/** Whether words follow on words. Some languages write them without blanks. */
function isProse(text: string): boolean {
  const joints = text.match(/(?<=\p{L}[.,;:!?]?) (?=\p{L})|\p{Lo}/gu) ?? []
  return joints.length > text.length / 10
}
