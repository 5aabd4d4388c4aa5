import { REDACTED } from '@velmora/ground'

/** How many lines around one that stands several times are compared. */
const MAX_AROUND = 50

/** In place of a mark it tells whether a secret would have been hidden there. */
const SAMPLE_SECRET = 'a1b2c3d4e5f6a7b8c9'

/**
 * The model reads a mark where a file holds a secret, and writes it back. This gives the text with each such line as
 * the `present` file has it. Throws when that line isn't there, or can't be told from others that read the same. Where
 * nothing was hidden, the mark is a word like any other, as in a letter without its names.
 */
export function putSecretsBack(written: string, present: string, redact: (text: string) => string): string {
  if (!written.includes(REDACTED)) return written
  const kept = wholeLines(present)
  const seen = kept.map(line => withoutReturn(redact(line)))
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

  const placeOf = (line: string, at: number): number | undefined => {
    const candidates = places.get(line) ?? []
    if (ofOneSecret.has(line)) return candidates[0]
    const alike = twins.get(line) ?? []
    if (alike.length === candidates.length) return candidates[alike.indexOf(at)]
    return onlyBest(candidates, place => linesAlike(lines, at, seen, place))
  }
  return written
    .split('\n')
    .map((line, at) => {
      const plain = withoutReturn(line)
      if (!plain.includes(REDACTED)) return line
      const original = kept[placeOf(plain, at) ?? -1]
      if (original !== undefined) return withoutReturn(original) + line.slice(plain.length)
      if (isHiding || redact(plain.replaceAll(REDACTED, SAMPLE_SECRET)).includes(REDACTED))
        throw new Error(lostSecret(plain, at + 1))
      return line
    })
    .join('\n')
}

function lostSecret(line: string, number: number): string {
  const shown = line.trim().slice(0, 100)
  return `line ${number} (${shown}) has ${REDACTED} where Velmora hid a secret from you, and the present file has no such line to take it from. Nothing was changed. Write that line exactly as you read it, or leave it out.`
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

function onlyBest(places: readonly number[], score: (place: number) => number): number | undefined {
  const scores = places.map(score)
  const best = Math.max(...scores)
  return scores.filter(each => each === best).length === 1 ? places[scores.indexOf(best)] : undefined
}

/** How many lines directly above and below read the same. */
function linesAlike(a: readonly string[], atA: number, b: readonly string[], atB: number): number {
  const alike = (step: 1 | -1) => {
    let count = 1
    while (
      count < MAX_AROUND &&
      a[atA + count * step] !== undefined &&
      a[atA + count * step] === b[atB + count * step]
    )
      count++
    return count - 1
  }
  return alike(1) + alike(-1)
}

function withoutReturn(line: string): string {
  return line.endsWith('\r') ? line.slice(0, -1) : line
}
