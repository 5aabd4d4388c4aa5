import type { KnownEntry } from '../session/Entries.ts'
import type { SentRequest } from './SentRequest.ts'

/** As many letters in a row don't stand anywhere by chance. */
const RUN = 8

/** What of these entries stands in something that is sent, however its page writes it down. */
export function carriedBy(request: SentRequest, entries: readonly KnownEntry[]): readonly KnownEntry[] {
  if (entries.length === 0) return []
  const pieces = piecesOf(entries)
  // A picture takes long to look through, and several ask about each request.
  const carried = pieces.carriedBy.get(request) ?? carriedIn(request, pieces)
  pieces.carriedBy.set(request, carried)
  return carried
}

function carriedIn({ url, body, rest = '' }: SentRequest, { all, byRun, short }: Pieces) {
  const sent = decoded(`${url}\n${body}${rest}`)
  const words = short.length > 0 ? wordsSent(sent) : ''
  const found = new Set(short.filter(({ value }) => hasWords(words, value)))
  if (byRun.size > 0) {
    for (const run of runsSent(sent)) {
      const holding = byRun.get(run) ?? []
      // What the user refused, they may since have agreed to in part.
      for (const entry of holding) if (entry.answer !== 'no' || entry === holding.at(-1)) found.add(entry)
    }
  }
  return all.filter(entry => found.has(entry))
}

/** Whether a request holds a text as such, however its page writes it down. */
export function standsIn({ url, body }: SentRequest, text: string): boolean {
  return hasWords(wordsSent(decoded(`${url}\n${body}`)), text)
}

/** Whether a request holds each word of a text, whatever its page put between them. */
export function holdsWords({ url, body, rest = '' }: SentRequest, text: string): boolean {
  const words = wordsSent(decoded(`${url}\n${body}${rest}`))
  return asWords(text)
    .trim()
    .split(' ')
    .every(word => words.includes(` ${word} `))
}

/** Whether a request gives a text as a whole for something, as "level=35" and { "level": 35 } do. */
export function givesValue({ url, body }: SentRequest, text: string): boolean {
  const given = decoded(`${url}\n${body}`).split(/[,{}[\]?&\n]+/)
  return given.some(part => part.replace(/^[^:=]*[:=]/, '').replace(/^[\s"\\]+|[\s"\\]+$/g, '') === text)
}

/** Whether a request tells what was entered under the name of its field: { "quantity": 21 }. */
export function namesEntry({ url, body }: SentRequest, { label, value }: KnownEntry): boolean {
  const wanted = asWords(`${label} ${value}`)
  return (
    label !== '' &&
    asWords(decoded(`${url}\n${body}`))
      .toLowerCase()
      .includes(wanted.toLowerCase())
  )
}

/** Whether somebody who reads these texts reads what was entered, of which a long text is shown in part. */
export function isReadIn(texts: readonly string[], entry: KnownEntry): boolean {
  const { byRun } = piecesOf([entry])
  const read = texts.join('\n')
  if (byRun.size === 0) return hasWords(asWords(read), entry.value)
  const found = new Set([...runsIn(lettersOf(read))].filter(run => byRun.has(run)))
  return found.size >= Math.min(byRun.size / 2, ENOUGH_READ)
}

const ENOUGH_READ = 100

/** It may stand anywhere by chance. */
export function isShort({ value }: KnownEntry): boolean {
  return lettersOf(value).length < RUN
}

interface Pieces {
  readonly all: readonly KnownEntry[]
  readonly byRun: ReadonlyMap<string, readonly KnownEntry[]>
  readonly short: readonly KnownEntry[]
  /** What was found out already. */
  readonly carriedBy: WeakMap<SentRequest, readonly KnownEntry[]>
}

const known = new WeakMap<readonly KnownEntry[], Pieces>()

/** What tells entries from anything else that is sent. Pages may ask every second, so this is found out once. */
function piecesOf(entries: readonly KnownEntry[]): Pieces {
  const there = known.get(entries)
  if (there) return there
  const byRun = new Map<string, KnownEntry[]>()
  const short: KnownEntry[] = []
  for (const entry of entries) {
    // Whatever else is sent about "orchestra_test" doesn't carry its new name, "orchestra_2027".
    const stood = [entry.before ?? '', decoded(entry.address ?? '')]
    const before = new Set(stood.flatMap(text => [...runsIn(lettersOf(text))]))
    const added = [...runsIn(lettersOf(entry.value))].filter(run => !before.has(run))
    if (added.length === 0) short.push(entry)
    for (const run of new Set(added)) byRun.set(run, [...(byRun.get(run) ?? []), entry])
  }
  const pieces: Pieces = { all: entries, byRun, short, carriedBy: new WeakMap() }
  known.set(entries, pieces)
  return pieces
}

function* runsSent(sent: string): Generator<string> {
  for (const part of sent.split(NEXT_FIELD)) yield* runsIn(lettersOf(part))
}

/** Its name doesn't go on with the text before: "label=Tax+2023&final=1" holds no "Tax 2023 (final)". */
const NEXT_FIELD = /[{,]\s*\\*"[^"\n]{1,60}"\s*:|[&?][\w.[\]-]{1,60}=/

function* runsIn(letters: string): Generator<string> {
  for (let at = 0; at + RUN <= letters.length; at++) yield letters.slice(at, at + RUN)
}

/** A short text says something only where it stands by itself. */
function hasWords(words: string, value: string): boolean {
  const wanted = asWords(value)
  return wanted.trim() !== '' && words.includes(wanted)
}

/** Who enters "1" doesn't mean the one of "http://192.168.1.7:8080/". */
function wordsSent(sent: string): string {
  return asWords(sent.replace(/(:\/\/)(?:[\d.]+(?![\w.-])|([\w.-]+))(?::\d+)?/g, '$1$2'))
}

function asWords(text: string): string {
  return ` ${text.replace(/[^\p{L}\p{N}]+/gu, ' ').trim()} `
}

function lettersOf(text: string): string {
  return text.replace(/[^\p{L}\p{N}]+/gu, '')
}

/** With what it holds in code. */
function decoded(text: string): string {
  const plain = text
    .replace(/(?:%[\da-f]{2})+/gi, code => {
      try {
        return decodeURIComponent(code)
      } catch {
        return code
      }
    })
    .replace(/\\u([\da-f]{4})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
    .replace(/\\[nrt]/g, ' ')
  const codes = plain.match(/[\w+/-]{12,}/g) ?? []
  return [plain, ...codes.map(code => Buffer.from(code, 'base64').toString())].join('\n')
}
