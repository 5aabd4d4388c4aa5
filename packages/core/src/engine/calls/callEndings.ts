import { callHeader, PERHAPS_DONE } from '../../tools/resultText.ts'
import type { ToolCall, ToolCallState } from '../../types/toolCall.ts'

/** How the engine itself ends a call: without running it, or without an answer from its tool. */
export interface CallEnding {
  readonly state: ToolCallState
  /** The status word and the text that the model reads. */
  readonly status: string
  readonly body: string
  readonly error: string
  /** The end of the error that is for the agent alone. */
  readonly advice?: string | undefined
  /** The error only names the ending: the user reads the call's state instead. */
  readonly isCode?: true
}

export function endingText(callId: string, ending: Pick<CallEnding, 'status' | 'body'>): string {
  return `${callHeader(callId, ending.status)}\n${ending.body}`
}

/** What a call's record says once it has ended so. */
export function endedCall(
  callId: string,
  ending: CallEnding,
  endedAt: string,
): Pick<ToolCall, 'state' | 'resultText' | 'error' | 'advice' | 'errorIsCode' | 'endedAt'> {
  return { state: ending.state, resultText: endingText(callId, ending), ...errorOf(ending), endedAt }
}

export function errorOf({
  error,
  advice,
  isCode,
}: CallEnding): Pick<ToolCall, 'error' | 'advice' | 'errorIsCode'> {
  return { error, advice: advice ?? null, ...(isCode && { errorIsCode: true }) }
}

export function failed(reason: string, code?: string): CallEnding {
  const error = code === undefined ? { error: reason } : ({ error: code, isCode: true } as const)
  return { state: 'failed', status: 'error', body: `error: ${reason}`, ...error }
}

export function unavailable(tool: string): CallEnding {
  return failed(`The tool "${tool}" is not available in this task.`, 'unknown tool')
}

/** The reply ended in the middle of the call, or the model declined to go on with it. */
export function truncated(tool: string): CallEnding {
  const how = tool === 'files_write' ? ': write the first part, then add the others with mode "append"' : ''
  return failed(
    `Not run — your reply hit the output limit while writing this call, so its input may be incomplete. Do it in smaller steps${how}.`,
    'Input possibly truncated (max_tokens).',
  )
}

export function invalidInput(errors: string): CallEnding {
  return failed(`Invalid input — ${errors}. Fix the input and try again.`, 'invalid input')
}

export function unclassified(message: string): CallEnding {
  return failed(`This call could not be classified (${message}), so it was not run.`, 'classification failed')
}

export function denied(reason: string): CallEnding {
  return {
    state: 'denied',
    status: 'denied',
    body: `Denied by Velmora: ${reason} Do not try to achieve the same effect another way; continue with what is allowed or ask the user.`,
    error: reason,
  }
}

/** Stands before what the user wrote when they turned a step down. */
const USER_SAID = 'The user said: '

/** Whether the user turned a step down with words, which say what they want instead. */
export function isCorrected({ state, resultText }: Pick<ToolCall, 'state' | 'resultText'>): boolean {
  return state === 'rejected' && resultText?.includes(USER_SAID) === true
}

export function rejected(note: string | null): CallEnding {
  const said = note ? ` ${USER_SAID}"${note}"` : ''
  return {
    state: 'rejected',
    status: 'rejected',
    body: `The user rejected this action.${said} Do not retry it unless the user asks; adjust the plan or finish.`,
    error: 'rejected by user',
    isCode: true,
  }
}

/** The user wrote to the task while the model proposed the call. */
export const READ_FIRST: CallEnding = {
  state: 'cancelled',
  status: 'cancelled',
  body: 'Not done, and not shown to the user: they wrote to you meanwhile, see below. Go on with that in mind, and call this again if it is still right.',
  error: 'read first',
  isCode: true,
}

/** The model proposed the call together with what it rests on. */
export const SEE_FIRST: CallEnding = {
  state: 'cancelled',
  status: 'cancelled',
  body: 'Not done: you called this together with other steps, before you knew what became of them. See their results, and call this again if it is still right.',
  error: 'see first',
  isCode: true,
}

/** An earlier run left the call executing. */
export function leftExecuting(readOnly: boolean): CallEnding {
  return readOnly
    ? failed('Interrupted before it finished. It changes nothing, so it is safe to repeat.', 'interrupted')
    : uncertain(`Interrupted while running. ${PERHAPS_DONE}`, 'interrupted')
}

/** The last process ended while the call was executing. */
export function cutByRestart(readOnly: boolean): CallEnding {
  return readOnly
    ? failed(
        'Interrupted by an app restart before it finished. It changes nothing, so it is safe to repeat.',
        'Interrupted by an app restart.',
      )
    : uncertain(
        'This call was interrupted while it was running (Velmora stopped). It may or may not have taken effect. Observe the current state before deciding whether to repeat it.',
        'Interrupted while running; outcome unknown.',
      )
}

/** Velmora ended before its tool had let anything out for the call. */
export const CUT_WHILE_TRIED: CallEnding = failed(
  'Velmora was restarted during this step. Nothing of it had been sent, so nothing has changed, but its page has closed. Open that page again, take a new snapshot, enter what is missing there, and repeat the step.',
  'Interrupted by an app restart.',
)

/** Why what the user was asked about can't happen any more, though they hadn't decided: for them, and for the agent. */
export interface Lapse {
  readonly error: string
  readonly told: string
}

/** Gives what the user and the agent are to hear, by the summary of the step, and whether a part of it was done already. */
export type WhyLapsed = (summary: string, isRest: boolean) => Lapse

export const closedByRestart: WhyLapsed = (summary, isRest) => {
  if (isRest)
    return lostRest(
      'Velmora was restarted before you had decided about the rest, which closed the page.',
      `Velmora was restarted before the user had decided about the rest of "${summary}", and its page has closed.`,
    )
  return {
    error: 'Velmora was restarted before you had decided, which closed the page. Nothing was done.',
    told: `Velmora was restarted before the user had decided about "${summary}". It never happened, and the page it was on has closed. Open that page again, enter what is missing there, and take the step once more: the user is then asked anew.`,
  }
}

export const givenUpByPage: WhyLapsed = (summary, isRest) => {
  if (isRest)
    return lostRest(
      'The page gave up the rest before you had decided about it.',
      `Before the user had decided about the rest of "${summary}", the page gave that up, though it may show it as done.`,
    )
  return {
    error: 'The page gave this up before you had decided. Nothing was done.',
    told: `Before the user had decided about "${summary}", the page gave it up, so it never happened, though it may show that as done, and this step was not run either. Open the page anew, and take the step once more if it is still needed: the user is then asked anew.`,
  }
}

function lostRest(error: string, told: string): Lapse {
  return {
    error: `${error} Only what you had agreed to before was done.`,
    told: `${told} What they had agreed to before was done, and the rest never happened. Do not repeat the step: open the page anew to see how things are, and do only what is missing.`,
  }
}

/** The run was paused or cancelled while the call was executing. */
export function stopped(readOnly: boolean): CallEnding {
  return readOnly
    ? {
        state: 'cancelled',
        status: 'cancelled',
        body: 'Stopped before it finished. It changes nothing, so it is safe to repeat.',
        error: 'interrupted',
        isCode: true,
      }
    : uncertain(`Stopped while it was running. ${PERHAPS_DONE}`, 'interrupted')
}

function uncertain(body: string, error: string): CallEnding {
  return { state: 'uncertain', status: 'unknown', body, error, isCode: true }
}
