import { asSentence, type ErrorExplanation } from '@velmora/core'
import { ModelFailure } from '../ModelFailure.ts'

const TOO_LONG =
  'This task has become too long for the model. Cancel it, and start a new one for what is left to do.'

/** Refusals that look like those of a wrong request, but which the user can mend. */
export function explainAnthropicError(error: unknown): ErrorExplanation | undefined {
  if (!(error instanceof ModelFailure) || !error.refusal) return undefined
  const { status } = error.refusal
  const words = asSentence(error.reason)
  if (isTooLong(error)) return { pause: true, message: TOO_LONG }
  // A used-up balance or a reached limit is told with the status of a wrong request.
  if (status === 402 || (status === 400 && /credit balance|usage limit/i.test(words)))
    return { pause: true, message: `${words} Then resume.`, plain: words }
  if (status === 404) {
    const [, model] = /^model: (\S+)\.$/.exec(words) ?? []
    const what = model ? `Anthropic offers no model "${model}".` : `The model provider refused: ${words}`
    const choose = `${what} Choose another one for the agent`
    return { pause: true, message: `${choose}, then resume.`, plain: `${choose}.` }
  }
  return undefined
}

/** Whether Claude refused a request because it can't take in so much at once. */
export function isTooLong(error: unknown): boolean {
  return refusedWith(error, /prompt is too long|context limit/i)
}

/** Whether the service can't read a picture. It doesn't always say which. */
export function isPictureRefusal(error: unknown): boolean {
  return refusedWith(error, /\bimages?\b/i)
}

/** The place, among the tools that were sent, of the one whose schema the service refused. */
export function refusedTool(error: unknown): number | undefined {
  const [, place] = (refusedWith(error, REFUSED_TOOL) && REFUSED_TOOL.exec(error.reason)) || []
  return place === undefined ? undefined : Number(place)
}

const REFUSED_TOOL = /\btools\.(\d+)\..*schema/i

function refusedWith(error: unknown, words: RegExp): error is ModelFailure {
  return error instanceof ModelFailure && error.status === 400 && words.test(error.reason)
}
