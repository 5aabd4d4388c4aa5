import { isEditable, isTicked, labelOf } from '../consequence/fields.ts'
import { tableAround } from '../session/cells.ts'
import { oncePerElement } from '../session/oncePerElement.ts'
import { isRow, ROW_ROLES, repeatedRow } from '../session/rows.ts'
import { rowText } from '../session/rowText.ts'
import {
  isAction,
  isChanged,
  isField,
  isOn,
  type SnapshotElement,
  shownText,
  withoutIcons,
} from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog, pageAround, partsIn } from '../session/surroundings.ts'
import { clipText } from '../tools/browserTool.ts'
import { contentOf, isChecked } from './fieldContent.ts'

const MAX_CHOSEN = 10

/** Rows and the like that a button beside them works on. */
export function selectedAround(pressed: SnapshotElement, countsLooks: boolean): string {
  return namesOf(selectedRows(pressed, countsLooks))
}

/** What else is selected with a row: its menu may be for all of them. */
export function selectedBeside(row: SnapshotElement): string {
  return namesOf(rowsBeside(row))
}

/** The same for a button in the row, which is mostly for that alone. */
export function countedBeside(row: SnapshotElement): string {
  const rows = rowsBeside(row)
  const few = rows.length > MAX_BESIDE + 1 ? rows.slice(0, MAX_BESIDE) : rows
  return few === rows ? namesOf(rows) : `${namesOf(few)}\nand ${rows.length - few.length} more`
}

const MAX_BESIDE = 2

function rowsBeside(row: SnapshotElement): readonly SnapshotElement[] {
  const selected = selectedRows(row, true)
  const holds = (each: SnapshotElement) => each === row || elementsAround(row).includes(each)
  return selected.some(holds) ? selected.filter(each => !holds(each)) : []
}

function selectedRows(element: SnapshotElement, countsLooks: boolean): readonly SnapshotElement[] {
  const page = pageAround(element)
  const isPart = oncePerElement(list => isPartOfRecord(list, element))
  const isMeant = (row: SnapshotElement) => {
    const [box, list] = [elementsIn(row).find(isTicked), tableAround(row)]
    return !box || isChanged(box) || !list || isChosenFrom(list) || !isPart(list)
  }
  const told = [...selectedOn(page)].filter(isMeant)
  return told.length > 0 || !countsLooks
    ? told
    : elementsIn(page).filter(each => looksSelected(each) && !isBranch(each) && isMeant(each))
}

/** Whether all rows of a list came ticked, but for those that were unticked since: it is done to the others. */
const isChosenFrom = oncePerElement((list): boolean => {
  const boxes = boxesIn(list)
  return boxes.length > 1 && boxes.every(box => isOn(box) !== isChanged(box))
})

const MIN_OF_RECORD = 2

/**
 * Whether a list is only a part of a record, as the lines of an order are: "Confirm" below the order means all of it, and not the
 * row that came selected.
 */
function isPartOfRecord(list: SnapshotElement, button: SnapshotElement): boolean {
  const around = new Set(elementsAround(button))
  if (around.has(list)) return false
  const inList = new Set(elementsIn(list))
  const record = elementsAround(list).find(each => around.has(each))
  const others = record ? elementsIn(record).filter(each => !inList.has(each)) : []
  return others.filter(each => isEditable(each) && contentOf(each) !== '').length >= MIN_OF_RECORD
}

function namesOf(selected: readonly SnapshotElement[]): string {
  const rows = selected.map(row => rowText(row) || withoutIcons(shownText(row, 200)))
  const names = rows.slice(0, MAX_CHOSEN)
  const more = rows.slice(MAX_CHOSEN).map(row => clipText(row, 30))
  return [...names, ...(more.length > 0 ? [`and ${more.length} more: ${more.join(', ')}`] : [])].join('\n')
}

export function isSelectedRow(element: SnapshotElement): boolean {
  return selectedOn(pageAround(element)).has(element)
}

/** Many a table has a row above the others, with fields and a button for all that are selected. */
export function isBarFor(row: SnapshotElement, pressed: SnapshotElement): boolean {
  return (
    row !== repeatedRow(pressed) &&
    !isSelectedRow(row) &&
    elementsIn(row).some(isEditable) &&
    (row.parent?.parent ? elementsIn(row.parent.parent) : []).some(isSelectedRow)
  )
}

/** What is open in a tree of folders, or a part of the window, with all that it holds. Many a row is a table of its own. */
function isBranch(row: SnapshotElement): boolean {
  const held = elementsIn(row).filter(({ role }) => /^(?:list|listitem|listbox|option|table|row)$/.test(role))
  return held.length > (row.role === 'table' ? 1 : 0)
}

/** Whether only its looks show it. */
export function looksSelected({ flags }: SnapshotElement): boolean {
  return flags.includes('looks-selected')
}

export function isInSelectedRow(box: SnapshotElement): boolean {
  return elementsAround(box).some(isSelectedRow)
}

