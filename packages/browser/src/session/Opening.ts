import type { AgreedStep } from '../consequence/asksNoMore.ts'
import { isEditable, labelOf, plainNameOf, takesText } from '../consequence/fields.ts'
import { savesEntries } from '../consequence/isSaving.ts'
import type { KnownEntry, ToldStep } from './Entries.ts'
import { isButton } from './isButton.ts'
import { isForNew } from './isForNew.ts'
import { isInSameDialog } from './isOfSameDialog.ts'
import { isSameMeanwhile } from './isSameMeanwhile.ts'
import type { MarkedRow } from './MarkedRow.ts'
import type { OpenedThing } from './OpenedThing.ts'
import type { PageReading } from './PageReading.ts'
import { isAction, isField, isOnOrOff, type SnapshotElement, shownText } from './SnapshotElement.ts'
import { elementsAround, elementsIn, enclosingAction, isDialog, isInMenu } from './surroundings.ts'
import type { TakenRow } from './TakenRow.ts'

/** A press, and the page as it was just before. */
export interface Press {
  /** Nothing for a step that presses nothing, such as an arrow key, after which anything may show. */
  readonly element: SnapshotElement | undefined
  readonly reading: PageReading
  /** What opened the part of the page that the element stood in. */
  readonly opening: Opening | undefined
  /** What was entered and chosen on the way there. */
  readonly entries: readonly KnownEntry[]
  readonly taken: readonly TakenRow[]
  /** With this press. */
  readonly marked: readonly MarkedRow[]
  readonly step?: ToldStep | undefined
  readonly isConsequential: boolean
  readonly isRefused?: true
  /** With the button of the mouse that opens the menu of what it is over. */
  readonly isRightClick?: true
  /** It may have selected a row, and not opened anything for that row alone. */
  readonly maySelect: boolean
  /** Empty unless one was pressed. */
  readonly key: string
  /** It calls off what it stands in: "Cancel", "No", or the Escape key. */
  readonly leaves: boolean
  /** What the user read of it, and agreed to, before it was pressed. */
  readonly agreed: AgreedStep | undefined
  /** What its page had been opened for. */
  readonly openedThing?: OpenedThing | undefined
  /** The same, also once something has gone out for it. */
  readonly read?: AgreedStep | undefined
}

/** A part of the page that a press brought. */
export interface Opening {
  readonly press: Press
  readonly part: SnapshotElement
  /** It took the place of what the page had shown before, and isn't a menu, a dialog or a bar beside that. */
  readonly isWholePage: boolean
  /** It is there to make something new, so that nothing stood before what is entered in it. */
  readonly isForNew?: boolean
  /** The buttons of that name that were pressed while it was there: "Choose" in several rows. */
  readonly pressedAlike?: readonly SnapshotElement[]
}

