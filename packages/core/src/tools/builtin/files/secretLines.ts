import { REDACTED } from '@velmora/ground'
import { AdvisedError } from '../../problem.ts'

/** How many lines above and below a line may belong to the same entry. */
const MAX_AROUND = 20

/** How far above it the titles of what an entry stands in are looked for. */
const MAX_ABOVE = 200

/** How many entries are compared in all: nobody waits until each of thousands is compared with each. */
const MAX_COMPARED = 1_000_000

/** In place of a mark it tells whether a secret would have been hidden there. */
const SAMPLE_SECRET = 'a1b2c3d4e5f6a7b8c9'

/**
 * The model reads a mark where a file holds a secret, and writes it back. This gives the text with each such line as
 * the `present` file has it. Throws when that line isn't there, or can't be told from others that read the same. Where
 * nothing was hidden, the mark is a word like any other, as in a letter without its names.
 */
export function putSecretsBack(written: string, present: SeenText, redact: (text: string) => string): string {
  if (!written.includes(REDACTED)) return written
  const { kept, seen } = present
  const lines = written.split('\n').map(withoutReturn)
  // Nothing but a mark is the copy of a key.
  const isHiding = kept.some((line, at) => withoutReturn(line) !== seen[at]) || written.trim() === REDACTED
  const places = placesOf(seen)
  const twins = placesOf(lines)
  const ofOneSecret = new Set(
    [...places]
      .filter(([, [first = 0, ...others]]) => others.every(place => kept[place] === kept[first]))
      .map(([line]) => line),
  )

  const known = new Map<string, ReadonlyMap<number, number | undefined>>()
  let left = MAX_COMPARED
  const placeOf = (line: string, at: number): number | undefined => {
    const candidates = places.get(line) ?? []
    if (ofOneSecret.has(line)) return candidates[0]
    let found = known.get(line)
    if (!found) {
      const alike = twins.get(line) ?? []
      const comparisons = alike.length * candidates.length
      const isTooMuch = comparisons > left
      if (!isTooMuch) left -= comparisons
      const places = isTooMuch ? inOrder(alike, candidates) : pair(lines, alike, seen, candidates)
      found = new Map(alike.map((at, i) => [at, places[i]]))
      known.set(line, found)
    }
    return found.get(at)
  }
  return written
    .split('\n')
    .map((line, at) => {
      const plain = withoutReturn(line)
      if (!plain.includes(REDACTED)) return line
      const original = kept[placeOf(plain, at) ?? -1]
      if (original !== undefined) return withoutReturn(original) + line.slice(plain.length)
      if (isHiding || redact(plain.replaceAll(REDACTED, SAMPLE_SECRET)).includes(REDACTED))
        throw lostSecret(plain, at + 1)
      return line
    })
    .join('\n')
}

function lostSecret(line: string, number: number): AdvisedError {
  const shown = line.trim().slice(0, 100)
  return new AdvisedError(
    `line ${number} (${shown}) has ${REDACTED} where Velmora hid a secret, and the present file has no such line to take it from. Nothing was changed.`,
    'Write that line exactly as you read it, or leave it out.',
  )
}

/** The lines of a text, and the same lines as the model reads them. */
export interface SeenText {
  readonly kept: readonly string[]
  readonly seen: readonly string[]
}

/** Takes the text as the model reads it: one by one, its lines would take ten times as long. */
export function seenLines(text: string, redacted: string, redact: (text: string) => string): SeenText {
  const kept = wholeLines(text)
  const together = redacted.split('\n')
  return { kept, seen: (together.length === kept.length ? together : kept.map(redact)).map(withoutReturn) }
}

/** The lines of a text, but a private key in one piece: it is hidden behind one mark. */
function wholeLines(text: string): string[] {
  const whole: string[] = []
  let key: string[] | undefined
  for (const line of text.split('\n')) {
    if (key) key.push(line)
    else if (KEY_BEGIN.test(line) && !KEY_END.test(line)) key = [line]
    else whole.push(line)
    if (key && KEY_END.test(line)) {
      whole.push(key.join('\n'))
      key = undefined
    }
  }
  return key ? [...whole, ...key] : whole
}

const KEY_BEGIN = /-----BEGIN [A-Z0-9 ]*PRIVATE KEY-----/
const KEY_END = /-----END [A-Z0-9 ]*PRIVATE KEY-----/

function placesOf(lines: readonly string[]): ReadonlyMap<string, readonly number[]> {
  const places = new Map<string, number[]>()
  lines.forEach((line, at) => {
    if (!line.includes(REDACTED)) return
    const known = places.get(line)
    if (known) known.push(at)
    else places.set(line, [at])
  })
  return places
}

/**
 * For each of the written lines that read the same, the place that it comes from. The entry that it stands in tells,
 * since others may have been removed or sorted; else the order does, when none is missing.
 */
function pair(
  lines: readonly string[],
  alike: readonly number[],
  seen: readonly string[],
  places: readonly number[],
): readonly (number | undefined)[] {
  const entries = places.map(place => entryAround(seen, place))
  const written = alike.map(at => entryAround(lines, at))
  const found = written.map(entry => {
    const shared = entries.map(known => likeness(entry, known))
    const most = Math.max(...shared)
    return shared.indexOf(most) === shared.lastIndexOf(most) ? places[shared.indexOf(most)] : undefined
  })
  const isClear = !found.includes(undefined) && new Set(found).size === found.length
  return isClear || alike.length !== places.length ? found : places
}

function inOrder(alike: readonly number[], places: readonly number[]): readonly number[] {
  return alike.length === places.length ? places : []
}

/** How many lines two entries share. The first one is often the title and counts twice. */
function likeness(entry: ReadonlySet<string>, known: ReadonlySet<string>): number {
  const [[title], [knownTitle]] = [entry, known]
  let shared = title === knownTitle ? 1 : 0
  for (const line of entry) if (known.has(line)) shared++
  return shared
}

/** The lines of the list item, section, record or paragraph that a line stands in, and the titles above it. */
function entryAround(lines: readonly string[], at: number): ReadonlySet<string> {
  const depth = indentOf(lines[at])
  let first = at
  while (at - first < MAX_AROUND && !isTitle(lines[first], depth) && lines[first - 1]?.trim()) first--
  let end = at + 1
  while (end - at < MAX_AROUND && lines[end]?.trim() && !isTitle(lines[end], depth)) end++
  const entry = new Set(lines.slice(first, end))
  let level = indentOf(lines[first])
  for (let above = first - 1; level > 0 && above >= 0 && first - above < MAX_ABOVE; above--) {
    const line = lines[above] ?? ''
    if (line.trim() === '' || indentOf(line) >= level) continue
    entry.add(line)
    level = indentOf(line)
  }
  return entry
}

function isTitle(line = '', depth: number): boolean {
  return indentOf(line) < depth || /^\s*(?:- |\[)/.test(line)
}

function indentOf(line = ''): number {
  return line.search(/\S|$/)
}

function withoutReturn(line: string): string {
  return line.endsWith('\r') ? line.slice(0, -1) : line
}
