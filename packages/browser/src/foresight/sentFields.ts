import { isCredentialField, isEditable, labelOf, takesText } from '../consequence/fields.ts'
import { tableRowOf } from '../session/cells.ts'
import type { KnownEntry } from '../session/Entries.ts'
import { markedOption } from '../session/markedOption.ts'
import { nameBesideSums } from '../session/nameBesideSums.ts'
import type { PageReading } from '../session/PageReading.ts'
import { BETWEEN } from '../session/rowText.ts'
import { isChanged, type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn } from '../session/surroundings.ts'
import { changedLines } from '../tools/textChanges.ts'
import { namesOfAlike } from './alikeFields.ts'
import { choosesNew } from './controls.ts'
import { type Details, detail } from './detail.ts'
import { contentOf, isChecked, signOf, unitOf } from './fieldContent.ts'
import { fieldHistory, isIn } from './fieldHistory.ts'
import { labelOfField } from './fieldLabel.ts'
import { EMPTIED, insteadOf, isInvitation, NO_CHOICE } from './insteadOf.ts'
import type { AskedStep } from './Scene.ts'
import { isOfList } from './selectedRows.ts'
import { hasSum } from './sums.ts'
import { columnOf, columnPressed, nameFieldIn } from './tablePlace.ts'
import { withTimesJoined } from './withTimesJoined.ts'

/** What stands in the fields of a form, each with what it is called. */
export interface SentFields {
  /** Was typed or chosen for this. */
  readonly entered: Details
  /** Stood there already. */
  readonly standing: Details
  /** Whether any of it is new, and not only what the page had put there. */
  readonly hasNew: boolean
  /** Whether they make something that there wasn't before. */
  readonly isForNew: boolean
  /** What was entered elsewhere. */
  readonly others: readonly KnownEntry[]
}