/** What a press opened that an element stands in. */
export function openingIn(
  reading: PageReading,
  element: SnapshotElement,
  all: readonly Press[],
): Opening | undefined {
  const presses = besides(element, all, reading)
  const first = presses.findLastIndex(press => !press.reading.elements.has(element.ref))
  const press = presses[first]
  if (!press) return undefined
  const part = newPartAround(element, press.reading)
  if (!part) return undefined
  const isWholePage =
    !isOverPage(part, element, reading, press) || (!isInMenu(element) && isOfLink(press.element, reading))
  // What stands in a dialog hasn't opened it, and neither has what was pressed in a list that lay over it.
  const dialog = elementsAround(element).find(isDialog)
  const wasOpen = dialog !== undefined && dialog.ref !== '' && press.reading.elements.has(dialog.ref)
  const mayStay = !isInMenu(element) || wasOpen || (press.element && isInSameDialog(press.element, element))
  if (!isWholePage && mayStay && isDrawnAnew(element, reading, press.reading)) {
    // "Save" in a dialog may wait for what is entered there.
    const around = isInMenu(element) ? elementsAround(element).find(({ ref }) => ref !== '') : undefined
    return around && openingIn(reading, around, all)
  }
  // Once something is done, what shows in its page may no longer be about that: what a dialog lay over, a cell that was written in,
  // with the buttons beside it, or a lone "Confirm" of the order that "Quote" was pressed for.
  const { element: pressed } = press
  const isLeft = pressed && takesText(pressed) && !reading.elements.has(pressed.ref) && !isWholePage
  const isAlone = part === element || shownText(part) === labelOf(element)
  const isDone = press.isConsequential && !isInMenu(element)
  if (isDone && (isLeft || isAlone || openerOfClosed(press, reading))) return undefined
  const mayChange = press.isConsequential || isEntering(press.element) || openerOfClosed(press, reading)
  if (mayChange && isBarToSave(part, element)) return undefined
  // A menu that is there after a press beside it was opened by that one, also if it is the same as before.
  const inside = new Set([part, ...elementsIn(part)].map(({ ref }) => ref))
  // What one writes in stays there meanwhile, unless the same button was pressed for another thing.
  const isWritten = elementsIn(part).some(isEditable)
  const head = headOf(part)
  const isBeside = ({ element: pressed, isConsequential }: Press) =>
    head.some(each => each.ref === press.element?.ref)
      ? head.some(each => each.ref === pressed?.ref)
      : isWritten
        ? pressed &&
          press.element &&
          !inside.has(pressed.ref) &&
          plainNameOf(pressed) === plainNameOf(press.element)
        : !isConsequential && (!pressed || !inside.has(pressed.ref))
  const later = isWholePage ? undefined : presses.slice(first + 1).findLast(isBeside)
  const last = later ?? press
  const isAlike = ({ element: pressed }: Press) =>
    pressed && last.element && !inside.has(pressed.ref) && plainNameOf(pressed) === plainNameOf(last.element)
  const alike = isWholePage || isWritten || isInMenu(element) ? [] : presses.slice(first).filter(isAlike)
  const shown = all[all.indexOf(last) + 1]?.reading ?? reading
  return {
    press: last,
    part,
    isWholePage,
    // Once something new is made, its page has buttons for others.
    isForNew: !(isWholePage && last.isConsequential) && isForNew(last, part, shown),
    pressedAlike: alike.flatMap(each => each.element ?? []),
  }
}

/** The menu of what was clicked before it, also where its page had it ready, only out of sight. */
export function menuOf(element: SnapshotElement, presses: readonly Press[]): Opening | undefined {
  const part = elementsAround(element).findLast(({ role }) => role === 'list' || role === 'menu')
  const isInside = (each: SnapshotElement | undefined) =>
    each !== undefined && [each, ...elementsAround(each)].some(({ ref }) => ref === part?.ref)
  // An entry may open others beside it.
  const last = presses.findLast(press => !isInside(press.element))
  return part && last?.isRightClick && last.element ? { press: last, part, isWholePage: false } : undefined
}

/** What unfolds a part, right above it, and so nothing else does. */
function headOf({ parent, ref }: SnapshotElement): readonly SnapshotElement[] {
  const beside = parent?.content.filter(each => typeof each !== 'string') ?? []
  const above = beside[beside.findIndex(each => each.ref === ref) - 1]
  return above?.flags.includes('expanded') ? [above, ...elementsIn(above)] : []
}

/** The presses but for those in dialogs that were open over an element for a while, and those that had opened them. */
function besides(
  { ref }: SnapshotElement,
  presses: readonly Press[],
  reading: PageReading,
): readonly Press[] {
  let left = presses
  const others: Press[] = []
  for (let last = left.at(-1); last; last = left.at(-1)) {
    const opener = openerOfClosed(last, reading)
    const isOver = opener?.reading.elements.has(ref) === true
    if (!isOver) others.unshift(last)
    left = isOver ? pressesBefore(left, opener) : left.slice(0, -1)
  }
  return others
}

/** What had opened the dialog or the menu that a press stood in, if that is closed by now, with all that it stood over. */
export function openerOfClosed({ element, opening, leaves }: Press, now: PageReading): Press | undefined {
  // What has a "Cancel" may be a mere box.
  if (!element || !opening || opening.isWholePage || !(leaves || isInMenu(element))) return undefined
  const isThere = [opening.part, ...elementsIn(opening.part)].some(({ ref }) => now.elements.has(ref))
  return isThere ? undefined : (openerOfClosed(opening.press, now) ?? opening.press)
}

