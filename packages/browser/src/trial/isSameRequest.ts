import { digestOf, isRecord, parseJson } from '@velmora/ground'
import type { SentRequest } from './SentRequest.ts'

/** What a page makes anew for each request, by the name that stands before it. */
const MADE_ANEW =
  /^(?:_|t|ts|cb|rnd|rand|seq|nonce|.*(?:csrf|xsrf|token|time|stamp|cachebust|signature|requestid|request_id|traceid))$/i
const DAY_MS = 86_400_000
const MAX_STEP = 1_000

/**
 * Whether a page sends the same once more, but for times and tokens. What it does again and again by itself may also count
 * on; for anything else, another number means another thing.
 */
export function isSameRequest(before: SentRequest, now: SentRequest, mayCount = false): boolean {
  if (before.method !== now.method || before.kind !== now.kind || outlineOf(before) !== outlineOf(now))
    return false
  return isSameText(before.url, now.url, mayCount) && isSameText(ownBody(before), ownBody(now), mayCount)
}

const outlines = new WeakMap<SentRequest, string>()

/** Tells most requests apart. Each is compared with hundreds of others, which may be long. */
function outlineOf(request: SentRequest): string {
  const known = outlines.get(request) ?? digestOf([request.url, ownBody(request)].map(withoutValues))
  outlines.set(request, known)
  return known
}

/** Without numbers, and what is made anew. */
function withoutValues(text: string): string {
  const parts = partsOf(text)
  const mayDiffer = (part: string, index: number) =>
    index % 2 === 0 && (!Number.isNaN(Number(part)) || MADE_ANEW.test(parts[index - 2] ?? ''))
  return parts.map((part, index) => (mayDiffer(part, index) ? '' : part)).join('')
}

/** Calls of a server's functions are numbered, beside what they say. */
function ownBody({ body }: SentRequest): string {
  const call = parseJson(body)
  if (!isRecord(call) || !('method' in call) || !('id' in call)) return body
  return JSON.stringify({ ...call, id: 0 })
}

function isSameText(before: string, now: string, mayCount: boolean): boolean {
  if (before === now) return true
  const [old, parts] = [partsOf(before), partsOf(now)]
  return (
    old.length === parts.length &&
    parts.every((part, index) => {
      const known = old[index] ?? ''
      if (part === known || MADE_ANEW.test(parts[index - 2] ?? '')) return true
      const step = Number(part) - Number(known)
      return (mayCount && step > 0 && step <= MAX_STEP) || (isNow(known) && isNow(part))
    })
  )
}

/** Words and numbers, each with what stands before the next. */
function partsOf(text: string): readonly string[] {
  return text.split(/([^\p{L}\p{N}_]+)/u)
}

/** Whether a number is a time of these days, in seconds, milliseconds or microseconds. */
function isNow(text: string): boolean {
  if (!/^\d{10,16}$/.test(text)) return false
  return [1_000, 1, 0.001].some(unit => Math.abs(Number(text) * unit - Date.now()) < 2 * DAY_MS)
}
