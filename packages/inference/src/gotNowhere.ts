import type { Answer } from './Answer.ts'

const PIECE = 24
/** A shorter text may well say something twice. */
const SHORTEST = 1_000
const MOSTLY = 0.8

/** Whether an answer reached its longest length while it only thought or repeated itself: going on would help nobody. */
export function gotNowhere({ stopReason, text, reasoning, calls }: Omit<Answer, 'gotNowhere'>): boolean {
  if (stopReason !== 'max_tokens') return false
  const written = text + calls.map(({ args }) => JSON.stringify(args)).join('\n')
  return written === '' || repeatsItself(written) || (calls.length === 0 && repeatsItself(reasoning))
}

/** Whether hardly anything in the latter half of a text is new. */
function repeatsItself(text: string): boolean {
  if (text.length < SHORTEST) return false
  const known = new Set<string>()
  const half = Math.floor(text.length / 2)
  const end = text.length - PIECE
  let repeated = 0
  for (let at = 0; at < end; at++) {
    const piece = text.slice(at, at + PIECE)
    if (at >= half && known.has(piece)) repeated++
    known.add(piece)
  }
  return repeated > MOSTLY * (end - half)
}
