import { isRecord } from '@velmora/ground/json'
import type { TranscriptMessage } from '../agent/contract.ts'
import { stripThinking } from '../agent/stripThinking.ts'
import { blocksText } from '../agent/transcript.ts'
import type { EngineContext } from './EngineContext.ts'
import { completeTask } from './lifecycle.ts'

const MAX_SUMMARY_CHARS = 4_000

/** Takes the last words of a model that stopped without saying how it went as its task's result. */
export function finishWithoutCompletion(
  engine: EngineContext,
  taskId: string,
  lastAssistant: TranscriptMessage,
): void {
  completeTask(engine, taskId, {
    summary: lastWords(lastAssistant),
    verification: 'unverified',
    evidence: [],
  })
}

export function lastWords({ content }: TranscriptMessage): string {
  const said = extractText(content).trim().slice(0, MAX_SUMMARY_CHARS)
  return said || 'The agent stopped without reporting a result.'
}

/** What the model said in a stored message of either shape. */
function extractText(content: TranscriptMessage['content']): string {
  if (typeof content === 'string') return content
  if (isRecord(content)) return typeof content.content === 'string' ? stripThinking(content.content) : ''
  return blocksText(content)
}
