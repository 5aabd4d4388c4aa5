import type { ApprovalDetail } from '@velmora/core/types'
import { withoutDrawnSigns } from '../consequence/drawnWords.ts'
import { isEditable, isTicked, labelOf, takesText } from '../consequence/fields.ts'
import { addsThing, makesNew } from '../consequence/makesNew.ts'
import type { KnownEntry } from '../session/Entries.ts'
import { isMenu } from '../session/isMenu.ts'
import { isInSameDialog } from '../session/isOfSameDialog.ts'
import { countedIn } from '../session/MarkedRow.ts'
import type { Opening, Press } from '../session/Opening.ts'
import { questionAround } from '../session/partsAround.ts'
import { BETWEEN, isSaidBy } from '../session/rowText.ts'
import { isField, isTab, type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog, pageAround } from '../session/surroundings.ts'
import { chipsBeside } from './chipsBeside.ts'
import { columnAbove } from './columnAbove.ts'
import { aside, type Details, detail } from './detail.ts'
import { dialogTitle } from './dialogTitle.ts'
import { EARLIER } from './earlierEntries.ts'
import { contentOf } from './fieldContent.ts'
import { labelOfField } from './fieldLabel.ts'
import { DRAWN } from './iconOf.ts'
import { underneath } from './nameOfOpened.ts'
import type { Describe } from './Scene.ts'
import { isSelectedRow, selectedAround, selectedBeside } from './selectedRows.ts'
import { hasSum } from './sums.ts'
import { namedIn } from './thingInPath.ts'
import { thingOf } from './thingOf.ts'

/**
 * What a menu, a dialog or a bar belongs to: the row or the name that was pressed to open it, through whatever was opened on
 * the way, or else the rows that were selected. What the user was asked about already is told again as a whole.
 */
export function leadingTo(
  { press, part, isForNew, pressedAlike = [] }: Opening,
  describe: Describe,
): Details {
  const { element, reading, opening, entries, marked, isConsequential, isRightClick, maySelect } = press
  const { openedThing } = press
  // Nobody knows of what opens by itself, or by an arrow key.
  if (!element) return []
  const asked = { pressed: element, isPurchase: false, isKey: false, opening, entries, marked, openedThing }
  const isBox = marked.some(({ box }) => box === element.ref)
  // "2 payments" opens a menu for them, or stands in the bar that the last box brought.
  const counted = countedIn(isBox ? shownText(part, 200) || labelOf(part) : labelOf(element), marked)
  if (counted) return detail('Selected', counted)
  if (isConsequential) {
    const told = describe(asked, reading).filter(({ label }) => label !== 'Hint')
    // What was entered before that and hasn't gone out is told anew.
    const isAbout = ({ label }: ApprovalDetail) => ![SAYS, 'Page', EARLIER].includes(label)
    if (told.some(isAbout)) return told.filter(isAbout)
    // "Ben wants to share Songs. Add it?"
    const isShort = ({ value }: ApprovalDetail) => value.split('\n').length <= MAX_SAID
    return told.map(each => (isShort(each) ? { label: each.label, value: each.value } : each))
  }
  // A bar that comes with what is selected works on all of it.
  const selectedNow = maySelect && !elementsIn(part).some(isSelectedRow) ? selectedAround(part, true) : ''
  const selects = isTicked(element) || (selectedNow !== '' && selectedNow !== selectedAround(element, true))
  // What was chosen in a list that opened is told as such.
  const isChoice = element.role === 'option' && opening !== undefined
  // What closed a dialog goes on with what stood there, also where nobody changed that.
  const sums = sumsIn(element, part, entries)
  // "Reconcile" in the dialog of "Reconcile" says what is done.
  const label = labelOf(element)
  const opener = opening && elementsAround(element).some(isDialog) ? opening.press.element : undefined
  if (sums.length > 0 || (label && opener && labelOf(opener) === label)) {
    const before = opening ? leadingTo(opening, describe) : []
    return [...before.filter(({ value }) => value !== label), ...sums]
  }
  // A tab shows another part of the same.
  const isPart = isTab(element) && opening !== undefined && !opening.isWholePage
  const found = selects || isChoice || isPart ? undefined : thingOf(element)
  const chips = found?.row ? [] : chipsBeside(element)
  if (chips.length > 0) return detail(NEXT_TO, chips.join('\n'))
  // "Settings" in the menu of a thing is none itself.
  const isEntry = opening !== undefined && !opening.isWholePage && isPlain(opening.part)
  const owner = isEntry && found && !found.row ? leadingTo(opening, describe) : []
  if (owner.length > 0) return owner
  // "From file" below "Add objects" is a way to do that.
  const menu = element.role === 'menuitem' && !opening?.isWholePage ? opening?.press.element : undefined
  const added = menu ? labelOf(menu) : ''
  if (addsThing(added)) return detail('Menu', underneath(added, labelOf(element)))
  if (isPlace(element, part)) return []
  // A dialog that is called like its button says what is done, and not to what.
  const [inside = part] = elementsIn(part)
  const isDeed = !found?.row && dialogTitle(inside) === labelOf(element)
  const thing = isDeed ? undefined : found
  const [name = ''] = thing?.details[0]?.value.split(BETWEEN) ?? []
  // A part that shows its name is about that one alone.
  const isOfOne = !thing || pressedAlike.length < 2 || isSaidBy(shownText(part, 2_000), name)
  const chosen = isOfOne ? [] : chosenBy(pressedAlike)
  if (chosen.length > 0) return detail('Selected', chosen.join('\n'))
  // What a menu does, it does with what its button belongs to.
  const isOfMenu = !selects && isPlain(part)
  // "Sales" opens the menu of what is selected in a list, or open, on the tab "Sales".
  if (thing && !(isOfMenu && isOnTab(element))) {
    const beside = thing.row ? detail(ALSO_SELECTED, selectedBeside(thing.row)) : []
    return [...thing.details, ...(thing.row ? detail('Place', placeOf(element)) : []), ...beside]
  }
  if (isRightClick && labelOf(element)) return detail('Which one', labelOf(element))
  if (opening && !opening.isWholePage && !selects) return leadingTo(opening, describe)
  // "Mia's phone wants to connect. Add it?" tells more than a form does of which another tab is open.
  const question = isForNew && !isOfMenu ? detail('The page asks', questionAround(element)) : []
  if (question.length > 0) return question
  const rows = selectedAround(selects ? part : element, true)
  // In a page's own menu, the place where one is looks selected, too.
  const areTicked = selects || selectedAround(element, false) !== ''
  const place = areTicked ? undefined : namedIn(reading.address).find(value => isSaidBy(rows, value))
  const around = place ? detail(OPEN_NOW, place) : detail('Selected', rows)
  const selected = makesNew(element) ? aside(around) : around
  if (selects || selected.length > 0) return selected
  const told = describe({ ...asked, entries: [], opensMenu: true }, reading)
  // Of what a dialog is about, the sum beside its button tells the most.
  const isAbout = ({ label, value }: ApprovalDetail) =>
    isOfMenu ? !['Hint', DRAWN].includes(label) : label === NEXT_TO && hasSum(value)
  const about = told.filter(isAbout)
  return about.length > 0 ? about : (thing?.details ?? [])
}

