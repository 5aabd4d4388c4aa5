import { takesText } from '../consequence/fields.ts'
import type { KnownEntry } from '../session/Entries.ts'
import type { PageReading } from '../session/PageReading.ts'
import { rowAround } from '../session/rows.ts'
import { BETWEEN, rowText } from '../session/rowText.ts'
import { aside, type Details, detail } from './detail.ts'
import { MAX_LABEL } from './fieldName.ts'
import { EMPTIED, insteadOf, isInvitation } from './insteadOf.ts'
import { sentBoxes } from './sentBoxes.ts'
import { amountIn } from './sums.ts'

/** Such lines aren't about what the step itself sends. */
export const EARLIER = 'Entered before'

export interface Origins {
  /** What the field is called that something was chosen in, where it has no name itself. */
  readonly nameOf?: (entry: KnownEntry) => string
  /** The thing that an entry was made for, where a dialog had been opened for one. */
  readonly thingOf?: (entry: KnownEntry) => string
  /** Whether it was made in a part of the page that has nothing to do with the button. */
  readonly isOfOther?: (entry: KnownEntry) => boolean
  /** Whether it was made in a dialog that led to the button. */
  readonly isOnWay?: (entry: KnownEntry) => boolean
  /** Whether its field stands nearer to another button, such as "Add note". */
  readonly hasOwnButton?: (entry: KnownEntry) => boolean
}

/**
 * What was entered or chosen on the way to a button, and isn't told yet. It stays on the cards until it has gone out. Many a
 * cell of a table is a field only while one writes in it, and the steps of a form show one after the other.
 */
export function earlierEntries(
  entries: readonly KnownEntry[],
  { elements }: Pick<PageReading, 'elements'>,
  told: Details,
  {
    nameOf = () => '',
    thingOf = () => '',
    isOfOther = () => false,
    isOnWay = () => false,
    hasOwnButton = () => false,
  }: Origins = {},
): Details {
  const lines = told.flatMap(({ value }) => [value, ...value.split('\n')])
  const isTold = ({ label, value: typed, shownAs: value = typed, box }: KnownEntry) => {
    const row = box && rowAround(box)
    // What it selects is told by itself.
    if (box) return row !== undefined && lines.includes(rowText(row, box))
    // A single digit may count something else.
    const about = label && value.length < MIN_TELLING ? lines.filter(line => line.includes(label)) : lines
    return isAmong([...about, ...about.flatMap(line => line.split(/ · |, |: /))], value)
  }
  // What was refused may have been entered once more.
  const isAnew = ({ refusedAt, label, value }: KnownEntry) =>
    refusedAt !== undefined &&
    entries.some(each => each.refusedAt === undefined && each.label === label && each.value === value)
  const left = entries.filter(entry => !isTold(entry) && !isAnew(entry))
  // What still stands in a field elsewhere on the page has mostly nothing to do with the button, and neither has a tick or a
  // choice that the user refused in a form which has closed since.
  const isRefusedThere = (entry: KnownEntry) => entry.refusedAt !== undefined && hasOwnButton(entry)
  const isBeside = (entry: KnownEntry) =>
    entry.isForView === true ||
    (!entry.isPassed &&
      (elements.has(entry.ref)
        ? !(isTakenIn(entry, { elements }) && !isRefusedThere(entry)) && !(entry.isChoice && isOnWay(entry))
        : isOfOther(entry))) ||
    (entry.answer === 'no' && entry.refusedAt === undefined)
  const tell = (some: readonly KnownEntry[]) => {
    const things = new Map(some.map(entry => [entry, thingOf(entry)]))
    const said = [...new Set(things.values())].flatMap(thing => {
      const made = some.filter(entry => things.get(entry) === thing)
      const own = linesOf(made.map(entry => ({ ...entry, label: entry.label || nameOf(entry) })))
      return thing && !lines.some(line => line.includes(thing))
        ? own.map(line => thing + BETWEEN + line)
        : own
    })
    return detail(EARLIER, said.join('\n'))
  }
  return [...tell(left.filter(entry => !isBeside(entry))), ...aside(tell(left.filter(isBeside)))]
}

/** Whether a tick selected a row that stands in the fields of a form by now, as "Edit" turns it into one. */
export function isFilledIn({ box }: KnownEntry, fields: Details): boolean {
  const row = box && rowAround(box)
  const pieces = row ? rowText(row, box).split(BETWEEN) : []
  const telling = pieces.filter(({ length }) => length >= MIN_TELLING)
  const said = telling.filter(piece => fields.some(({ value }) => value.includes(piece)))
  return said.length > 1 && said.length * 2 > telling.length
}

/** Whether the page has made something else of it, such as a tag, and emptied its field for the next. */
export function isTakenIn(
  { ref, value, box }: KnownEntry,
  { elements }: Pick<PageReading, 'elements'>,
): boolean {
  const field = elements.get(ref)
  return !box && value !== '' && field !== undefined && takesText(field) && field.text === ''
}

export function linesOf(entries: readonly KnownEntry[]): readonly string[] {
  const boxes = entries.flatMap(({ box }) => box ?? [])
  return [
    ...entries.flatMap(entry => {
      const { label, value: typed, shownAs: value = typed, before, isChoice, box } = entry
      if (box) return []
      if (isChoice && before) return `${before}, now “${value}”`
      return label ? `${label}: ${withReplaced(entry)}` : value
    }),
    ...sentBoxes(boxes, true).map(({ label, value }) => `${label}: ${value}`),
  ]
}

export function withReplaced({ value: typed, shownAs: value = typed, before, isForNew }: KnownEntry): string {
  return (value || EMPTIED) + (isForNew ? '' : replacedBy(value, before))
}

/** Where one writes longer texts, a hint may have stood. */
function replacedBy(value: string, before = ''): string {
  const isLine = value.length <= MAX_LABEL && !value.includes('\n')
  return isLine && !isInvitation(before) ? insteadOf(before, value) : ''
}

export const MIN_TELLING = 3

/** Shorter ones stand within many a text. */
export const MIN_PART = 12

export function isAmong(texts: readonly string[], entry: string): boolean {
  const wanted = withOneBlank(entry)
  const amount = amountIn(wanted)
  return (
    texts.some(text => withOneBlank(text) === wanted || (amount !== null && amountIn(text) === amount)) ||
    (wanted.length >= MIN_PART && withOneBlank(texts.join(' ')).includes(wanted))
  )
}

function withOneBlank(text: string): string {
  return text.replace(/[\s,;]+/g, ' ').trim()
}
