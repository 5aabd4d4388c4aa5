/**
 * One place where a text shall read otherwise. Blanks don't count, since pages part their lines by other means; every
 * other sign has two edges, so that the first lies between the edges 0 and 1, and the second between 2 and 3.
 */
export interface TextChange {
  readonly start: number
  readonly end: number
  /** What belongs between the edges. */
  readonly entry: string
}

interface Line {
  readonly text: string
  /** An empty line stands before it. */
  readonly isParted: boolean
  readonly signs: readonly Sign[]
  readonly key: string
}

interface Sign {
  readonly sign: string
  readonly at: number
}

/** What has to be done to a text, line by line, so that all that stays keeps its links and letters. */
export function textChanges(old: string, wanted: string): readonly TextChange[] {
  const before = linesIn(old)
  let count = 0
  const starts = [0, ...before.map(({ signs }) => (count += signs.length))]
  if (count === 0) return wanted.trim() ? [{ start: 0, end: 0, entry: wanted }] : []
  // Where each line is a paragraph of its own, empty lines would be paragraphs, too.
  const breakFor = (isParted: boolean) => (isParted && /\n\s*\n/.test(old) ? '\n\n' : '\n')
  return runsOfChanges(before, linesIn(wanted)).flatMap(({ from, to, lines }) => {
    const [start = 0, end = 0] = [starts[from], starts[to]]
    const gone = before.slice(from, to)
    if (gone.length === lines.length) {
      return lines.flatMap((line, index) => changesInLine(gone[index], line, starts[from + index] ?? 0))
    }
    const added = lines.map(({ text, isParted }) => breakFor(isParted) + text).join('')
    const entry = added.trimStart()
    if (gone.length > 0 && entry) return { start: 2 * start, end: 2 * end - 1, entry }
    // Whole lines come or go with the break before them, or behind them where they are the first.
    return from > 0
      ? { start: 2 * start - 1, end: 2 * end - 1, entry: added }
      : { start: 2 * start, end: Math.min(2 * end, 2 * count - 1), entry: entry && entry + breakFor(true) }
  })
}

/** The lines that a text no longer has, and those that it has instead. */
export function changedLines(old: string, wanted: string) {
  const before = linesIn(old)
  const changes = runsOfChanges(before, linesIn(wanted))
  return {
    gone: changes.flatMap(({ from, to }) => before.slice(from, to)).map(({ text }) => text),
    added: changes.flatMap(({ lines }) => lines).map(({ text }) => text),
  }
}

function linesIn(text: string): readonly Line[] {
  const all = text.split('\n').map(line => line.trim())
  const lines = all.map((line, index) => {
    const signs = signsIn(line)
    const key = signs.map(({ sign }) => sign).join('')
    return { text: line, isParted: all[index - 1] === '', signs, key }
  })
  return lines.filter(({ key }) => key)
}

export function signsIn(text: string): readonly Sign[] {
  return [...text.matchAll(/[^\s\u200b\ufeff]/gu)].map(({ 0: sign, index }) => ({ sign, at: index }))
}

interface Run {
  readonly from: number
  to: number
  readonly lines: Line[]
}

/** Longer texts are compared only from both ends. */
const MAX_COMPARISONS = 1_000_000

/** The runs of lines that differ, with what stands in their place. As few lines as possible change. */
function runsOfChanges(old: readonly Line[], wanted: readonly Line[]): readonly Run[] {
  const most = Math.min(old.length, wanted.length)
  let before = 0
  while (before < most && old[before]?.key === wanted[before]?.key) before++
  let behind = 0
  while (behind < most - before && old.at(-1 - behind)?.key === wanted.at(-1 - behind)?.key) behind++
  const gone = old.slice(before, old.length - behind)
  const lines = wanted.slice(before, wanted.length - behind)
  if (gone.length + lines.length === 0) return []
  return gone.length * lines.length > MAX_COMPARISONS
    ? [{ from: before, to: before + gone.length, lines }]
    : runsBetween(gone, lines).map(run => ({ ...run, from: run.from + before, to: run.to + before }))
}

function runsBetween(old: readonly Line[], wanted: readonly Line[]): readonly Run[] {
  const shared = old.map(() => new Uint32Array(wanted.length + 1))
  const sharedFrom = (i: number, j: number) => shared[i]?.[j] ?? 0
  const isSame = (i: number, j: number) => old[i]?.key === wanted[j]?.key
  for (const [i, row] of [...shared.entries()].reverse()) {
    for (let j = wanted.length - 1; j >= 0; j--) {
      row[j] = isSame(i, j)
        ? sharedFrom(i + 1, j + 1) + 1
        : Math.max(sharedFrom(i + 1, j), sharedFrom(i, j + 1))
    }
  }
  const changes: Run[] = []
  let isOpen = false
  for (let i = 0, j = 0; i < old.length || j < wanted.length; ) {
    const line = wanted[j]
    if (line && isSame(i, j)) {
      isOpen = false
      i++
      j++
      continue
    }
    const change = (isOpen && changes.at(-1)) || { from: i, to: i, lines: [] }
    if (!isOpen) changes.push(change)
    isOpen = true
    if (!line || (i < old.length && sharedFrom(i + 1, j) >= sharedFrom(i, j + 1))) change.to = ++i
    else {
      change.lines.push(line)
      j++
    }
  }
  return changes
}

function changesInLine(old: Line | undefined, { text, signs }: Line, start: number): readonly TextChange[] {
  const gone = old?.signs ?? []
  const most = Math.min(gone.length, signs.length)
  let before = 0
  while (before < most && gone[before]?.sign === signs[before]?.sign) before++
  let behind = 0
  while (behind < most - before && gone.at(-1 - behind)?.sign === signs.at(-1 - behind)?.sign) behind++
  const last = signs[before - 1]
  const next = behind > 0 ? signs.at(-behind) : undefined
  return [
    {
      start: 2 * (start + before) - (last ? 1 : 0),
      end: 2 * (start + gone.length - behind) - (next ? 0 : 1),
      entry: text.slice(last ? last.at + last.sign.length : 0, next?.at),
    },
  ]
}
