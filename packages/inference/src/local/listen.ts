import type { Answer, AnswerEnd, AnswerListener, AnswerPiece } from '../Answer.ts'
import { gotNowhere } from '../gotNowhere.ts'

/** Tells each piece of a streamed answer as it comes, and gives the answer once it is whole. */
export async function listen(
  pieces: AsyncIterable<AnswerPiece>,
  { onText, onReasoning }: AnswerListener,
): Promise<Answer> {
  let text = ''
  let reasoning = ''
  let end: AnswerEnd = { stopReason: 'other', usage: null }
  for await (const piece of pieces) {
    if (piece.type === 'done') {
      end = { stopReason: piece.stopReason, usage: piece.usage }
      continue
    }
    if (piece.reasoning) {
      reasoning += piece.reasoning
      onReasoning?.(piece.reasoning)
    }
    if (piece.content) {
      text += piece.content
      onText(piece.content)
    }
  }
  const answer = { text, reasoning, calls: [], ...end }
  return { ...answer, gotNowhere: gotNowhere(answer) }
}
