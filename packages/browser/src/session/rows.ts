import { isEditable, isTicked } from '../consequence/fields.ts'
import { isCell, tableAround } from './cells.ts'
import { besides, isBeside, keyOf, rowText, SUM, saysWords, shownBy } from './rowText.ts'
import { isAction, isControl, isField, type SnapshotElement, shownText } from './SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog, partsIn } from './surroundings.ts'

/** Elements that are made to stand in a list, even alone. */
export const ROW_ROLES: ReadonlySet<string> = new Set(['row', 'listitem', 'article'])

/** Toolbars often stand twice on a page, above a list and below it. */
const MIN_ALIKE = 2

/**
 * The row that a button or link works on: the first thing around it beside which others have the same button, or else what
 * calls itself a row and says more than the button.
 */
export function rowAround(pressed: SnapshotElement): SnapshotElement | undefined {
  const around = elementsAround(pressed).slice(0, -1)
  // A cross beside the only group of somebody takes that away, and not them.
  const { parent } = pressed
  if (parent && isChip(parent) && !shownBy(pressed)) return parent
  return (
    repeatedRow(pressed) ??
    around.find(each => isRow(each) && !hasMenuBelow(each, pressed) && rowText(each, pressed) !== '') ??
    (isCell(pressed)
      ? around.find(
          each => besides(each).filter(holdsCell).length >= MIN_ALIKE || isPressedAround(each, pressed),
        )
      : undefined) ??
    (isEditable(pressed) ? rowOfCells(pressed) : undefined)
  )
}

/** Whether a button stands in the bar of a page, and what is beside it there is only the menu that opens below it. */
function hasMenuBelow({ role, content }: SnapshotElement, pressed: SnapshotElement): boolean {
  const isMenuOf = (part: string | SnapshotElement) => typeof part !== 'string' && part.role === 'list'
  return role === 'listitem' && content.every(part => part === pressed || isMenuOf(part))
}

/** Whether something can be pressed as a whole and says more than one of its cells, as the only row of a list may. */
function isPressedAround(row: SnapshotElement, cell: SnapshotElement): boolean {
  return row.flags.includes('cursor=pointer') && rowText(row, cell) !== ''
}

/** In each row of a table that a page draws itself, another value may stand. */
function holdsCell({ content }: SnapshotElement): boolean {
  return content.some(part => typeof part !== 'string' && isCell(part))
}

/** As far as a row reaches around one of its cells. */
const MAX_LEVELS = 3

/** A cell that turned into a field has none like it in other rows, which have the same buttons beside their cells. */
function rowOfCells(field: SnapshotElement): SnapshotElement | undefined {
  const buttonsIn = (row: SnapshotElement) =>
    isForm(row) ? [] : elementsIn(row).filter(isAction).map(kindOf)
  return elementsAround(field)
    .slice(0, MAX_LEVELS)
    .find(row => {
      const own = new Set(elementsIn(row).filter(isAction).map(kindOf))
      const alike = besides(row)
        .filter(other => !isBeside(other, row))
        .map(buttonsIn)
        .filter(others => others.length > 0 && [...own].every(kind => others.includes(kind)))
      return own.size > 0 && alike.length >= MIN_ALIKE
    })
}

/** The first thing around a button beside which others have the same one. */
export function repeatedRow(pressed: SnapshotElement): SnapshotElement | undefined {
  const all = elementsAround(pressed)
  // Dialogs that lie over each other are no list, though each has the same "Close".
  const dialog = all.findIndex(isDialog)
  const around = all.slice(0, dialog)
  const key = kindOf(pressed)
  // Many boxes that only hold others have no name either.
  const isPressed = isAction(pressed)
  const has = (each: SnapshotElement) =>
    [each, ...elementsIn(each)].some(other => kindOf(other) === key && isAction(other) === isPressed)
  return around.find(each => {
    // Old pages put the parts of a form side by side in a table.
    if (each.role === 'row' && elementsIn(each).filter(({ role }) => role === 'table').length > 1)
      return false
    const alike = besides(each).filter(
      other => other.role === each.role && has(other) && !isOtherForm(each, other),
    )
    // The cells of one month beside those of the next are no thing.
    if (alike.length > 0 && alike.every(other => isBeside(other, each)) && !saysWords(each)) return false
    if (alike.length >= MIN_ALIKE) return true
    const isOther = (other: SnapshotElement) =>
      isOtherCard(other, each) || isOtherThing(each, other, pressed.parent ? controlsIn(pressed.parent) : '')
    // What can be pressed as a whole and has several buttons is a thing of its own, too.
    const isTile = each.role === 'button' && elementsIn(each).filter(isAction).length > 1
    return alike.length > 0 && (ROW_ROLES.has(each.role) || isTile || alike.some(isOther))
  })
}

/** Whether one has other things to fill in than the other: the parts of a page of settings, each with its own "Save". */
function isOtherForm(one: SnapshotElement, other: SnapshotElement): boolean {
  const fieldsIn = (part: SnapshotElement) =>
    elementsIn(part)
      .flatMap(each => (isField(each) ? each.role : []))
      .join()
  // Rows that unfold at a press may hold other fields each, or none while they are folded.
  const unfold = isAction(one) && isAction(other)
  return !unfold && !ROW_ROLES.has(one.role) && isForm(one) && fieldsIn(one) !== fieldsIn(other)
}

/** Whether two parts are about different things, each by its own heading, and none is a form. */
function isOtherCard(one: SnapshotElement, other: SnapshotElement): boolean {
  const [head, otherHead] = [one, other].map(headOfCard)
  return head !== undefined && otherHead !== undefined && head !== otherHead
}