/** The sums that the fields of a dialog proposed which a button has closed. */
function sumsIn(button: SnapshotElement, opened: SnapshotElement, entries: readonly KnownEntry[]): Details {
  const dialog = elementsAround(button).find(isDialog)
  if (!dialog || isInSameDialog(button, opened)) return []
  const isEntered = ({ ref }: SnapshotElement) => entries.some(entry => entry.ref === ref)
  const fields = elementsIn(dialog).filter(
    each => takesText(each) && hasSum(contentOf(each)) && !isEntered(each),
  )
  return fields.flatMap(field => detail(labelOfField(field), contentOf(field)))
}

/** In which column a button of a row stands, if that tells more than the row does: of which month, or of which sum. */
function placeOf(button: SnapshotElement): string {
  const [column, label] = [columnAbove(button), labelOf(button)]
  if (column && hasSum(label)) return [column, label].join(BETWEEN)
  return column.includes(BETWEEN) ? column : ''
}

/** Whether a button is called like a tab of its page. */
function isOnTab(element: SnapshotElement): boolean {
  const label = labelOf(element)
  return elementsIn(pageAround(element)).some(
    each => isTab(each) && [each, ...elementsIn(each)].some(part => labelOf(part) === label),
  )
}

/** Whether an entry of a menu leads to a page of its name, such as "Devices", which is no thing. */
function isPlace(element: SnapshotElement, part: SnapshotElement): boolean {
  const heading = [part, ...elementsIn(part)].find(({ role }) => role === 'heading')
  return element.role === 'menuitem' && heading !== undefined && labelOf(heading) === labelOf(element)
}

/** As many lines as are read at a glance. */
const MAX_SAID = 3

export const PRESSED = 'Pressed'

/** What was pressed to bring a question, which may ask no more than whether one is sure. */
export function deedOf({ element }: Press): Details {
  const name = element && !isEditable(element) ? withoutDrawnSigns(labelOf(element)) : ''
  return detail(PRESSED, name)
}

/** What was pressed to open it on the part of the page that has a title, through whatever was opened on the way. */
export function openerOf({ press }: Opening): SnapshotElement | undefined {
  const { element, opening } = press
  return opening && !opening.isWholePage && !hasTitle(opening.part) ? openerOf(opening) : element
}

export function hasTitle(part: SnapshotElement): boolean {
  return [part, ...elementsIn(part)].some(({ role }) => role === 'heading')
}

/** Whether a part of the page is about what opened it, and not about what stands around it. */
export function belongsTo({ isWholePage, part }: Opening, before: Details): boolean {
  return !isWholePage && (before.length > 0 || isPlain(part))
}

/** Whether it is a menu, and no dialog or form. */
function isPlain(part: SnapshotElement): boolean {
  return ![part, ...elementsAround(part), ...elementsIn(part)].some(
    each => (isDialog(each) && !isMenu(each)) || isField(each),
  )
}

/** What a tile says of its thing beside the name: "Off", "Locked". A press often turns that round. */
export const SHOWS = 'Shows now'

/** The tab or folder that shows, which may be one of many things. */
export const OPEN_NOW = 'Open now'

/** A button in one of several selected rows may work on that row, or on all of them. */
export const ALSO_SELECTED = 'May be meant, too'

export const SAYS = 'The page says'

const SEEN = ['Which one', 'In the row of', 'Next to', 'Part of', 'Selected', SHOWS, ALSO_SELECTED, SAYS].map(
  label => `${label}: `,
)

/** Whether a line of a card tells what the page shows, and not what was entered there. */
export function isSeen(line: string): boolean {
  return SEEN.some(start => line.startsWith(start))
}

/** What stands right beside a button, of a page that says much. */
export const NEXT_TO = 'Next to'

/** A bar that stays while the same button is pressed in one row after the other works on all of them, unless it was pressed again. */
function chosenBy(buttons: readonly SnapshotElement[]): readonly string[] {
  const things = buttons.map(each => thingOf(each)?.details[0]?.value ?? '')
  const isOdd = (thing: string) => things.filter(each => each === thing).length % 2 === 1
  return [...new Set(things)].filter(thing => thing && isOdd(thing))
}
