import { getSystemErrorMessage } from 'node:util'
import { isRecord, messageOf } from '@velmora/ground'

/** Why a call didn't work, in whole sentences. */
export interface Problem {
  readonly error: string
  /** The end of the error, where it only says what the agent can do about it. The user doesn't read that. */
  readonly advice?: string | undefined
}

/** A problem for the user and the agent, and more for the agent alone. */
export function advised(fact: string, advice: string): Problem {
  return { error: fact ? `${fact} ${advice}` : advice, advice }
}

/** Where a problem is thrown. */
export class AdvisedError extends Error {
  readonly advice: string

  constructor(fact: string, advice: string) {
    super(advised(fact, advice).error)
    this.advice = advice
  }
}

/** What was thrown, told after `begin`. */
export function problemIn(thrown: unknown, begin = ''): Problem {
  const error = begin + reasonIn(thrown)
  return thrown instanceof AdvisedError ? { error, advice: thrown.advice } : { error }
}

/** Of a failure of the system only the reason: its code and the call that failed tell the reader nothing. */
function reasonIn(thrown: unknown): string {
  return isRecord(thrown) && 'syscall' in thrown && typeof thrown.errno === 'number'
    ? `${getSystemErrorMessage(thrown.errno)}.`
    : messageOf(thrown)
}

export function asProblem(problem: string | Problem): Problem {
  if (typeof problem === 'string') return { error: problem }
  // It may be more than a problem, such as a guard's answer.
  const { error, advice } = problem
  return advice ? { error, advice } : { error }
}
