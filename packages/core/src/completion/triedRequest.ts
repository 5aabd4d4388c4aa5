import { textIn } from '@velmora/ground'
import { isRecord, type JsonRecord } from '@velmora/ground/json'

/** A change that an agent asks an outside service for by a method, a path and a body. */
export interface TriedRequest {
  /** What it changes: the path names it, unless it makes something new. */
  readonly place: string
  /** The words that it sends, which tell one new message from another. */
  readonly sent: ReadonlySet<string>
}

export function triedRequest(input: JsonRecord): TriedRequest | undefined {
  const [method, path] = [textIn(input, 'method').toUpperCase(), textIn(input, 'path')]
  if (!CHANGES.includes(method) || !path) return undefined
  const [place = '', query = ''] = path.split('?')
  const steps = place.split('/').filter(Boolean)
  const isNew = method === 'POST'
  const asked = [...new URLSearchParams(query).values(), input.query]
  return {
    place: isNew ? steps.filter(step => NUMBERED.test(step)).join('/') : (steps.at(-1) ?? ''),
    sent: new Set(wordsOf(isNew ? [...asked, input.body] : asked)),
  }
}

/**
 * Whether two requests for the same place are tries of one: the second may have a mended text, or name the same receiver
 * in another way. One that names another receiver in the same way goes to somebody else.
 */
export function sendsTheSame(one: ReadonlySet<string>, other: ReadonlySet<string>): boolean {
  const own = [...one].filter(word => !other.has(word)).map(receiverKind)
  const others = [...other].filter(word => !one.has(word)).map(receiverKind)
  if (own.some(kind => kind && others.includes(kind))) return false
  const said = [...one].filter(word => !receiverKind(word))
  const otherSaid = [...other].filter(word => !receiverKind(word))
  const shorter = Math.min(said.length, otherSaid.length)
  return shorter === 0 || said.filter(word => other.has(word)).length > shorter / 2
}

/** Whoever is named among all that a call says. */
export function receiversIn(input: JsonRecord): ReadonlySet<string> {
  return new Set(wordsOf(input).filter(receiverKind))
}

/** How a word names somebody, if it does. */
function receiverKind(word: string): string | undefined {
  return TIME.test(word) ? undefined : Object.entries(RECEIVERS).find(([, form]) => form.test(word))?.[0]
}

const RECEIVERS = {
  mail: /^[^@]+@[^@]+$/,
  name: /^[@#]/,
  /** Also a phone number. */
  id: /^(?=\D*\d\D*\d)[+a-z\d]{7,}(?:-|$)/,
}

/** Such as 20260512T120000Z, or the seconds or milliseconds since 1970. */
const TIME = /^(?:20\d{6}(?:t\d{4,6}z?)?|1[6-9]\d{8}(?:\d{3})?)$/

const CHANGES = ['POST', 'PUT', 'PATCH', 'DELETE']

/** A part of a path that names one thing among others, and no version. */
const NUMBERED = /^(?!v[\d.]+$).*\d/i

function wordsOf(value: unknown): readonly string[] {
  if (typeof value === 'string') return value.toLowerCase().match(WORD) ?? []
  if (typeof value === 'number') return [String(value)]
  return isRecord(value) || Array.isArray(value) ? Object.values(value).flatMap(wordsOf) : []
}

/** Also in a body that was written as JSON in a text. */
const WORD = /[^\s"\\{}[\],]*[\p{L}\p{N}][^\s"\\{}[\],]*/gu
