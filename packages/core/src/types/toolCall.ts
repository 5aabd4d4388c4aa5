import type { Json } from '@velmora/ground/json'
import type { PolicyDecision } from '../policy/rules.ts'
import type { Action } from './action.ts'

export type ToolCallState =
  | 'proposed'
  | 'awaiting_approval'
  | 'awaiting_answer'
  | 'awaiting_subtask'
  | 'waiting_for_resource'
  | 'executing'
  | 'approved'
  | 'succeeded'
  | 'failed'
  | 'denied'
  | 'rejected'
  | 'cancelled'
  | 'uncertain'

/** A tool's own check of its effect. */
export type CallVerification = {
  readonly passed: boolean
  readonly method: string
  readonly detail: string
}

/** Stands before the user's words in the result of a call that asked them something. */
export const USER_ANSWERED = 'The user answered: '

/** The user's words in such a result, if they are there. */
export function answerIn(resultText: string | null | undefined): string | undefined {
  const at = resultText?.indexOf(USER_ANSWERED) ?? -1
  return at < 0 ? undefined : resultText?.slice(at + USER_ANSWERED.length)
}

/** Begins what earlier versions put in place of an answer. */
export const ANSWER_HELD_BACK = "The user answered, but the answer wasn't passed on, since "

/** Its "you" is the agent. */
export const CHANGED_SINCE_READ = 'It has changed since you read it.'

/** What went wrong as the user reads it, without the advice to the agent. */
export function factIn({ error, advice }: Pick<ToolCall, 'error' | 'advice'>): string {
  if (!error || !advice || !error.endsWith(advice)) return error ?? ''
  const fact = error.slice(0, -advice.length).trim().replace(/;$/, '.')
  return fact === CHANGED_SINCE_READ ? 'It has changed since the agent read it.' : fact
}

export interface ToolCall {
  readonly id: string
  readonly taskId: string
  readonly seq: number
  /** The model's own id of the call; pairs the result with it. */
  readonly modelCallId: string
  /** Transcript position of the assistant message that proposed the call. */
  readonly messageSeq: number
  readonly tool: string
  readonly input: Json
  readonly action: Action | null
  readonly decision: PolicyDecision | null
  readonly approvalId: string | null
  readonly idempotencyKey: string
  readonly state: ToolCallState
  readonly attempt: number
  /** Exactly what the model is shown for this call. */
  readonly resultText: string | null
  readonly resultData: Json
  readonly error: string | null
  /** The end of the error that is for the agent alone. Absent in records of earlier versions, which don't tell it apart. */
  readonly advice?: string | null
  /** The error only names how the engine ended the call, and is no sentence for the user. */
  readonly errorIsCode?: true
  /** The question looked like one for a secret, but the user passed on what they typed: no site gets it unasked. */
  readonly passedOn?: true
  /** The site that showed the result, if the user was signed in there. */
  readonly signedInOn?: string
  /** While it runs: its tool hasn't let anything out yet that may change something. */
  readonly isOnlyTried?: boolean
  /** What the user agreed to first has happened, and they have yet to decide about the rest. */
  readonly isPartlyDone?: true
  readonly verification: CallVerification | null
  readonly startedAt: string | null
  readonly endedAt: string | null
}
