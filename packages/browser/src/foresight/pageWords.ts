import type { ApprovalDetail } from '@velmora/core/types'
import { consequenceOfLabel } from '../consequence/classifyActivation.ts'
import { headingsIn, isEditable, labelOf } from '../consequence/fields.ts'
import { isHarmlessName } from '../consequence/isHarmlessName.ts'
import { normalizeLabel } from '../consequence/phrases.ts'
import { ASSURES } from '../consequence/words/index.ts'
import { isQuestion, isSentence } from '../session/isQuestion.ts'
import { listAnnounced } from '../session/questionPages.ts'
import { BETWEEN, isSaidBy, OPENS_MORE } from '../session/rowText.ts'
import { isField, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, partsIn } from '../session/surroundings.ts'
import { captionBeside, captionOf } from './captionOf.ts'
import { aside, type Details, detail } from './detail.ts'
import { dialogTitle } from './dialogTitle.ts'
import { isFieldInList } from './fieldContent.ts'
import { namedByLink } from './namedByLink.ts'
import { nameOfOpened, underneath } from './nameOfOpened.ts'
import { openBeside } from './openBeside.ts'
import { deedOf, openerOf, SAYS } from './openedFrom.ts'
import type { OwnPart } from './ownPart.ts'
import { titleOf } from './pageTitle.ts'
import { isEntering, type Scene } from './Scene.ts'
import { atGlance, MAX_ASIDE, shortened } from './shortened.ts'
import { nameInFields } from './standingFields.ts'
import { hasSum, isTotal, lastTotals } from './sums.ts'
import { isVague } from './unnamed.ts'

/** Whether the page says anything there that has to do with the step, and isn't told yet. */
export function saysMore({ asked, part, selected, title, hasThing }: Scene): boolean {
  const { pressed, isPurchase, opensMenu } = asked
  // Of a whole page, its title tells what a menu is for.
  const isMenuOfPage = opensMenu === true && isSaidBy(part.lines[0] ?? '', title)
  if (part.kind === 'row' || isMenuOfPage) return false
  // What was opened for a thing shows all that is known of it.
  const isNamed = hasThing || selected.length > 0 || isEditable(pressed)
  return part.kind !== 'section' || !isNamed || isPurchase
}

/** More lines aren't taken in at once. */
const MAX_SEEN = 8

/** "Delete all of them?" says nothing without what stands above it. */
const MAX_LISTED = 20

const MAX_PRICED = 3

/** What the page says there: first what it asks, or what it costs. Its title is told by itself, unless that asks, too. */
export function pageWords({ asked, part, sent, title, led }: Scene): Details {
  const { pressed, isPurchase } = asked
  const said = [labelOf(pressed), ...sent.entered.map(({ value }) => value)].join('\n')
  const isAsked = asksIn(part)
  const isForm = !isPurchase && (part.kind === 'form' || (part.kind === 'dialog' && !isAsked))
  // What parts a form says nothing: "Details", "Status".
  const heads = [title, dialogTitle(pressed)]
  const names = isAsked ? [] : [...heads, headAbove(pressed, part, title)]
  const caption = captionOf(part, pressed)
  const isCaption = (line: string) => caption !== '' && line.replaceAll(BETWEEN, ' ').startsWith(caption)
  const parting = isForm ? headingsIn(part.elements) : new Set<string>()
  const isTelling = (line: string) =>
    !names.includes(line) && !parting.has(line) && !(isForm && isHarmlessName(line)) && !isCaption(line)
  const lines = (isForm ? [...new Set(part.lines)] : part.lines).filter(isTelling)
  const first = isPurchase ? lastTotals(lines) : lines.filter(each => isAsked && isQuestion(each))
  const label = isPurchase ? 'The page’s total' : 'The page asks'
  // "Visible to: everyone" comes before what is only called something.
  const ordered = isForm ? lines.toSorted((a, b) => Number(hasValue(b)) - Number(hasValue(a))) : lines
  if (first.length === 0) {
    // "Confirm" below a warning means what that says.
    if (isWarning(part, pressed) && ordered.length <= MAX_SEEN) return detail(SAYS, shortened(ordered))
    const isShort = part.kind === 'section' && lines.length <= MAX_PRICED
    // Above a list, "3 users total" only counts them.
    const isPrice = (line: string) => hasSum(line) && !(isShort && isTotal(line))
    // What is cancelled or paid back in a dialog is told with its price.
    const isPriced = (part.kind === 'dialog' || isShort) && !hasSum(said)
    // An earlier question may have been about what stands there: "Create payee".
    const isFilled = isForm && !isEntering(asked) && lines.every(line => isInOpenRow(part, line))
    const isEntered = (line: string) =>
      asked.entries?.some(({ value, shownAs = value }) => shownAs.startsWith(line))
    const priced = ordered
      .filter(line => (isFilled && !isEntered(line)) || (isPriced && isPrice(line)))
      .slice(0, MAX_PRICED)
    const rest = ordered.filter(line => !priced.includes(line))
    // "2 payees" says nothing without their names.
    const isCounted = led.some(({ value }) => /^\p{N}+ \p{L}+$/u.test(value)) && rest.length <= MAX_PRICED
    if (isCounted) return detail(SAYS, shortened([...priced, ...rest]))
    return [...detail(SAYS, shortened(priced)), ...aside(detail(SAYS, shortened(rest, MAX_ASIDE)))]
  }
  const max = isAsked && first.every(isVague) ? MAX_LISTED : MAX_SEEN
  const listed = isAsked ? listAnnounced(lines, part.elements).listed : []
  const seen = [...first, ...listed.map(atGlance)]
  const rest = lines.filter(line => !seen.includes(line) && !heads.includes(line))
  const isFirstEnough = listed.length > 0 || (namesThing(part) && rest.some(isSentence))
  if (lines.length <= max && !isFirstEnough) return detail(isPurchase ? SAYS : label, shortened(lines))
  return [...detail(label, shortened(seen)), ...aside(detail(SAYS, shortened(rest, MAX_ASIDE)))]
}