export function sentFields(
  fields: readonly SnapshotElement[],
  asked: Pick<AskedStep, 'entries' | 'unsent' | 'opening' | 'isKey'>,
  reading: PageReading,
  /** What was ticked, taken out or entered elsewhere for the same step tells enough. */
  hasOther: boolean,
): SentFields {
  const { entries = [], unsent = [], opening, isKey } = asked
  const { isEntryOf, firstOf, before: beforeIn, isNew } = fieldHistory(entries, unsent, reading)
  const isEmptied = (field: SnapshotElement) => {
    const first = firstOf(field)
    return takesText(field) && contentOf(field) === '' && first !== undefined && contentOf(first) !== ''
  }
  const all = fields.filter(field => contentOf(field) !== '' || isEmptied(field))
  const names = namesOfAlike(fields)
  const filled = toldOnce(all, names)
  const isMeant = (field: SnapshotElement, index: number) =>
    [filled[index - 1], filled[index + 1]].some(
      // Where another number stood, that tells it, and a list with a name may say anything: "Look for updates: every day".
      other =>
        other !== undefined &&
        isNew(other) &&
        isUnitOf(field, other) &&
        !(/^\d/.test(beforeIn(other) ?? '') && labelOfField(field) !== ''),
    )
  const entered = filled.filter((field, index) => isNew(field) || isMeant(field, index))
  // Where nothing is new, the step sends what the page had filled in.
  const isRead = (field: SnapshotElement, index: number, told: string) =>
    !hasOther &&
    !isLong(field.text) &&
    (filled.length <= MAX_FIELDS || (!isInList(field) && (index < MAX_FIELDS / 2 || hasSum(told))))
  const column = columnPressed(opening)
  const nameOf = (field: SnapshotElement) =>
    [names.get(field), labelOfField(field)].filter(Boolean).join(BETWEEN) ||
    column ||
    // What the page had filled in, nobody has entered.
    (field.role === 'combobox' ? 'Chosen' : isNew(field) ? '' : 'Text')
  // Another dialog that was open over the form may have changed what had opened that.
  const isOfNew = (entry: KnownEntry) =>
    entry.isForNew === true && filled.some(field => isEntryOf(entry, field))
  const isForNew = opening?.isForNew === true || entries.some(isOfNew)
  // What begins with a name that it didn't have was made only now, also where a page of its own opened for it.
  const [first] = filled
  const isNamedAnew = first?.role === 'textbox' && isNew(first) && !beforeIn(first)
  // What a copy is made of stays as it was.
  const isMade =
    isForNew ||
    isNamedAnew ||
    filled.some(field => choosesNew({ label: nameOf(field), value: contentOf(field) }))
  const told = filled.map((field, index) => {
    const own = nameOf(field)
    const before = beforeIn(field)
    // What a row is known by was something else until now.
    const isKnownBy = isNameOfRow(field)
    const label = isKnownBy && before && before !== contentOf(field) ? `${before}: ${own}` : own
    const sign = signOf(field)
    const stood = before && signOf(firstOf(field) ?? field) + before
    const isReplaced = !isKnownBy && !isMade && !isHint(before, field, unsent)
    const replaced = isReplaced ? replacedIn(field, sign, stood) : ''
    const unit = unitOf(field) || unitShown(opening?.press.element, before)
    const written = entries.findLast(entry => isWholeOf(entry, field))?.value
    const content = written || (isKey && takenBy(field)) || contentOf(field) || EMPTIED
    const whole = detail(label, sign + content + unit + replaced)
    const changed = changesIn(field, reading.firstTexts.get(field.ref))
    // In a long page of a wiki, nobody finds them.
    if (changed.length > 0) return { entered: changed, standing: whole }
    // A page's settings may hold a key that has nothing to do with what is changed there.
    const isNeedless = isNoChoice(field) || (entered.length > 0 && isCredentialField(field))
    if (!entered.includes(field) && isNeedless) return { entered: [], standing: [] }
    const isEntered =
      entered.includes(field) ||
      (entered.length === 0 &&
        isRead(field, index, whole.map(({ label, value }) => `${label}: ${value}`).join()))
    return isEntered ? { entered: whole, standing: [] } : { entered: [], standing: whole }
  })
  const rows = new Set([...entered, ...fields.filter(isChecked)].map(tableRowOf))
  const isBeside = (index: number) => rows.has(tableRowOf(filled[index]))
  // The other rows of a list stay as they were.
  const changed = new Set([...entered, ...fields.filter(isChanged)].map(tableRowOf))
  const isOfOther = (row: SnapshotElement | undefined) =>
    row !== undefined && isOfList(row) && !changed.has(row)
  const standing = [...told.entries()]
    .filter(([index]) => !isOfOther(tableRowOf(filled[index])))
    .toSorted(([a], [b]) => Number(isBeside(b)) - Number(isBeside(a)))
  return {
    entered: withTimesJoined(told.flatMap(each => each.entered)),
    standing: withTimesJoined(standing.flatMap(([, each]) => each.standing)),
    hasNew: filled.some(isNew),
    isForNew,
    others: entries.filter(entry => !filled.some(field => isEntryOf(entry, field))),
  }
}

/** Whether a number means what is chosen beside it, "Percentage" or "Minutes", and is no sum of money or an "Interval (s)". */
function isUnitOf(list: SnapshotElement, number: SnapshotElement): boolean {
  return (
    list.role === 'combobox' &&
    tableRowOf(list) === tableRowOf(number) &&
    /^\d+(?:[.,]\d+)?$/.test(number.text) &&
    !/\p{Sc}/u.test(unitOf(number)) &&
    !NAMES_UNIT.test(labelOfField(number))
  )
}

/** What a key takes that is pressed in a field with an open list. */
function takenBy(field: SnapshotElement): string {
  const marked = field.role === 'combobox' ? markedOption(field, contentOf(field)) : undefined
  return marked ? nameBesideSums(marked) : ''
}

/** "(s)", "(kg)" or "(KiB/s)", but not "(net)". */
const NAMES_UNIT = /\((?:[\p{L}%°]{1,2}|\p{L}+\/\p{L}+)\)$/u

