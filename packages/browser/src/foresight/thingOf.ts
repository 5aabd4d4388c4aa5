import type { ApprovalDetail } from '@velmora/core/types'
import { consequenceOfLabel } from '../consequence/classifyActivation.ts'
import { deedsOf } from '../consequence/commands.ts'
import { withoutDrawnSigns } from '../consequence/drawnWords.ts'
import { labelOf } from '../consequence/fields.ts'
import { isHarmlessName } from '../consequence/isHarmlessName.ts'
import { wordsOf } from '../consequence/linkAddress.ts'
import { addsThing } from '../consequence/makesNew.ts'
import { normalizeLabel, withoutSigns } from '../consequence/phrases.ts'
import { GOES_ON, GRAVE } from '../consequence/words/index.ts'
import { isCell } from '../session/cells.ts'
import { isRow, menuIn, rowAround } from '../session/rows.ts'
import { BETWEEN, isSaidBy, textOfThing } from '../session/rowText.ts'
import { isAction, isField, type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, partsIn } from '../session/surroundings.ts'
import { calendarEntry, dayAround } from './calendarEntry.ts'
import { isPicture } from './controls.ts'
import type { Details } from './detail.ts'
import { labelOfField } from './fieldLabel.ts'
import { hasOwnButtons } from './hasOwnButtons.ts'
import { nameOfHead } from './nameOfHead.ts'
import { PRESSED } from './openedFrom.ts'
import { isBarFor } from './selectedRows.ts'

/** What a button works on that opens a menu, a dialog or a bar: its row, or the name that it has itself. */
interface Thing {
  readonly details: Details
  readonly row?: SnapshotElement | undefined
}

export function thingOf(element: SnapshotElement): Thing | undefined {
  const day = dayAround(element)
  if (day) return { details: [{ label: 'Which day', value: day }] }
  const found = isRow(element) ? element : rowAround(element)
  const around = found && isBarFor(found, element) ? undefined : found
  const row = around && (calendarEntry(element, around) ?? around)
  // "+" above the users is about none of them.
  if (row && holdsRows(row, element)) return undefined
  // What a cell says stands among what its row says.
  const isPart = row !== undefined && isCell(element) && isName(element)
  const said = row ? textOfThing(row, isPart ? undefined : (menuIn(row, element) ?? element)) : ''
  // A row that only holds a field is called like it.
  const text = isField(element) && labelOfField(element) === said ? '' : said
  const isNamed = isName(element) && !isPart && !(text && isInEachRow(element, around))
  const name = isNamed ? nameOfHead(element) : ''
  const value = !name || isSaidBy(text, name) ? text : [name, text].filter(Boolean).join(BETWEEN)
  const label = !row && empties(value) ? PRESSED : labelOfThing(row)
  return value ? { details: [{ label, value }], row } : undefined
}

/**
 * Whether what a button stands in is itself a list of things, each with several buttons of its own. Members have only one, and
 * one such part alone is the head of a card.
 */
export function holdsRows(row: SnapshotElement, element: SnapshotElement): boolean {
  const around = new Set([element, ...elementsAround(element)])
  const says = (each: SnapshotElement) => shownText(each, 1, isAction) !== ''
  const isOther = (each: SnapshotElement) =>
    !around.has(each) && hasOwnButtons(each) && elementsIn(each).filter(isAction).length > 1 && says(each)
  return row.role === 'generic' && elementsIn(row).filter(isOther).length > 1
}

/** "Empty the table" may be called so by nothing but what it does. */
function empties(name: string): boolean {
  return wordsOf(name).some(word => deedsOf(word).some(({ cls }) => cls === 'delete'))
}

/** What a row or a card is told by. */
export function labelOfThing(row: SnapshotElement | undefined): string {
  return row?.role === 'row' ? 'In the row of' : 'Which one'
}

export function isThing({ label }: ApprovalDetail): boolean {
  return label === 'In the row of' || label === 'Which one'
}

/** "Row actions" says nothing of the row. */
function isInEachRow(element: SnapshotElement, row: SnapshotElement | undefined): boolean {
  const rows = partsIn(row?.parent)
  const others = rows.filter(each => each !== row && each.role === row?.role)
  const has = (each: SnapshotElement) =>
    elementsIn(each).some(({ role, name }) => role === element.role && name === element.name)
  return others.length > 0 && others.every(has)
}

/** A drawn sign says what it is for. A picture may be somebody's. */
function isIcon(element: SnapshotElement): boolean {
  return isPicture(element) && !elementsIn(element).some(({ role, name }) => role === 'img' && name)
}

/** "ben", whose menu it is, and not "…", "With selected…", "Remove", "Comment", "Save" or "Continue". */
function isName(element: SnapshotElement): boolean {
  const label = labelOf(element)
  const isDeed = /^\p{L}+$/u.test(label) && consequenceOfLabel(label).length > 0
  return (
    !isDeed &&
    !isField(element) &&
    !isIcon(element) &&
    /\p{L}/u.test(withoutDrawnSigns(label)) &&
    !MEASURE.test(label) &&
    !/(?:…|\.{3})$/.test(label) &&
    !isHarmlessName(label) &&
    !addsThing(label) &&
    !deedsOf(withoutSigns(normalizeLabel(label))).some(({ cls }) => cls !== undefined) &&
    !GRAVE(label) &&
    !GOES_ON(label)
  )
}

/** "20.5 °C" */
const MEASURE = /^[-+−]?\d[\d.,]*\s*(?:°?\p{L}{1,2})$/u
