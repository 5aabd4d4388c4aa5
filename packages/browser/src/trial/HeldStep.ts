import type { Question } from '../foresight/Foreseer.ts'
import type { JudgedRequest, SentRequest } from './SentRequest.ts'

/** What a step did, and what the page now wants to send for it. */
export interface HeldStep {
  readonly toolCallId: string
  /** As it would have been asked before the step. */
  readonly question: Question
  readonly wanted: readonly JudgedRequest[]
  /** Something else went out for it, which the user had agreed to. */
  readonly hasSent?: boolean
}

/** The user didn't agree to it, or agreed to what went out before but not to the rest. */
export type KeptBack = 'refused' | 'refusedRest'

/** What the user agreed to, but for messages: where their connection has closed, nothing brings them back. */
export function requestsOf(held: HeldStep | undefined): readonly SentRequest[] {
  const requests = held?.wanted.map(({ request }) => request) ?? []
  return requests.filter(({ kind }) => kind !== 'message')
}
