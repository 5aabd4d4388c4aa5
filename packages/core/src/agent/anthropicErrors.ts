import { messageOf } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'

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
