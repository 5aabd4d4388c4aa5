import { type Task, whyFailed } from '@velmora/core/types'

export interface FailureWords {
  /** What happened, for somebody who knows no more than what they asked for. */
  readonly what: string
  /** What exactly was said about it. */
  readonly detail?: string
  /** The model won't do it, however often it is asked. */
  readonly refused?: boolean
}

/** Why a task failed, told to the user. */
export function failureWords(
  task: Pick<Task, 'cause' | 'stateReason'> & Partial<Pick<Task, 'error'>>,
): FailureWords {
  const { cause } = task
  return {
    what: whyFailed(task),
    ...(cause && 'detail' in cause && { detail: cause.detail }),
    ...(cause?.kind === 'refused' && { refused: true }),
  }
}
