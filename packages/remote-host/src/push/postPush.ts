import { limitTime, messageOf } from '@velmora/ground'
import type { PushRequest, PushResult } from './PushSender.ts'

export type Fetch = (url: string, init: RequestInit) => Promise<Response>

const TIMEOUT_MS = 15_000
const MAX_REASON = 200
const DEAD_STATUSES = [404, 410]

export function pushHeaders(request: PushRequest, authorization: string): Readonly<Record<string, string>> {
  const { ttlSeconds, urgency, topic } = request
  return {
    'Content-Type': 'application/octet-stream',
    'Content-Encoding': 'aes128gcm',
    TTL: String(Math.max(0, Math.floor(ttlSeconds))),
    Urgency: urgency,
    Authorization: authorization,
    ...(topic && { Topic: topic }),
  }
}

/** Never fails: what went wrong is part of the result. */
export async function postPush(
  fetch: Fetch,
  request: PushRequest,
  authorization: string,
  timeoutMs = TIMEOUT_MS,
): Promise<PushResult> {
  const late = new Error('the push service did not answer in time')
  const { signal, release } = limitTime(undefined, timeoutMs, late)
  try {
    const headers = pushHeaders(request, authorization)
    // A push service that sends elsewhere is none: the message was sealed for this one.
    const init = { method: 'POST', headers, body: request.body, signal, redirect: 'manual' } as const
    const answer = await fetch(request.endpoint, init)
    const { status } = answer
    if (answer.ok) return { ok: true, status, gone: false }
    const gone = DEAD_STATUSES.includes(status)
    return { ok: false, status, gone, error: gone ? 'the subscription has expired' : await refusal(answer) }
  } catch (error) {
    const reason = signal.aborted ? late : error
    return { ok: false, status: null, gone: false, error: messageOf(reason) }
  } finally {
    release()
  }
}

async function refusal(answer: Response): Promise<string> {
  const reason = await answer.text().catch(() => '')
  return `push service answered ${answer.status}${reason && `: ${reason.slice(0, MAX_REASON)}`}`
}
