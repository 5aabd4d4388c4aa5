import { deedsOf } from '../consequence/commands.ts'
import { withoutDrawnSigns } from '../consequence/drawnWords.ts'
import { isEditable, isTicked, labelOf } from '../consequence/fields.ts'
import { savesEntries } from '../consequence/isSaving.ts'
import { wordsOf } from '../consequence/linkAddress.ts'
import { switchedTo } from '../consequence/switchedTo.ts'
import { isCell, tableAround } from '../session/cells.ts'
import { rowAround } from '../session/rows.ts'
import { BETWEEN, isSaidBy, rowText } from '../session/rowText.ts'
import { isField, isOnOrOff, isTab, type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog } from '../session/surroundings.ts'
import { groupOf } from './alikeFields.ts'
import { columnFor } from './columnFor.ts'
import { isCommand, isTool } from './controls.ts'
import { type Details, detail } from './detail.ts'
import { contentOf, optionsIn } from './fieldContent.ts'
import { labelOfBox, labelOfField } from './fieldLabel.ts'
import { formAround } from './formAround.ts'
import { isInvitation } from './insteadOf.ts'
import { openBeside } from './openBeside.ts'
import { ALSO_SELECTED, NEXT_TO, OPEN_NOW, SAYS, SHOWS } from './openedFrom.ts'
import { nameOfMenu, openIn } from './pageTitle.ts'
import { type AskedStep, listOf, type Scene } from './Scene.ts'
import { countedBeside } from './selectedRows.ts'
import { atGlance, shortened } from './shortened.ts'
import { isStanding, nameInFields, standingIn } from './standingFields.ts'
import { hasSum } from './sums.ts'
import { columnOf, columnPressed, isDataCell } from './tablePlace.ts'
import { labelOfThing } from './thingOf.ts'

/** What the step is done to, as far as its own part of the page shows it. */
export function thingIn(scene: Scene): Details {
  const { asked, part, selected, title } = scene
  const { pressed } = asked
  // "With selected:"
  const isOfSelected = selected.length > 0 && !hasSum(part.beside ?? '')
  const [replaced, place] = [replacedBy(asked), placeOf(scene)]
  return [
    ...detail('Menu', nameOfMenu(pressed)),
    ...detail(SHOWS, tileOf(pressed)?.state ?? ''),
    ...detail(FROM_NOW_ON, stateAfter(asked)),
    ...replaced,
    // What is called anew may have no more than its name.
    ...rowIn(scene).filter(row => !replaced.some(({ value }) => value === row.value)),
    // A row's own button is about that row, whatever is selected.
    ...(part.row && !isTicked(pressed) ? detail(ALSO_SELECTED, countedBeside(part.row)) : []),
    ...selected,
    ...columnFor(scene),
    ...detail(SAYS, (part.above ?? []).join('\n')),
    ...detail('Place', place === title ? '' : place),
    // Who is taken out of a group is a part of it, and doesn't only stand there.
    ...detail(
      part.kind === 'row' ? 'Part of' : NEXT_TO,
      part.beside === title || isOfSelected ? '' : atGlance(part.beside ?? ''),
    ),
    ...detail(OPEN_NOW, openNow(scene)),
    ...standingAround(scene),
  ]
}

export function rowIn({ asked, part }: Scene): Details {
  const { thing, row } = part
  if (!thing || isStatusBar(thing)) return []
  const told = (row && nameBefore(row, asked)) || shortened(part.lines)
  const group = groupOfNamesake(asked.pressed, thing, told)
  return detail(labelOfThing(thing), told && listedAs(thing) + [group, told].filter(Boolean).join(BETWEEN))
}

/** What leads to a drawn list tells what its entries are there: "In groups: ", "Shared with: ". */
function listedAs(thing: SnapshotElement): string {
  for (const each of thing.role === 'generic' ? [thing, thing.parent] : []) {
    const beside = each?.parent?.content ?? []
    const before = each ? beside[beside.indexOf(each) - 1] : undefined
    const said = typeof before === 'object' ? shownText(before) : (before ?? '')
    if (/^[^:]*\p{L}:$/u.test(said)) return `${said} `
  }
  return ''
}

