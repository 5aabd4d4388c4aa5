import { labelOf } from '../consequence/fields.ts'
import { isHarmlessName } from '../consequence/isHarmlessName.ts'
import type { Entries, KnownEntry } from './Entries.ts'
import type { Opening, Press } from './Opening.ts'
import type { PageReading } from './PageReading.ts'
import type { PageTurn } from './PageTurn.ts'
import { rowAround } from './rows.ts'
import { rowText } from './rowText.ts'
import { isAction, isTab, type SnapshotElement, thereNow } from './SnapshotElement.ts'
import { elementsAround, hasDialog } from './surroundings.ts'

/** Notes what the last press chose, where only the words on a button tell that. */
export function noteChoices(entered: Entries, { now, last }: PageTurn): void {
  const { element, opening } = last ?? {}
  if (!last || !element) return
  // What lies below the dialog that it opened has lost its hints, and so is called otherwise.
  const turned = hasDialog(now) && !hasDialog(last.reading) ? undefined : turnedBy(element, now)
  if (turned && !entered.waiting.some(({ ref, value }) => ref === turned.ref && value === turned.value))
    note(entered, last, turned, ({ ref, before }) => ref === element.ref && before !== undefined)
  const chosen = chosenBy(element, opening, now)
  if (chosen)
    note(entered, last, chosen, ({ ref }) => ref === chosen.ref || ref === opening?.press.element?.ref)
}

/** It may have been chosen before, and is as it was then. */
function note(
  entered: Entries,
  { entries, step }: Press,
  choice: KnownEntry,
  isKnown: (entry: KnownEntry) => boolean,
): void {
  const before = entries.find(isKnown)?.before ?? choice.before
  entered.leave(isKnown)
  if (choice.value !== before) entered.add([{ ...choice, before, step }])
}

/** What a pressed button says since, where its own words show what is chosen: "Enabled", and now "Disabled". */
function turnedBy(pressed: SnapshotElement, now: PageReading): KnownEntry | undefined {
  // What leads to another view chooses nothing: a tab only counts there what is unread.
  const isWay = pressed.role === 'link' || isTab(pressed)
  if (!isAction(pressed) || isWay || !pressed.parent?.ref) return undefined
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
function chosenBy(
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

function isState(label: string): boolean {
  return /\p{L}{2}/u.test(label) && !isHarmlessName(label)
}

/** "Send (5)" counts seconds. */
function lettersOf(label: string): string {
  return label.replace(/\P{L}+/gu, '').toLowerCase()
}
