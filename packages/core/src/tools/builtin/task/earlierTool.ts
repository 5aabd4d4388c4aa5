import { numberIn, textIn } from '@velmora/ground'
import type { ConversationSources } from '../../../conversation/readConversation.ts'
import { findEarlier } from '../../../conversation/readEarlier.ts'
import { EARLIER_TOOL } from '../../../conversation/tellConversation.ts'
import type { ToolContext, ToolDescriptor, ToolInput, ToolResult } from '../../contract.ts'
import { found } from '../../found.ts'
import { pieceEnd } from '../../pieceEnd.ts'
import { longestPiece } from '../../pieces.ts'
import { refusal } from '../../refusal.ts'
import { recordSchema } from '../../schema.ts'

/**
 * Lets an agent read on in earlier messages and steps of its conversation. What a step touched is judged again: the
 * agent may not be allowed to see it any more.
 */
export function earlierTool(sources: ConversationSources): ToolDescriptor {
  return {
    name: EARLIER_TOOL,
    title: 'Read earlier messages and steps',
    description:
      'Read on in the earlier messages of this conversation, under the numbers that stand there: a message whole ("3"), or a step with all that it was given and gave ("3.2"). So you also read a step of this task again whose result was shortened. So you find a text as it was then, or the old names of files, to put them back. It shows how things were then, not how they are now.',
    inputSchema: recordSchema(['number'], {
      number: { type: 'string', pattern: '^\\d{1,5}(\\.\\d{1,5})?$' },
      offset: { type: 'integer', minimum: 0, description: 'The character to begin at.' },
    }),
    provider: 'task',
    category: 'task',
    background: true,
    readOnly: true,
    idempotent: true,
    timeoutMs: 10_000,
    classify(input, { task }) {
      const entry = findEarlier(sources, task, textIn(input, 'number'))
      return {
        class: 'observe',
        summary: entry ? `Read again: ${entry.summary}` : 'Read an earlier message',
        targets: entry?.targets ?? [],
        consequential: false,
        reversible: true,
        needsForeground: false,
      }
    },
  }
}

export function readEarlier(
  sources: ConversationSources,
  input: ToolInput,
  { task, ...ctx }: ToolContext,
): ToolResult {
  const number = textIn(input, 'number')
  const text = findEarlier(sources, task, number)?.text()
  if (text === undefined) return refusal(`This conversation has no earlier message or step ${number}.`)
  const offset = numberIn(input, 'offset') ?? 0
  const end = pieceEnd(text, offset, longestPiece(ctx, text.length - offset))
  const more =
    end < text.length
      ? `\n\n…[truncated: showed characters ${offset} to ${end} of ${text.length}. Call ${EARLIER_TOOL} with offset ${end} to go on.]`
      : ''
  return found(text.slice(offset, end) + more)
}
