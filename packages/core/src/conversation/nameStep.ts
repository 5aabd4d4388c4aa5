import { type Redactor, textIn } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import type { TranscriptMessage } from '../agent/contract.ts'
import { wordsIn } from '../agent/storedMessage.ts'
import { newsIn, thoughtIn } from '../agent/thoughts.ts'
import { writtenMeanwhile } from '../engine/userMessages.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import { answerIn, type ToolCall } from '../types/toolCall.ts'
import { ANSWER_CHARS, tellWords } from './longWords.ts'
import { STEERING } from './readConversation.ts'
import type { Said } from './records.ts'
import { EARLIER_TOOL } from './tellConversation.ts'

/** A step of a task without what it gave. */
export interface NamedStep {
  readonly said: readonly Said[]
  readonly steps: readonly {
    readonly number: string
    readonly summary: string
    readonly state: string
    /** Where the model has to cite it. */
    readonly callId?: string
    /** What the model thought before it, where it said nothing: mostly what it had found by then. */
    readonly thought?: string
  }[]
  /** The number of the step, where what the model thought before it had to make room. */
  readonly leftOut?: string
  /** Of what the model said there, only the two ends are left. */
  readonly isShortened?: true
}

interface NamingSources {
  readonly store: Pick<SqliteStore, 'getApproval'>
  readonly redactor: Redactor
}

/** Names a step of the model by the messages and calls that it consists of, with all that was said in it. */
export function nameStep(
  { store, redactor }: NamingSources,
  messages: readonly TranscriptMessage[],
  calls: readonly { readonly number: string; readonly call: ToolCall; readonly callId?: string }[],
  /** Those of the step before: what the model said or thought there already isn't told twice. */
  before: readonly TranscriptMessage[] = [],
): NamedStep {
  const saidBefore = before.filter(({ role }) => role === 'assistant').map(wordsIn)
  const said = messages.flatMap((message): readonly Said[] => {
    if (message.role === 'assistant') {
      const text = wordsIn(message)
      return saidBefore.includes(text) ? [] : [{ who: 'agent', text }]
    }
    return writtenMeanwhile(wordsIn(message)).map(text => ({ who: 'user', text }))
  })
  // Who reads on again and again thinks each time, and all of it would soon take up the room.
  const named = calls.filter(({ call: { tool } }) => tool === EARLIER_TOOL || !STEERING.test(tool))
  const thought = newsIn(messages.map(thoughtIn).join(''), before.map(thoughtIn).join(''))
  if (named.length === 0) said.push({ who: 'agent', text: thought })
  return {
    said: [...said, ...calls.flatMap(({ call, number }) => saidIn(store, call, number))].filter(({ text }) =>
      text.trim(),
    ),
    steps: named.map(({ call: { action, tool, state }, ...step }, index) => ({
      ...step,
      summary: redactor.redact(action?.summary ?? tool, 'model'),
      state,
      ...(thought && index === 0 && { thought }),
    })),
  }
}

function saidIn(store: NamingSources['store'], call: ToolCall, number: string): readonly Said[] {
  const { tool, input, resultText, approvalId, action, state } = call
  const given = isRecord(input) ? input : {}
  const answer = answerIn(resultText) ?? ''
  const note = (state === 'rejected' && approvalId !== null && store.getApproval(approvalId)?.note) || ''
  return [
    { who: 'agent', text: tool === 'task_ask_user' ? textIn(given, 'question') : '' },
    { who: 'user', text: tellWords(answer, ANSWER_CHARS, { number }) },
    { who: 'user', text: note, refused: action?.summary ?? tool },
  ]
}