/** Whether the only row of a table says itself what each of its values is, and so is no thing: "Free space: 70 GB", "Peers: 3". */
function isStatusBar(row: SnapshotElement): boolean {
  const table = tableAround(row)
  const rows = table ? elementsIn(table).filter(({ role }) => role === 'row') : []
  const isNamed = (text: string) => /^\p{L}[^:]*: ./u.test(text)
  return rows.length === 1 && rows[0] === row && rowText(row).split(BETWEEN).filter(isNamed).length > 1
}

/** "Kitchen", where the living room has a "Ceiling light", too. */
function groupOfNamesake(pressed: SnapshotElement, thing: SnapshotElement, name: string): string {
  if (!isOnOrOff(pressed) && pressed.role !== 'button') return ''
  const own = new Set(elementsIn(thing))
  const isNamesake = (each: SnapshotElement) =>
    !own.has(each) &&
    each.content.includes(name) &&
    elementsIn(each.parent ?? each).some(({ role }) => role === pressed.role)
  const group = groupOf(pressed, isNamesake)
  return isSaidBy(name, group) ? '' : group
}

/** What a row was called before a press there turned it into fields. */
function nameBefore(row: SnapshotElement, { lastPressed }: AskedStep): string {
  if (!isWrittenIn(row)) return ''
  const rowBefore = (element: SnapshotElement) => {
    const around = rowAround(element)
    return around && isAtPlaceOf(around, row) && !isWrittenIn(around) ? around : undefined
  }
  const pressed = lastPressed?.(element => rowBefore(element) !== undefined)
  const before = pressed && rowBefore(pressed)
  // A cell with words is a part of what its row is called, and a sum or a button isn't.
  const isNamed = pressed && isCell(pressed) && /\p{L}/u.test(shownText(pressed))
  return before ? rowText(before, isNamed ? undefined : pressed, pressed) : ''
}

/** With its content, a row's reference changes, too. */
function isAtPlaceOf(row: SnapshotElement, other: SnapshotElement): boolean {
  const placeOf = (each: SnapshotElement) => each.parent?.content.indexOf(each)
  return row.parent?.ref === other.parent?.ref && placeOf(row) === placeOf(other)
}

function isWrittenIn(row: SnapshotElement): boolean {
  return elementsIn(row).some(isEditable)
}

/** Enough to tell one thing from others. */
const MAX_STANDING = 2

/** What a link in a form is about, such as "Delete" below what one edits: its fields say it, though it sends none of them. */
function standingAround({ asked, reading, part, hasThing, selected, title }: Scene): Details {
  const { pressed, opensMenu } = asked
  if (part.kind !== 'section' || hasThing || selected.length > 0) return []
  if (opensMenu) return nameInFields(asked, reading, title)
  const form = pressed.role === 'link' && !isTool(pressed) ? formAround(pressed, isStanding) : undefined
  const told = form ? standingIn(form, asked, reading).slice(0, MAX_STANDING) : []
  // "Move table: visits" and "Rename table to: visits" stand in several forms, and a link beside them in none.
  const isOfSeveral = new Set(told.map(({ value }) => value)).size < told.length
  return isOfSeveral ? [] : told
}

/** Many a device is a tile with its name and below that its state, and is switched by a press on all of it. */
export function tileOf(
  pressed: SnapshotElement,
): { readonly name: string; readonly state: string } | undefined {
  const isTile = !isField(pressed) && pressed.role !== 'link' && !isCommand(pressed)
  const texts = isTile ? [pressed, ...elementsIn(pressed)].flatMap(textsOf) : []
  const [state = '', ...names] = texts.toReversed()
  const name = names.toReversed().join(BETWEEN)
  return name && state.length <= MAX_STATE && !isKey(state) ? { name, state } : undefined
}

/** A letter behind the name of a command is the key that presses it, too. */
function isKey(text: string): boolean {
  return /^\p{L}$/u.test(text)
}

const MAX_STATE = 30

function textsOf({ content }: SnapshotElement): readonly string[] {
  return content.filter(part => typeof part === 'string').filter(text => /[\p{L}\p{N}]/u.test(text))
}

export const INSTEAD = 'Instead of'

export const FROM_NOW_ON = 'From now on'

