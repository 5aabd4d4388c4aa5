import {
  isCredentialField,
  isEditable,
  isSearchField,
  labelOf,
  masked,
  takesText,
} from '../consequence/fields.ts'
import { isHarmlessName } from '../consequence/isHarmlessName.ts'
import { tableRowOf } from './cells.ts'
import type { KnownEntry } from './Entries.ts'
import type { Opening } from './Opening.ts'
import type { PageReading } from './PageReading.ts'
import { rowAround } from './rows.ts'
import { rowText } from './rowText.ts'
import {
  isAction,
  isAtPlaceOf,
  isChanged,
  isOn,
  isOnOrOff,
  type SnapshotElement,
  shownText,
} from './SnapshotElement.ts'
import { sinceOpened } from './sinceOpened.ts'
import { elementsAround, elementsIn } from './surroundings.ts'

/** The boxes that were ticked or unticked, and went with what they stood in, such as a dialog that "OK" closed. */
export function boxesGone(
  boxes: ReadonlyMap<string, SnapshotElement>,
  before: PageReading,
  now: PageReading,
): readonly KnownEntry[] {
  const gone = [...before.elements.keys()].flatMap(ref =>
    now.elements.has(ref) ? [] : (boxes.get(ref) ?? []),
  )
  // Below an open menu, a box has no name, and so another reference.
  const isStillThere = (box: SnapshotElement) => {
    const names = [box, thereNow(box, now)].map(each => each && labelOf(each))
    return names.every(name => name !== undefined) && new Set(names.filter(Boolean)).size < 2
  }
  // Which radio button is chosen is known since it was pressed.
  const isMeant = (box: SnapshotElement) => box.role !== 'radio' && isChanged(box) && !isStillThere(box)
  return gone.filter(isMeant).map(box => ({ label: labelOf(box), value: '', ref: box.ref, box }))
}

/** The texts that a page has changed by itself before their tab was left, such as a key that "Generate" made up. */
export function textsGone(
  unsent: readonly PageReading[],
  before: PageReading,
  now: PageReading,
): readonly KnownEntry[] {
  return [...before.elements.values()].flatMap(field => {
    if (!takesText(field) || isSearchField(field) || now.elements.has(field.ref)) return []
    const first = sinceOpened(field, unsent).find(({ elements }) => elements.has(field.ref))
    const stood = first?.elements.get(field.ref)?.text
    if (stood === undefined || stood === field.text) return []
    const around = elementsAround(field).flatMap(({ ref }) => ref || [])
    const entry = { label: labelOf(field), ref: field.ref, around }
    return isCredentialField(field)
      ? { ...entry, value: masked(field.text) }
      : { ...entry, value: field.text, before: stood }
  })
}

/** The boxes in the row of a field that lost their tick as something was entered there, by their references. */
export function untickedBy(
  field: SnapshotElement,
  { elements }: PageReading,
  now: PageReading,
): readonly string[] {
  const row = isEditable(field) ? tableRowOf(now.elements.get(field.ref)) : undefined
  const boxes = row ? elementsIn(row).filter(({ role }) => role === 'checkbox') : []
  const wasOn = ({ ref }: SnapshotElement) => elements.get(ref)?.flags.includes('checked') === true
  return boxes.filter(box => !isOn(box) && wasOn(box)).map(({ ref }) => ref)
}

/** What a pressed button says since, where its own words show what is chosen: "Enabled", and now "Disabled". */
export function turnedBy(pressed: SnapshotElement, now: PageReading): KnownEntry | undefined {
  if (!isAction(pressed) || pressed.role === 'link' || !pressed.parent?.ref) return undefined
  const there = thereNow(pressed, now)
  const [before, value] = [labelOf(pressed), there ? labelOf(there) : '']
  if (!there || !isState(value) || !isState(before) || lettersOf(value) === lettersOf(before))
    return undefined
  return { label: '', value, before, ref: there.ref, isChoice: true }
}