/** Whether a text stands in a cell that becomes a field when pressed, as one beside it is by now. */
function isInOpenRow({ elements }: OwnPart, text: string): boolean {
  const isBesideField = ({ parent }: SnapshotElement) =>
    parent !== null && elementsIn(parent).some(isEditable)
  return elements.some(
    each => each.flags.includes('pressed-alone') && labelOf(each) === text && isBesideField(each),
  )
}

/** Whether a button in a dialog agrees to what that says: "Confirm", or "Merge" below "Confirm merge". */
function isWarning({ kind, elements }: Scene['part'], pressed: SnapshotElement): boolean {
  const hasFields = elements.some(isField)
  const saysDeed = isSaidBy(normalizeLabel(dialogTitle(pressed)), normalizeLabel(labelOf(pressed)))
  return kind === 'dialog' && !hasFields && (ASSURES(labelOf(pressed)) || saysDeed)
}

/** "Refund", where the dialog that it brought only asks whether one is sure. */
export function deedIn({ asked, part, led }: Scene): Details {
  const { pressed, opening } = asked
  if (!opening || !asksIn(part)) return []
  const said = [labelOf(pressed), ...part.lines, ...led.map(({ value }) => value)]
  const isDeed = ({ value }: ApprovalDetail) =>
    !isHarmlessName(value) &&
    !OPENS_MORE.test(value) &&
    !said.some(line => isSaidBy(normalizeLabel(line), normalizeLabel(value)))
  // "Confirm" and "Submit" say of many things that they are done.
  const isTold = said.flatMap(consequenceOfLabel).some(({ cls }) => cls !== 'communicate')
  return isTold ? [] : deedOf(opening.press).filter(isDeed)
}

/** What a dialog or form is called, of which the card only names the page. "OK" and "Go" alone say nothing. */
export function headIn(scene: Scene): Details {
  const { part, title } = scene
  const { pressed, opening } = scene.asked
  const opener = asksIn(part) || isWarning(part, pressed) ? opening?.press.element : undefined
  const caption = opener ? captionBeside(opener) : captionOf(part, pressed, title)
  if (caption && !isSaidBy(title, caption)) return detail('Section', caption)
  if (opening?.press.isRightClick) return detail('Menu', entryAbove(pressed))
  if (part.kind === 'section' && saysMore(scene)) return detail('Section', headAbove(pressed, part, title))
  if (part.kind !== 'dialog' || asksIn(part)) return []
  const name = dialogTitle(pressed)
  return isSaidBy(`${title} ${labelOf(pressed)}`, name) ? [] : detail('Dialog', name)
}

/** Below which entry of a menu another one stands: "Category", above "Family" and "Work". */
function entryAbove(pressed: SnapshotElement): string {
  const [list, menu] = elementsAround(pressed).filter(({ role }) => role === 'list' || role === 'menu')
  const beside = menu ? partsIn(list?.parent) : []
  const above = list && beside[beside.indexOf(list) - 1]
  return above ? ([above, ...elementsIn(above)].map(labelOf).find(Boolean) ?? '') : ''
}

/** What the part of the page is called that a button stands in, if it has another name than the page. */
function headAbove(pressed: SnapshotElement, { kind, elements }: OwnPart, title: string): string {
  const [first] = elements
  const isAbove = kind === 'section' && first?.role === 'heading' && elements.includes(pressed)
  return isAbove && !isSaidBy(title, labelOf(first)) ? labelOf(first) : ''
}

/** The entry of a list that was open where a dialog was opened, such as the scene that one of its lamps is taken out of. */
export function entryBehind({ asked: { opening }, part }: Scene): Details {
  if (part.kind !== 'dialog' || !opening || opening.isWholePage) return []
  const opener = openerOf(opening)
  const title = opener ? titleOf(opener, opening.press.reading.title) : ''
  return opener ? detail('Opened on', openBeside(opener, title)) : []
}

/** The page that a dialog with a name of its own was opened on, such as the order that is given to somebody else. */
export function pageBehind({ asked, reading, part, title }: Scene): Details {
  const { opening, openedThing } = asked
  if (part.kind !== 'dialog' || !opening || opening.isWholePage) return []
  const opener = openerOf(opening)
  const behind = opener ? titleOf(opener, reading.title) : ''
  // It may have another name since it was opened.
  const above = openedThing ? namedByLink(reading) || nameOfOpened(openedThing, behind) : ''
  return [
    ...nameInFields(asked, opening.press.reading, behind),
    ...detail('Opened on', underneath(above, behind === title ? '' : behind)),
  ]
}

/** Whether a dialog asks something. In one with several fields to write in, a question only says what they are for. */
export function asksIn({ kind, lines, elements }: OwnPart): boolean {
  const written = elements.filter(each => isEditable(each) && !isFieldInList(each))
  return kind === 'dialog' && written.length < 2 && lines.some(isQuestion)
}

/** Whether a dialog's question tells the thing by itself: "Delete the payment to Tom (50 €)?" */
export function namesThing(part: OwnPart): boolean {
  return asksIn(part) && part.lines.some(line => isQuestion(line) && !isVague(line))
}

function hasValue(line: string): boolean {
  return /[:：]\s*\S|\d/.test(line)
}