/** What a press makes of a box or a switch, or a link by its address. */
function stateAfter({ pressed, isKey }: Scene['asked']): string {
  const { role, flags, url } = pressed
  // "Yes" in the column "Active" leads to "?active=0".
  const switched = role === 'link' && url ? switchedTo([{ url, body: '' }]) : ''
  if (switched) return [columnOf(pressed), switched].filter(Boolean).join(': ')
  if (isKey || (role !== 'checkbox' && role !== 'switch')) return ''
  const [on, off] = role === 'switch' ? ['on', 'off'] : ['ticked', 'not ticked']
  return flags.includes('checked') ? off : on
}

/** What stands in the field that a step writes or chooses in. Often it is the name of the thing: "Rent", in a list of payments. */
function replacedBy(asked: Scene['asked']): Details {
  const { pressed, isKey, entries = [] } = asked
  const list = listOf(asked)
  // What was entered there and hasn't gone out is over with this, too.
  const entry = entries.find(({ ref }) => ref === (list ?? pressed).ref)
  if (list) {
    const chosen = entry ? '' : contentOf(list)
    return detail('Chosen so far', [labelOfField(list), chosen].filter(Boolean).join(': '))
  }
  if (isKey || !isEditable(pressed) || isTitled(pressed)) return []
  const before = entry ? (entry.before ?? '') : contentOf(pressed)
  return detail(INSTEAD, /[\p{L}\p{N}]/u.test(before) ? atGlance(before) : '')
}

/** Whether a list first shows only what its commands are for: "Maintenance" above "Pause printer" and "Cancel all jobs". */
function isTitled(list: SnapshotElement): boolean {
  if (list.role !== 'combobox') return false
  const [first, ...others] = optionsIn(list).map(labelOf)
  const isDeed = (name: string) => deedsOf(wordsOf(name)[0] ?? '').length > 0
  const isMere = first === contentOf(list) && !isDeed(first)
  return isInvitation(contentOf(list)) || (isMere && others.filter(isDeed).length > others.length / 2)
}

/**
 * What a cell is called, or a field or a box that has no name itself: "Groceries: Planned". Where the page has another of that
 * name, it begins with the group: "Bedroom · Blinds".
 */
function placeOf({ asked: { pressed, isKey, opening }, part }: Scene): string {
  if (isDataCell(pressed)) return labelOfBox(pressed)
  // Above a table, a box without a name selects all rows.
  const isInTable = tableAround(pressed) !== undefined
  const isBox = isTicked(pressed) && part.kind !== 'row' && !isInTable
  if (isKey || pressed.name || !(isBox || isEditable(pressed))) return ''
  const name = isBox ? labelOfBox(pressed) : labelOfField(pressed) || columnPressed(opening)
  const isAlike = (each: SnapshotElement) =>
    each.role === pressed.role && (isTicked(each) ? labelOfBox(each) : labelOfField(each)) === name
  const group = name && part.kind !== 'row' ? groupOf(pressed, isAlike) : ''
  return [...new Set([group, name])].filter(Boolean).join(BETWEEN)
}

/** A tab that can be closed is one of several open things, such as a file, and no part of its page. */
function isOpenFile(element: SnapshotElement): boolean {
  const isOpen = isTab(element) && element.flags.includes('selected')
  return isOpen && elementsIn(element).some(({ role }) => role === 'button')
}

function openNow({ asked, reading, part, hasThing, selected, title }: Scene): string {
  if (hasThing || selected.length > 0) return ''
  // "Save" may stand below both the list and the form.
  const saves = savesEntries(labelOf(asked.pressed))
  const field = saves ? part.elements.find(isStanding) : undefined
  const file = part.kind === 'dialog' ? undefined : part.elements.find(isOpenFile)
  // A sign behind its name tells that it was changed.
  if (file) return withoutDrawnSigns(labelOf(file)).replace(/\s*\p{So}/gu, '')
  const entry = part.kind === 'form' ? openBeside(field ?? asked.pressed, title) : ''
  if (entry && !isSaidBy(title, entry)) return entry
  const folder = part.kind === 'section' ? openIn(reading.root, 'treeitem') : ''
  const dialog = elementsAround(asked.pressed).find(isDialog)
  // Those of a dialog are parts of one form.
  const isOfForm = dialog !== undefined && openIn(dialog, 'tab') !== ''
  return folder || (title || isOfForm ? '' : openIn(reading.root, 'tab'))
}
