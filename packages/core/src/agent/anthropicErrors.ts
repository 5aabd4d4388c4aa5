import { messageOf } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import type { ErrorExplanation } from './contract.ts'

/** An account without credit is refused like a bad request, but the task can go on once that is settled. */
export function explainBilling(error: unknown): ErrorExplanation | undefined {
  const isBilling =
    (isRecord(error) && error.type === 'billing_error') || /credit balance/i.test(messageOf(error))
  if (!isBilling) return undefined
  const message =
    'Your Anthropic account has no credit left or could not be charged. Settle that, then resume.'
  return { pause: true, message }
}

/** Users read the message: what the service said, without the codes and paths that the client library adds. */
export function plainly(error: unknown): unknown {
  if (error instanceof Error && 'apiMessage' in error && typeof error.apiMessage === 'string')
    error.message = error.apiMessage
  return error
}

/** The place, among the tools that were sent, of the one whose schema the service refused. */
export function refusedTool(error: unknown): number | undefined {
  if (!isRecord(error) || error.status !== 400) return undefined
  const [, place] = /\btools\.(\d+)\..*schema/i.exec(messageOf(error)) ?? []
  return place === undefined ? undefined : Number(place)
}
