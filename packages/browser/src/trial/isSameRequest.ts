import { digestOf, isRecord, parseJson } from '@velmora/ground'
import type { SentRequest } from './SentRequest.ts'

/** What a page makes anew for each request, by the name that stands before it. */
const MADE_ANEW =
  /^(?:_|t|ts|cb|rnd|rand|seq|nonce|.*(?:csrf|xsrf|token|time|stamp|nocache|cachebust|signature|requestid|request_id|traceid))$/i
const DAY_MS = 86_400_000
const MAX_STEP = 1_000

/** Whether one value may stand in the place of another in what counts as the same. */
type MayDiffer = (before: string, now: string, place: number) => boolean

/**
 * Whether a page sends the same once more, but for times and tokens. Unless it is said that more may differ, another number
 * means another thing.
 */
export function isSameRequest(
  before: SentRequest,
  now: SentRequest,
  mayDiffer: MayDiffer = () => false,
): boolean {
  if (before.method !== now.method || before.kind !== now.kind || outlineOf(before) !== outlineOf(now))
    return false
  if (before.url === now.url && before.body === now.body) return true
  const [old, parts] = [partsOf(textOf(before)), partsOf(textOf(now))]
  return (
    old.length === parts.length &&
    parts.every((part, place) => {
      const known = old[place] ?? ''
      if (part === known || MADE_ANEW.test(parts[place - 2] ?? '')) return true
      return areStamps(known, part) || mayDiffer(known, part, place)
    })
  )
}

/** As pages number what they send again and again. */
export function isCountedOn(before: string, now: string): boolean {
  const step = Number(now) - Number(before)
  return step > 0 && step <= MAX_STEP
}

/** As pages tell one try from the next: by a number that counts on, or by one that is drawn. */
export function isMadeUp(before: string, now: string): boolean {
  return isCountedOn(before, now) || (DRAWN.test(before) && DRAWN.test(now))
}

const DRAWN = /^(?:[\da-f]{4,}|(?=.*\d)\w{6,})$/i

/** Tells most requests apart. */
export const outlineOf = oncePerRequest(request => digestOf(withoutValues(textOf(request))))

/** Tells apart also those that differ in a number alone, unless that is a time. */
export const exactOutlineOf = oncePerRequest(request =>
  digestOf(`exact ${withoutValues(textOf(request), part => /^\d{10,}$/.test(part))}`),
)

/** Each is compared with hundreds of others, and may be long. */
function oncePerRequest(read: (request: SentRequest) => string): (request: SentRequest) => string {
  const known = new WeakMap<SentRequest, string>()
  return request => {
    const found = known.get(request) ?? read(request)
    known.set(request, found)
    return found
  }
}

/** Without what is made anew, and other values, such as numbers. */
function withoutValues(
  text: string,
  isValue = (part: string) => !Number.isNaN(Number(part)) || DRAWN.test(part) || timeIn(part) !== undefined,
): string {
  const parts = partsOf(text)
  const mayDiffer = (part: string, place: number) =>
    place % 2 === 0 && (isValue(part) || MADE_ANEW.test(parts[place - 2] ?? ''))
  return parts.map((part, place) => (mayDiffer(part, place) ? '' : part)).join('')
}

function textOf({ url, body }: SentRequest): string {
  const call = parseJson(body)
  // Calls of a server's functions are numbered, beside what they say.
  const isCall = isRecord(call) && 'method' in call && 'id' in call
  const text = `${url}\nbody\n${isCall ? JSON.stringify({ ...call, id: 0 }) : body}`
  return text.replace(WRITTEN_TIME, (written, day: string, time: string, more = '') => {
    const at = Date.parse(`${day}T${time.replace(/%3a/gi, ':')}${more}`)
    return Number.isNaN(at) ? written : String(at)
  })
}

/** As most pages write one down, with its seconds. */
const WRITTEN_TIME =
  /(\d{4}-\d\d-\d\d)(?:T|\+|%20| )(\d\d(?::|%3a)\d\d(?::|%3a)\d\d)(\.\d{1,9})?(?:Z|[+-]\d\d:?\d\d)?/gi

/** Words and numbers, each with what stands before the next. */
function partsOf(text: string): readonly string[] {
  return text.split(/([^\p{L}\p{N}_]+)/u)
}

/** Whether a page wrote down twice what time it was. One that somebody chose, such as that of a booking, has no seconds. */
function areStamps(before: string, now: string): boolean {
  const times = [timeIn(before), timeIn(now)]
  return !times.includes(undefined) && times.some(at => at !== undefined && at % 60_000 >= 1)
}

export function isTimeOfNow(text: string): boolean {
  return timeIn(text) !== undefined
}

/**
 * A time of these days, in milliseconds, from a number of seconds, milliseconds or microseconds, or from milliseconds in short,
 * as pages add them to an address to get past what the browser keeps: "myep3f3e".
 */
function timeIn(text: string): number | undefined {
  const isShort = /^[\da-z]{8}$/.test(text)
  if (!isShort && !/^\d{10,16}$/.test(text)) return undefined
  const times = isShort ? [Number.parseInt(text, 36)] : [1_000, 1, 0.001].map(unit => Number(text) * unit)
  return times.find(at => Math.abs(at - Date.now()) < 2 * DAY_MS)
}