const selectedOn = oncePerElement((page): ReadonlySet<SnapshotElement> => {
  const elements = elementsIn(page)
  // A box above the others selects all rows at once.
  const heads = elements.filter(each => isTicked(each) && elementsAround(each).some(isColumnHead))
  const lists = new Set(heads.map(tableAround))
  // Other boxes of which some came ticked are settings.
  const isSetting = elements.some(
    each => each.flags.includes('preset') && !lists.has(tableAround(each)) && rowOfBox(each) !== undefined,
  )
  const selected = elements.flatMap(each => {
    if (isRow(each) && each.flags.includes('selected')) return each
    // In a dialog, they are answers.
    if (!isChecked(each) || isSetting || elementsAround(each).some(isDialog)) return []
    return rowOfBox(each) ?? []
  })
  return new Set(selected)
})

function isColumnHead({ role }: SnapshotElement): boolean {
  return role === 'columnheader'
}

/** The row or card that a box selects. With several boxes, a row tells what somebody may do, say. */
function rowOfBox(box: SnapshotElement): SnapshotElement | undefined {
  for (const each of elementsAround(box)) {
    if (boxesIn(each).length > 1) return undefined
    // Below "Private group", a list may say what that means.
    const isExplained = box.role === 'radio' && labelOf(box) !== '' && each.role === 'listitem'
    if (ROW_ROLES.has(each.role))
      return isChoosable(each) && !isNamedBefore(box, each) && !isExplained ? each : undefined
    if (isCard(each, box)) return each
  }
  return undefined
}

function boxesIn(element: SnapshotElement): readonly SnapshotElement[] {
  return elementsIn(element).filter(isTicked)
}

/** The fields of many a form stand in rows, too, and its boxes among them. */
function isChoosable(row: SnapshotElement): boolean {
  const holdsField = (each: SnapshotElement) => elementsIn(each).some(isEditable)
  const isForm = (holdsField(row) || isAmongFields(row, holdsField)) && !isOfList(row)
  return isRow(row) && rowText(row) !== '' && !isForm
}

/** A longer list is no form. */
const MAX_FORM = 20

/** Whether most of what stands beside a row is to be filled in. */
function isAmongFields({ parent }: SnapshotElement, holdsField: (row: SnapshotElement) => boolean): boolean {
  const rows = partsIn(parent)
  const filled = rows.filter(holdsField).length
  return rows.length <= MAX_FORM && filled > rows.length / 2
}

const MIN_LIST = 3

/** Whether a row only says what its box is for, and ends with that: "Table, Delete" in a list of rights, "Active:" in a form. */
function isNamedBefore(box: SnapshotElement, row: SnapshotElement): boolean {
  const inside = elementsIn(row)
  const isCaption = labelOf(box) === '' || /[:：]$/.test(rowText(row))
  return row.role === 'row' && inside.at(-1) === box && isCaption && !inside.some(isAction)
}

/** Whether a row is one of several to select from: each begins with a box that says nothing, also where one can write in them. */
export function isOfList({ role, parent }: SnapshotElement): boolean {
  return parent !== null && selectableIn(parent).has(role)
}

/** The roles of such rows. */
const selectableIn = oncePerElement(({ content }): ReadonlySet<string> => {
  const beginsWithBox = (row: SnapshotElement) => {
    const first = elementsIn(row).find(isField)
    return first !== undefined && isTicked(first) && labelOf(first) === ''
  }
  const roles = content.flatMap(part => (typeof part !== 'string' && beginsWithBox(part) ? part.role : []))
  return new Set([...new Set(roles)].filter(role => roles.filter(each => each === role).length >= MIN_LIST))
})

/**
 * Others like it stand beside it, each with a box and with something to press, which no mere choice has. What else is entered
 * there is the same in all of them, and not in the parts of a form.
 */
function isCard(element: SnapshotElement, box: SnapshotElement): boolean {
  // Over the label of a box, the mouse pointer is that over a button.
  const isItsLabel = (other: SnapshotElement) =>
    ['', box.name].includes(labelOf(other)) || elementsIn(other).some(isTicked)
  const hasActions = (each: SnapshotElement) =>
    elementsIn(each).some(other => isAction(other) && !isItsLabel(other))
  const beside = partsIn(element.parent)
  const isAlike = (other: SnapshotElement) =>
    other !== element && other.role === element.role && boxesIn(other).length === 1 && hasActions(other)
  // Boxes that come ticked with nothing but a name are settings, whatever can be pressed beside each.
  const isSetting = (each: SnapshotElement) =>
    boxesIn(each).some(own => own.flags.includes('was-checked') && rowText(each) === labelOf(own))
  const alike = beside.filter(isAlike)
  // Where most others have none, it is the value of a switch among numbers and texts.
  const isWithout = (other: SnapshotElement) =>
    other.role === element.role && boxesIn(other).length === 0 && hasActions(other)
  if (beside.filter(isWithout).length > alike.length) return false
  return (
    hasActions(element) && rowText(element) !== '' && alike.length > 0 && ![element, ...alike].some(isSetting)
  )
}
