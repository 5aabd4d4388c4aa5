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

export function lastWords(message: TranscriptMessage): string {
  return wordsIn(message) || 'The agent stopped without reporting a result.'
}

/** What the model of a task said last, however long ago; empty if it never said anything. */
export function latestWords({ store, redactor }: EngineContext, taskId: string): string {
  const messages = store.listMessages(taskId).map(({ message }) => message)
  const last = messages.findLast(message => message.role === 'assistant' && wordsIn(message))
  return last ? redactor.redact(wordsIn(last), 'model') : ''
}

function wordsIn({ content }: TranscriptMessage): string {
  return extractText(content).trim().slice(0, MAX_SUMMARY_CHARS)
}

/** What the model said in a stored message of either shape. */
function extractText(content: TranscriptMessage['content']): string {
  if (typeof content === 'string') return content
  if (isRecord(content)) return typeof content.content === 'string' ? stripThinking(content.content) : ''
  return blocksText(content)
}