/** What opened the part of the page that something stands in, from the nearest outward. */
export function openersOf({ opening }: { readonly opening?: Opening | undefined }): readonly Press[] {
  return opening ? [opening.press, ...openersOf(opening.press)] : []
}

/** The presses before one of them, or none where that is long ago. */
export function pressesBefore(presses: readonly Press[], { reading }: Press): readonly Press[] {
  const at = presses.findLastIndex(press => press.reading === reading)
  return presses.slice(0, Math.max(0, at))
}

/** As many presses lie between a thing and the last word on it. */
export const MAX_PRESSES = 12

/** Each press holds a whole page, and on many a page one leads to the next without end. */
export function withoutRest({ press, ...opening }: Opening, levels = MAX_PRESSES): Opening {
  const goesOn = levels > 0 && !opening.isWholePage
  const before = goesOn && press.opening ? withoutRest(press.opening, levels - 1) : undefined
  return { ...opening, press: { ...press, opening: before } }
}

/** The widest part around an element that holds nothing that was there before. Outlines leave out a box around a single one. */
function newPartAround(element: SnapshotElement, { elements }: PageReading): SnapshotElement | undefined {
  const isKnown = ({ ref }: SnapshotElement) => elements.has(ref)
  let part: SnapshotElement | undefined
  for (const each of [element, ...elementsAround(element)]) {
    if (!each.parent || isKnown(each) || elementsIn(each).some(isKnown)) break
    part = each
  }
  return part
}

/**
 * What a link leads to is another page, whatever of the page before stays around it. One with a sign such as "#rename", to which the
 * page didn't go, is a button.
 */
function isOfLink(element: SnapshotElement | undefined, { address }: PageReading): boolean {
  const link = element && [element, ...elementsAround(element)].find(({ role }) => role === 'link')
  const isLeftAside = link?.url?.startsWith('#') && !address.endsWith(link.url)
  return link !== undefined && !isButton(link) && !isLeftAside
}

function isOverPage(
  part: SnapshotElement,
  element: SnapshotElement,
  now: PageReading,
  { element: pressed, reading: before }: Press,
): boolean {
  if (isInMenu(element)) return true
  if (isDialog(part)) return false
  // What a dialog had hidden comes back with other references.
  const isBack = pressed && isInMenu(pressed) && now.address === before.address
  if (isBack && elementsIn(part).length < now.elements.size / 2) return true
  const refs = [...before.elements.keys()]
  const left = refs.filter(ref => now.elements.has(ref))
  return left.length > refs.length / 2
}

/** Many a page draws its buttons anew, or changes what stands on them, and they do what they did. */
function isDrawnAnew(element: SnapshotElement, now: PageReading, before: PageReading): boolean {
  const elapsed = now.readAt - before.readAt
  const place = element.parent?.ref
  const isSame = (other: SnapshotElement) =>
    other.role === element.role &&
    !now.elements.has(other.ref) &&
    ((place && other.parent?.ref === place) || isSameMeanwhile(labelOf(other), labelOf(element), elapsed))
  // Those that couldn't be pressed have no reference.
  return elementsIn(before.root).some(isSame)
}

/** "Save" and "Cancel" that only show once a form has been changed belong to that, and not to what was changed last. */
function isBarToSave(part: SnapshotElement, element: SnapshotElement): boolean {
  const isButton = (each: SnapshotElement) => isAction(each) || enclosingAction(each) !== undefined
  const others = [part, ...elementsIn(part)].filter(each => !isButton(each))
  const isSilent = others.every(
    ({ name, content }) => !name && content.every(each => typeof each !== 'string'),
  )
  return isSilent && !isInMenu(element) && savesEntries(labelOf(element))
}

function isEntering(element: SnapshotElement | undefined): boolean {
  return element !== undefined && (isField(element) || isOnOrOff(element) || element.role === 'option')
}