/**
 * What was chosen in a menu, and shows since on the button that had opened it: "Do not restore" says "3 May" now, and stands
 * beside the name of a file.
 */
export function chosenBy(
  pressed: SnapshotElement,
  opening: Opening | undefined,
  now: PageReading,
): KnownEntry | undefined {
  const opener = opening?.press.element
  // Its row may be drawn anew, too. With its words, one of its sides moves.
  const sidesOf = (box: SnapshotElement['box']) => (box ? [box.x, box.x + box.width] : [])
  const isWhereItWas = ({ role, box }: SnapshotElement) =>
    role === opener?.role &&
    box?.y === opener.box?.y &&
    sidesOf(box).some((side, index) => side === sidesOf(opener.box)[index])
  const there = opener && (thereNow(opener, now) ?? [...now.elements.values()].find(isWhereItWas))
  const value = there ? labelOf(there) : ''
  const isChosen = opener?.role === 'button' && !now.elements.has(pressed.ref) && value !== labelOf(opener)
  if (!there || !isChosen || value === '' || !labelOf(pressed).startsWith(value)) return undefined
  const row = rowAround(there)
  const around = elementsAround(there).flatMap(({ ref }) => ref || [])
  // Without a row, only what stood there tells what was changed: "contains, now “is not”".
  const place = row ? { label: rowText(row, there) } : { label: '', before: labelOf(opener) }
  return { ...place, value, ref: there.ref, around, isChoice: true }
}

/** The field that came in the place of a pressed button of its name, with what it holds already: "Max" adds "Max: 100". */
export function addedBy(
  pressed: SnapshotElement,
  before: PageReading,
  now: PageReading,
): KnownEntry | undefined {
  if (pressed.role !== 'button' || !labelOf(pressed) || now.elements.has(pressed.ref)) return undefined
  // What a cell shows may only be a field while one writes there.
  const isNew = (value: string) => value !== '' && !shownText(pressed).includes(value)
  const field = [...now.elements.values()].find(
    each =>
      takesText(each) && each.name === labelOf(pressed) && !before.elements.has(each.ref) && isNew(each.text),
  )
  return field && { label: field.name, value: field.text, ref: field.ref }
}

/** With its name, the reference of a button changes, too. */
function thereNow(pressed: SnapshotElement, { elements }: PageReading): SnapshotElement | undefined {
  return elements.get(pressed.ref) ?? [...elements.values()].find(each => isAtPlaceOf(each, pressed))
}

function isState(label: string): boolean {
  return /\p{L}{2}/u.test(label) && !isHarmlessName(label)
}

/** "Send (5)" counts seconds. */
function lettersOf(label: string): string {
  return label.replace(/\P{L}+/gu, '').toLowerCase()
}

/** "Clear all" may only have taken the ticks away above a list. */
export function clearsBoxes(before: PageReading, now: PageReading | undefined): boolean {
  const ticked = [...before.elements.values()].filter(each => isOnOrOff(each) && isOn(each))
  const isCleared = ({ ref }: SnapshotElement) => {
    const box = now?.elements.get(ref)
    return box !== undefined && !isOn(box)
  }
  return ticked.length > 1 && ticked.every(isCleared)
}

/** From now on, only what is changed later counts. */
export function asItStands(box: SnapshotElement): SnapshotElement {
  const others = box.flags.filter(flag => flag !== 'was-checked')
  return { ...box, flags: box.flags.includes('checked') ? [...others, 'was-checked'] : others }
}

/** Its own press went out, and many a page shows only later what came of that. It counts again once it is pressed anew. */
export function asSent(box: SnapshotElement): SnapshotElement {
  return { ...box, flags: [...asPressed(box).flags, 'went-out'] }
}

export function asPressed(box: SnapshotElement): SnapshotElement {
  return { ...box, flags: box.flags.filter(flag => flag !== 'went-out') }
}
