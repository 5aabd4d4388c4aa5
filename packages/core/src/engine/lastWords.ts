import { isRecord } from '@velmora/ground/json'
import { stripThinking } from '../agent/chatAnswer.ts'
import type { TranscriptMessage } from '../agent/contract.ts'
import { blocksText } from '../agent/transcript.ts'
import type { CompletionResult } from '../types/task.ts'

const MAX_SUMMARY_CHARS = 4_000

/** The result of a task whose model stopped without saying how it went. */
export function resultWithoutCompletion({ content }: TranscriptMessage): CompletionResult {
  const said = extractText(content).trim().slice(0, MAX_SUMMARY_CHARS)
  const summary = said || 'The agent stopped without reporting a result.'
  return { summary, verification: 'unverified', evidence: [] }
}

/** What the model said in a stored message of either shape. */
function extractText(content: TranscriptMessage['content']): string {
  if (typeof content === 'string') return content
  if (isRecord(content)) return typeof content.content === 'string' ? stripThinking(content.content) : ''
  return blocksText(content)
}
