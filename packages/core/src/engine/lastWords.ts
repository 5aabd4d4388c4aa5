import { textIn } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import type { TranscriptMessage } from '../agent/contract.ts'
import { wordsIn } from '../agent/storedMessage.ts'
import { joinedWords } from '../conversation/joinedWords.ts'
import type { ToolCall } from '../types/toolCall.ts'
import type { EngineContext } from './EngineContext.ts'
import { completeTask } from './lifecycle.ts'
import { CUT_OFF, GOT_NOWHERE, NUDGE } from './taskTexts.ts'

const MAX_SUMMARY_CHARS = 4_000

/**
 * Takes the last words of a model that stopped without saying how it went as its task's result. Gives whether there were
 * any.
 */
export function finishWithoutCompletion(engine: EngineContext, taskId: string): boolean {
  const summary = closingWords(engine.store.listMessages(taskId).map(({ message }) => message))
  if (summary) completeTask(engine, taskId, { summary, verification: 'unverified', evidence: [] })
  return summary !== ''
}

/** All that a model said since anybody but Velmora's reminders spoke to it: the latest turn may only be polite. */
export function closingWords(messages: readonly TranscriptMessage[]): string {
  const spokenTo = messages.findLastIndex(
    message => message.role !== 'assistant' && !REMINDERS.includes(summaryIn(message)),
  )
  const said = messages.slice(spokenTo + 1).filter(({ role }) => role === 'assistant')
  return joinedWords(said.map(summaryIn)).slice(0, MAX_SUMMARY_CHARS)
}

const REMINDERS = [NUDGE, CUT_OFF, GOT_NOWHERE]

/** What the model of a task said last, however long ago; empty if it never said anything. */
export function latestWords({ store, redactor }: EngineContext, taskId: string): string {
  const messages = store.listMessages(taskId).map(({ message }) => message)
  const last = messages.findLast(message => message.role === 'assistant' && summaryIn(message))
  return last ? redactor.redact(summaryIn(last), 'model') : ''
}

/** Who is asked about a step has little room for words beside it. */
const MAX_SAID_CHARS = 600

/** The end of what the model said in the turn that proposed the call, be it as text or as a note to the user. */
export function wordsWith(
  { store, redactor }: EngineContext,
  { taskId, messageSeq, seq }: Pick<ToolCall, 'taskId' | 'messageSeq' | 'seq'>,
): string {
  const turn = store.listMessages(taskId).find(message => message.seq === messageSeq)
  const notes = store
    .listTurnCalls(taskId, messageSeq)
    .filter(call => call.tool === 'task_note' && call.seq < seq)
    .map(({ input }) => (isRecord(input) ? textIn(input, 'message') : ''))
  const said = [turn ? summaryIn(turn.message) : '', ...notes].filter(Boolean).at(-1) ?? ''
  const [last = ''] = said.split(/\n\s*\n/).slice(-1)
  const words = redactor.redact(last.trim(), 'model')
  return words.length > MAX_SAID_CHARS ? `…${words.slice(-MAX_SAID_CHARS)}` : words
}

function summaryIn(message: TranscriptMessage): string {
  return wordsIn(message).trim().slice(0, MAX_SUMMARY_CHARS)
}
