import { systemPath } from '@velmora/ground'
import type { SeenText } from './seenText.ts'

/** How many lines above and below a line may belong to the same entry. */
const MAX_AROUND = 20

/** How far above it the titles of what an entry stands in are looked for. */
const MAX_ABOVE = 200

/** How far on either side of it entries are compared that are alike in themselves. */
const MAX_ALIKE = 50

/** A line of a text that reads like a written one, and may hide something else than others that do. */
export interface AlikeLine {
  readonly original: string
  readonly text: SeenText
  readonly at: number
  /** The written text takes the place of this one. */
  readonly isOwn: boolean
  readonly path?: string
}

/**
 * For each of the written lines that read the same, the one that it comes from. The entry that it stands in tells, since
 * others may have been removed or sorted, or come from another file; else the order does, when none is missing.
 */
export function pair(
  lines: readonly string[],
  twins: readonly number[],
  known: readonly AlikeLine[],
): readonly (AlikeLine | undefined)[] {
  const entries = known.map(({ text, at }) => entryAround(text.seen, at))
  const canBeOwn = known.filter(({ isOwn }) => isOwn).length >= twins.length
  const found = twins.map(at => {
    const entry = entryAround(lines, at)
    const shared = entries.map(other => likeness(entry, other))
    const most = largest(shared)
    const best = longestAlike(
      lines,
      at,
      known.filter((_, index) => shared[index] === most),
    )
    const own = best.filter(({ isOwn }) => isOwn)
    if (canBeOwn && own.length > 0) return onlyOne(own)
    // A changed entry may look like one of another file. Where hardly anything is left of it, it was replaced.
    const isOwnToo = canBeOwn && known.some(({ isOwn }, index) => isOwn && (shared[index] ?? 0) > 1)
    return isOwnToo ? undefined : (onlyOne(best) ?? onlyOne(named(best, titleOf(lines, at, entry))))
  })
  const isClear =
    !found.includes(undefined) && new Set(found.map(each => each?.original)).size === found.length
  return isClear ? found : (inOrder(twins, known) ?? found)
}

/** As they stand in the text that is replaced, or in the only other one that has such lines, if it has as many. */
export function inOrder(
  twins: readonly number[],
  known: readonly AlikeLine[],
): readonly AlikeLine[] | undefined {
  const own = known.filter(({ isOwn }) => isOwn)
  if (own.length > 0) return own.length === twins.length ? own : undefined
  const texts = [...new Set(known.map(({ text }) => text))].map(text =>
    known.filter(line => line.text === text),
  )
  const [first = []] = texts
  const isOneText = new Set(texts.map(lines => lines.map(({ original }) => original).join('\n'))).size === 1
  return isOneText && first.length === twins.length ? first : undefined
}

function onlyOne(lines: readonly AlikeLine[]): AlikeLine | undefined {
  const [first] = lines
  return lines.every(({ original }) => original === first?.original) ? first : undefined
}

/** Those among the most lines, without a gap, that stand around the written one as well. */
function longestAlike(
  lines: readonly string[],
  at: number,
  known: readonly AlikeLine[],
): readonly AlikeLine[] {
  if (onlyOne(known)) return known
  const lengths = known.map(({ text: { seen }, at: place }) => {
    const isSame = (step: number) => lines[at + step] !== undefined && lines[at + step] === seen[place + step]
    let [above, below] = [0, 0]
    while (above < MAX_ALIKE && isSame(-above - 1)) above++
    while (below < MAX_ALIKE && isSame(below + 1)) below++
    return above + below
  })
  const most = largest(lengths)
  return known.filter((_, index) => lengths[index] === most)
}

/** Whoever puts notes together may write the names of their files above them. */
function named(lines: readonly AlikeLine[], title: string): readonly AlikeLine[] {
  const words = lines.map(({ path = '' }) => {
    const { base, ext } = systemPath().parse(path)
    const name = base.slice(0, base.length - ext.length).toLowerCase()
    return (name.match(/[\p{L}\p{N}]{2,}/gu) ?? []).filter(word => title.includes(word)).length
  })
  const most = largest(words)
  return lines.filter((_, index) => words[index] === most)
}

function largest(numbers: readonly number[]): number {
  return numbers.reduce((most, each) => Math.max(most, each), 0)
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

/** All that may name an entry: its own lines, and the next one above them. */
function titleOf(lines: readonly string[], at: number, entry: ReadonlySet<string>): string {
  const above = lines.slice(0, at).findLast(line => line.trim() !== '' && !entry.has(line))
  return [above, ...entry].join('\n').toLowerCase()
}

function isTitle(line = '', depth: number): boolean {
  return indentOf(line) < depth || /^\s*(?:- |#+ |\[(?!REDACTED]))/.test(line)
}

function indentOf(line = ''): number {
  return line.search(/\S|$/)
}