/** Where a press on "67 %" opened a field that holds "67", only what was pressed tells the unit. */
function unitShown(pressed: SnapshotElement | undefined, before = ''): string {
  const said = pressed ? shownText(pressed, 20) : ''
  const [, number = '', unit = ''] = /^(\d+(?:[.,]\d+)?)\s*([^\d\s]{1,5})$/.exec(said) ?? []
  return number !== '' && number.replace(',', '.') === before.replace(',', '.') ? ` ${unit}` : ''
}

/** "---", as a list shows of which nothing is chosen yet. */
function isNoChoice(field: SnapshotElement): boolean {
  return field.role === 'combobox' && NO_CHOICE.test(contentOf(field))
}

/** Whether it stands in one of several rows to write in, of which none was meant more than the others. */
function isInList(field: SnapshotElement): boolean {
  const row = tableRowOf(field)
  return row !== undefined && (nameFieldIn(row) !== undefined || columnOf(field) !== '')
}

function isNameOfRow(field: SnapshotElement): boolean {
  const row = tableRowOf(field)
  return row !== undefined && nameFieldIn(row) === field
}

const MAX_LINES = 10
/** Nobody reads more of them. */
const MAX_FIELDS = 16

function isLong(text: string): boolean {
  return text.split('\n').length > MAX_LINES
}

/** Of a long text, an editor of code shows only the lines that are in sight. */
function isWholeOf(entry: KnownEntry, field: SnapshotElement): boolean {
  const [whole = '', shown = ''] = [entry.value, contentOf(field)].map(text => text.replace(/\s/g, ''))
  return field.flags.includes('code') && isIn(entry, field) && whole.includes(shown)
}

/** Many a list of recipients keeps what it shows also in a field that nobody sees. */
function toldOnce(
  all: readonly SnapshotElement[],
  names: ReadonlyMap<SnapshotElement, string>,
): readonly SnapshotElement[] {
  // An editor in a frame is a field within a field.
  const isWithin = (field: SnapshotElement) =>
    elementsAround(field).some(each => all.includes(each) && contentOf(each) === contentOf(field))
  const fields = all.filter(field => !isWithin(field))
  const told = new Map(
    fields.toReversed().map(field => {
      return [
        `${names.get(field)} ${labelOfField(field)}: ${contentOf(field).replace(/[\s\p{P}]+/gu, '')}`,
        field,
      ]
    }),
  )
  const first = new Set(told.values())
  return fields.filter(field => first.has(field))
}

/** A name, a date or a sum that an entry took the place of. Where one writes longer texts, a hint may have stood. */
function replacedIn(field: SnapshotElement, sign: string, before = ''): string {
  const isText = ['editable', 'code'].some(kind => field.flags.includes(kind))
  const isLine = isEditable(field) && !isText
  const isInvited = field.role === 'combobox' && isInvitation(before)
  return isLine && !isInvited && !isCredentialField(field) ? insteadOf(before, sign + contentOf(field)) : ''
}

/** Whether a list showed something before the choice that it doesn't offer: "Reason required". */
function isHint(before: string | undefined, field: SnapshotElement, pages: readonly PageReading[]): boolean {
  const chosen = contentOf(field)
  if (field.role !== 'combobox' || !before || before === chosen) return false
  const offered = pages.flatMap(({ elements }) => {
    const option = [...elements.values()].find(each => each.role === 'option' && labelOf(each) === chosen)
    return option?.parent ? [elementsIn(option.parent)] : []
  })
  // Of a list that was searched, only a part shows, and of a long one the part around what is chosen.
  const isThere = (each: SnapshotElement) => labelOf(each) === before || each.flags.includes('selected')
  return offered.length > 0 && !offered.flat().some(isThere)
}

export const CHANGED_LINES = 'Changed lines'

/** A single line is read as it stands. */
function changesIn(field: SnapshotElement, before: string | undefined): Details {
  if (!before || isCredentialField(field) || !`${before}${field.text}`.includes('\n')) return []
  const { gone, added } = changedLines(before, field.text)
  return detail(
    CHANGED_LINES,
    [...gone.map(line => `− ${line}`), ...added.map(line => `+ ${line}`)].join('\n'),
  )
}
