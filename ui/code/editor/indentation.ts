import type { Text } from '@codemirror/state'

/** How a file is indented. */
export interface Indentation {
  /** Of one level: a tab, or so many blanks. */
  readonly unit: string
  /** How many columns a tab takes. */
  readonly tabSize: number
  /** Blanks that fill a tab are written as one. */
  readonly isMixed: boolean
}

const TAB = '\t'
/** In files that use nothing but tabs, their width is a matter of taste. */
const USUAL_TAB = 4
/** Where blanks stand beside tabs, both have to meet. */
const MIXED_TAB = 8

/** Fewer lines may only quote a text of somebody else's. */
const LEAST_SHARE = 0.05

/** In characters. More would hold up the opening of a long file. */
const SHOWS_INDENTATION = 64_000

/** As the beginning of the file shows it, if it does. */
export function indentationIn(text: Text, name: string): Indentation | undefined {
  const starts = text
    .sliceString(0, SHOWS_INDENTATION)
    .replace(BLOCK_COMMENT, '')
    .split('\n')
    .flatMap(line => /^([ \t]*)\S/.exec(line)?.[1] ?? [])
  const step = commonestStep(starts.map(start => widthOf(start)))
  if (step === undefined) return undefined
  const deep = starts.filter(start => widthOf(start) >= MIXED_TAB)
  const using = (sign: string) => starts.filter(start => start.includes(sign)).length
  const fillsTabs = 2 * deep.filter(start => start.includes(TAB)).length > deep.length
  const isByTabs = usualUnit(name) === TAB || (fillsTabs && step % MIXED_TAB === 0)
  return {
    unit: isByTabs ? TAB : ' '.repeat(step),
    tabSize: using(TAB) > 0 && using(' ') > LEAST_SHARE * starts.length ? MIXED_TAB : USUAL_TAB,
    isMixed: fillsTabs && !isByTabs,
  }
}

/** As the file's language has it. */
export function usualIndentation(name: string): Indentation {
  return { unit: usualUnit(name), tabSize: USUAL_TAB, isMixed: false }
}

/** Its lines stand under its first word, and not a level further in. */
const BLOCK_COMMENT = /^[ \t]*\/\*.*?\*\//gms

/** From a line to the next, in columns; the smaller of two that are equally common. */
function commonestStep(widths: readonly number[]): number | undefined {
  const times = new Map<number, number>()
  for (const [at, width] of widths.entries()) {
    const step = width - (widths[at - 1] ?? 0)
    if (step > 1) times.set(step, (times.get(step) ?? 0) + 1)
  }
  return [...times].sort(([a, often], [b, oftener]) => oftener - often || a - b)[0]?.[0]
}

export function widthOf(start: string, tabSize = MIXED_TAB): number {
  let width = 0
  for (const sign of start) width += sign === TAB ? tabSize - (width % tabSize) : 1
  return width
}

function usualUnit(name: string): string {
  if (/^(?:gnu)?makefile|\.(?:mk|go)$/i.test(name)) return TAB
  return /\.pyw?$/i.test(name) ? '    ' : '  '
}
