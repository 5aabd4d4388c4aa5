import { messageOf } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import { asSentence } from './asSentence.ts'
import type { ErrorExplanation } from './contract.ts'

const TOO_LONG =
  'This task has become too long for the model. Cancel it, and start a new one for what is left to do.'

/** Refusals that look like those of a wrong request, but which the user can mend. */
export function explainAnthropicError(error: unknown): ErrorExplanation | undefined {
  const { status } = isRecord(error) ? error : {}
  if (typeof status !== 'number') return undefined
  const words = asSentence(messageOf(error))
  if (status === 400 && /prompt is too long|context limit/i.test(words))
    return { pause: true, message: TOO_LONG }
  // A used-up balance or a reached limit is told with the status of a wrong request.
  if (status === 402 || (status === 400 && /credit balance|usage limit/i.test(words)))
    return { pause: true, message: `${words} Then resume.` }
  if (status === 404) {
    const [, model] = /^model: (\S+)\.$/.exec(words) ?? []
    const what = model ? `Anthropic offers no model "${model}".` : `The model provider refused: ${words}`
    return { pause: true, message: `${what} Choose another one for the agent, then resume.` }
  }
  return undefined
}

/** Users read the message: what the service said, without the codes and paths that the client library adds. */
export function plainly(error: unknown): unknown {
  if (error instanceof Error && 'apiMessage' in error && typeof error.apiMessage === 'string')
    error.message = error.apiMessage
  return error
}

/** Whether the service can't read a picture. It doesn't always say which. */
export function isPictureRefusal(error: unknown): boolean {
  return isRecord(error) && error.status === 400 && /\bimages?\b/i.test(messageOf(error))
}

/** The place, among the tools that were sent, of the one whose schema the service refused. */
export function refusedTool(error: unknown): number | undefined {
  if (!isRecord(error) || error.status !== 400) return undefined
  const [, place] = /\btools\.(\d+)\..*schema/i.exec(messageOf(error)) ?? []
  return place === undefined ? undefined : Number(place)
}