/** More isn't the name of a thing. */
const MAX_NAME = 200
const MAX_IN_THING = 60

/** Whether two parts have other names, and each has the same group of buttons once: a picture of a bin says nothing by itself. */
function isOtherThing(one: SnapshotElement, other: SnapshotElement, group: string): boolean {
  const isGroup = (part: SnapshotElement) => controlsIn(part) === group
  const has = (part: SnapshotElement) => {
    const groups = [part, ...elementsIn(part)].filter(isGroup)
    return groups.filter(each => !groups.some(({ parent }) => parent === each)).length === 1
  }
  const isThing = (part: SnapshotElement) =>
    elementsIn(part).length <= MAX_IN_THING && !isForm(part) && has(part)
  if (!group.includes(',') || ![one, other].every(isThing)) return false
  const [name, otherName] = [rowText(one), rowText(other)]
  return name !== '' && otherName !== '' && name !== otherName && name.length <= MAX_NAME
}

/** What is to be pressed there, and whether a text stands right beside it. */
function controlsIn(part: SnapshotElement): string {
  const isText = part.content.some(each => typeof each === 'string')
  return [...(isText ? ['text'] : []), ...elementsIn(part).filter(isControl).map(keyOf)].join()
}

/** Members, tags and the like are each a name with a button to take it away. */
export function isChip({ role, content }: SnapshotElement): boolean {
  const [name, button, ...more] = content
  if (role !== 'generic' || typeof button !== 'object' || button.role !== 'button' || more.length > 0)
    return false
  // A cross may stand there only while the mouse is over its name, and so tell no others as alike.
  const isText = (each: SnapshotElement) => each.role === 'generic' && !isControl(each)
  return (
    typeof name === 'string' ||
    (name !== undefined && shownBy(button) === '' && [name, ...elementsIn(name)].every(isText))
  )
}

function hasNamePart({ role, content: [name] }: SnapshotElement): boolean {
  return role === 'generic' && typeof name === 'object' && name.role === 'generic'
}

/** Of what a member or a tag is one: "Administrators". */
export function holderOf(row: SnapshotElement): string {
  if (!isChip(row)) return ''
  const [chips, ...around] = elementsAround(row)
  // Only that under the mouse may have its cross.
  const isAlike = (part: string | SnapshotElement) =>
    typeof part !== 'string' &&
    (isChip(part) || (part.content.length === 1 && hasNamePart(part) && hasNamePart(row)))
  // Outlines leave out a box around a single one.
  if (chips && chips.content.filter(isAlike).length === 1) return rowText(chips, row)
  return around.map(each => rowText(each, chips)).find(Boolean) ?? ''
}

function headOfCard(part: SnapshotElement): string | undefined {
  const inside = elementsIn(part)
  const heads = inside.filter(({ role }) => role === 'heading').map(each => each.name || shownText(each))
  return heads.length === 1 && !isForm(part) ? heads[0] : undefined
}

function isForm(part: SnapshotElement): boolean {
  return elementsIn(part).some(isEditable)
}

/**
 * Whether an element is what it calls itself. Old pages lay out all that they show in a table, as rows of which one holds
 * everything, and many a drawer is an article.
 */
export function isRow(element: SnapshotElement): boolean {
  const holdsPage = () => elementsIn(element).some(({ role }) => role === 'table' || role === 'main')
  // Some draw their lists as menus, and put more than a name into each entry.
  const isEntry = element.role === 'menuitem' && elementsIn(element).some(isTicked)
  return (
    (isEntry || ROW_ROLES.has(element.role)) && !namesColumns(element) && !holdsPage() && !laysOut(element)
  )
}

/** Lists are long, and their second row comes soon. */
function holdsOtherRow({ content }: SnapshotElement, row: SnapshotElement): boolean {
  return content.some(
    part => typeof part !== 'string' && ((part.role === 'row' && part !== row) || holdsOtherRow(part, row)),
  )
}

/** Whether a row is all that its table has, and only puts the links of a menu or the fields of a form side by side. */
function laysOut(row: SnapshotElement): boolean {
  const table = tableAround(row)
  if (row.role !== 'row' || !table || row.flags.includes('selected')) return false
  if (holdsOtherRow(table, row)) return false
  const inside = elementsIn(row)
  const isWritten = inside.some(isEditable)
  const links = inside.filter(({ role }) => role === 'link')
  const texts = inside.flatMap(({ role, content }) => (role === 'link' ? [] : content))
  return (
    isWritten || (links.length > 2 && !texts.some(text => typeof text === 'string' && /\p{L}/u.test(text)))
  )
}

/** Whether a row is the head of a table. It may begin with a box that selects all others. */
export function namesColumns({ content }: SnapshotElement): boolean {
  const cells = partsIn({ content })
  const isHead = ({ role }: SnapshotElement) => role === 'columnheader'
  const [first, ...others] = cells
  const selectsAll = first !== undefined && elementsIn(first).some(isTicked)
  // Beside a box, browsers take the first of them for the head of its row.
  const isAnyHead = (cell: SnapshotElement) => isHead(cell) || (selectsAll && cell.role === 'rowheader')
  return cells.some(isHead) && (selectsAll ? others : cells).every(isAnyHead)
}

/** What else a menu offers says nothing of the row that it is in. */
export function menuIn(row: SnapshotElement, element: SnapshotElement): SnapshotElement | undefined {
  const around = elementsAround(element)
  return around
    .slice(0, Math.max(0, around.indexOf(row)))
    .find(({ role }) => role === 'list' || role === 'menu')
}

/** In each row, another sum may open the same menu. */
function kindOf(element: SnapshotElement): string {
  return SUM.test(shownBy(element)) ? `${element.role} sum` : keyOf(element)
}
