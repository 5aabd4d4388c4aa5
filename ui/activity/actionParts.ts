import type { Action, Target } from '@velmora/core/types'
import { summaryWords } from '../task/timeline/stepWords.ts'

/** A stretch of an action's summary; `target` is set where it names a path, a command or the like in full. */
export interface HeadingPart {
  readonly text: string
  readonly target?: Target
}

export interface ActionParts {
  readonly heading: readonly HeadingPart[]
  /** The targets that the heading doesn't name in full. */
  readonly others: readonly Target[]
}

/**
 * Reads what a summary says in full, so that only the rest is shown beside it. Each target needs a place of its own in
 * the summary: a file whose name repeats the text that is written into it would hide that text otherwise.
 */
export function actionParts(action: Pick<Action, 'summary' | 'targets'>): ActionParts {
  const { targets } = action
  const summary = targets.reduce(withoutBeginning, action.summary)
  const places: { readonly from: number; readonly to: number; readonly target: Target }[] = []
  const isFree = (from: number, to: number) => places.every(place => to <= place.from || place.to <= from)
  const longestFirst = targets.toSorted((a, b) => b.value.length - a.value.length)
  for (const target of longestFirst) {
    const from = placeOf(target, summary, isFree)
    if (from >= 0) places.push({ from, to: from + target.value.length, target })
  }

  const named = new Set(places.map(({ target }) => target))
  const texts = targets.filter(({ kind }) => kind === 'text')
  const others = targets.filter(
    target => !named.has(target) && !texts.some(text => startsWithProgram(text, target)),
  )
  return { heading: split(summary, places), others }
}

/** A command of several lines or of many words is shown below, so that the summary only names its program. */
function withoutBeginning(summary: string, { kind, value }: Target): string {
  const [program = '', ...words] = value.split(/\s+/)
  const from = summary.indexOf(`"${program} `) + 1
  if (kind !== 'text' || from === 0 || words.length === 0 || summary.includes(value)) return summary
  const line = [program, ...words].join(' ')
  let to = from
  while (to < summary.length && summary[to] === line[to - from]) to++
  const [end] = /^…?(?=")/.exec(summary.slice(to)) ?? []
  return end === undefined
    ? summary
    : `${summary.slice(0, from)}${program} …${summary.slice(to + end.length)}`
}

/** What summaries name by its kind and label, such as `button "Send"`. It stands in the line like any other words. */
const ELEMENT = /^\w+ (?:".*"|\w+ \(no label\))$/s

/** Where a summary names a target in full: a text in quotes, anything else as a word of its own. */
function placeOf(
  { kind, value }: Target,
  summary: string,
  isFree: (from: number, to: number) => boolean,
): number {
  if (value === '') return -1
  for (let at = summary.indexOf(value); at >= 0; at = summary.indexOf(value, at + 1)) {
    const before = summary.slice(0, at)
    const after = summary.slice(at + value.length)
    const stands =
      kind === 'text' && !ELEMENT.test(value)
        ? before.endsWith('"') && after.startsWith('"')
        : /(^|[\s"'(])$/.test(before) && /^["'),.;:!?]*(\s|$)/.test(after)
    if (stands && isFree(at, at + value.length)) return at
  }
  return -1
}

/** A command line begins with its program, which needs no line of its own then. */
function startsWithProgram(line: Target, { kind, value }: Target): boolean {
  const [program = ''] = line.value.split(' ', 1)
  return kind === 'command' && program.toLowerCase() === value.toLowerCase()
}

function split(
  summary: string,
  places: readonly { readonly from: number; readonly to: number; readonly target: Target }[],
): readonly HeadingPart[] {
  const parts: HeadingPart[] = []
  let end = 0
  for (const { from, to, target } of places.toSorted((a, b) => a.from - b.from)) {
    if (from > end) parts.push({ text: summary.slice(end, from) })
    const text = summary.slice(from, to)
    parts.push(target.kind === 'text' && ELEMENT.test(text) ? { text: summaryWords(text) } : { text, target })
    end = to
  }
  if (end < summary.length) parts.push({ text: summary.slice(end) })
  return parts
}
