import { REDACTED } from '@velmora/ground'
import { AdvisedError } from '../../problem.ts'
import { type AlikeLine, inOrder, pair } from './alikeLines.ts'
import { type SeenText, withoutReturn } from './seenText.ts'

/** How many entries are compared in all: nobody waits until each of thousands is compared with each. */
const MAX_COMPARED = 1_000_000

/** In place of a mark it tells whether a secret would have been hidden there. */
const SAMPLE_SECRET = 'a1b2c3d4e5f6a7b8c9'

/** Where the secrets may come from that a written text has marks for. */
export interface Known {
  /** What it takes the place of. */
  readonly own: SeenText
  /** That is a part of a file: what stands around it tells nothing. */
  readonly isPart?: boolean
  readonly others: readonly ReadText[]
  /** Whether something was hidden in a line that was read elsewhere, as in the output of a program. */
  readonly isHiddenIn: (line: string) => boolean
  readonly redact: (text: string) => string
}

/** A text in which something was hidden, as it stands on the disk now. */
export interface ReadText extends SeenText {
  readonly path: string
  /** What stood there when it was read. */
  readonly earlier: readonly SeenText[]
}

export interface PutBack {
  readonly text: string
  /** The other files whose secrets it holds. */
  readonly from: ReadonlySet<string>
}

/**
 * The model reads a mark where a file holds a secret, and writes it back, there or into another file. This gives the text
 * with each such line as it was read. Throws when the line stands nowhere, or can't be told from others that read the
 * same. Where nothing was hidden, the mark is a word like any other, as in a letter without its names.
 */
export function putSecretsBack(written: string, known: Known): PutBack {
  const from = new Set<string>()
  if (!written.includes(REDACTED)) return { text: written, from }
  const lines = written.split('\n').map(withoutReturn)
  const linesLike = linesLikeIn(known)
  const originals = new Map<number, string>()
  let left = MAX_COMPARED
  for (const [line, twins] of placesOf(lines)) {
    const alike = linesLike(line, twins.length)
    const [first] = alike
    if (!first && !isOwnWord(line, written, known)) throw lostSecret(line, twins[0], GONE)
    if (!first) continue
    const isOne = alike.every(({ original }) => original === first.original)
    const comparisons = isOne ? 0 : twins.length * alike.length
    const isTooMuch = comparisons > left
    if (!isTooMuch) left -= comparisons
    const found = isTooMuch ? inOrder(twins, alike) : isOne ? undefined : pair(lines, twins, alike)
    for (const [index, at] of twins.entries()) {
      const source = isOne ? first : found?.[index]
      if (!source) throw lostSecret(line, at, AMBIGUOUS)
      originals.set(at, source.original)
      const isHere = source.isOwn || (isOne && alike.some(({ isOwn }) => isOwn))
      if (source.path && !isHere && lookOf(source.original) !== line) from.add(source.path)
    }
  }
  const text = written
    .split('\n')
    .map((line, at) => {
      const original = originals.get(at)
      return original === undefined ? line : original + line.slice(withoutReturn(line).length)
    })
    .join('\n')
  return { text, from }
}

/** Finds the lines that read like a written one, which stands there so many times. */
function linesLikeIn({ own, isPart, others }: Known): (line: string, count: number) => readonly AlikeLine[] {
  const find = (text: SeenText, more: Pick<AlikeLine, 'isOwn' | 'path'>) => {
    const places = placesOf(text.seen)
    return (line: string) =>
      (places.get(line) ?? []).map(at => ({
        ...more,
        text,
        at,
        original: withoutReturn(text.kept[at] ?? ''),
      }))
  }
  const inOwn = find(own, { isOwn: true })
  const inOthers = others.map(text => {
    const { path } = text
    const [inPresent, ...inEarlier] = [text, ...text.earlier].map(each => find(each, { isOwn: false, path }))
    return (line: string) => {
      const present = inPresent?.(line) ?? []
      // Only what is gone: the others may have a new password by now.
      return [
        present,
        ...inEarlier.map(each => each(line)).filter(each => each.length > present.length),
      ].flat()
    }
  })
  return (line, count) => {
    const found = inOwn(line)
    return isPart && found.length >= count ? found : [...found, ...inOthers.flatMap(each => each(line))]
  }
}

/** By line, as it looks. */
function placesOf(lines: readonly string[]): ReadonlyMap<string, readonly number[]> {
  const places = new Map<string, number[]>()
  lines.forEach((line, at) => {
    if (!line.includes(REDACTED)) return
    const look = lookOf(line)
    const known = places.get(look)
    if (known) known.push(at)
    else places.set(look, [at])
  })
  return places
}

/** Models write plain blanks and quotes for all others, and none at a line's end. */
function lookOf(line: string): string {
  return line.normalize().replace(/\s/g, ' ').replace(/[‘’]/g, "'").replace(/[“”„]/g, '"').trimEnd()
}

/** Whether nothing can have been hidden in a line that stands in no text. */
function isOwnWord(line: string, written: string, { own, others, isHiddenIn, redact }: Known): boolean {
  const hidesAny = ({ kept, seen }: SeenText) => kept.some((each, at) => withoutReturn(each) !== seen[at])
  // Nothing but a mark is the copy of a key.
  if (written.trim() === REDACTED || isHiddenIn(line)) return false
  if (hidesAny(own) || others.some(text => [text, ...text.earlier].some(hidesAny))) return false
  return !redact(line.replaceAll(REDACTED, SAMPLE_SECRET)).includes(REDACTED)
}

interface Lost {
  readonly why: string
  readonly advice: string
}

const GONE: Lost = {
  why: 'no file that was read has such a line now',
  advice:
    'Read its file with files_read and write the whole line exactly so, or leave it out. To change what stands beside the secret, give only that passage, as "replace". If nothing was hidden there, write another word, such as [removed].',
}

const AMBIGUOUS: Lost = {
  why: 'such lines hide different ones',
  advice:
    'Write it among the lines that you read around it. To change one place of a file, give only that passage, as "replace".',
}

function lostSecret(line: string, at = 0, { why, advice }: Lost): AdvisedError {
  const shown = line.trim().slice(0, 100)
  return new AdvisedError(
    `line ${at + 1} (${shown}) has ${REDACTED} where Velmora hid a secret, and ${why}. Nothing was changed.`,
    advice,
  )
}
