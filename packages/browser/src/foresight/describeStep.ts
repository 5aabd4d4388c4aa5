import type { ApprovalDetail } from '@velmora/core/types'
import { consequenceOfLabel } from '../consequence/classifyActivation.ts'
import { suggestingField } from '../consequence/decidedAtOnce.ts'
import { isEditable, isSearchField, isTicked, labelOf } from '../consequence/fields.ts'
import { isHarmlessName } from '../consequence/isHarmlessName.ts'
import { isAddress } from '../consequence/linkAddress.ts'
import { normalizeLabel } from '../consequence/phrases.ts'
import {
  FIELD_ROLES,
  isAction,
  isOnOrOff,
  type SnapshotElement,
  shownText,
  withoutIcons,
} from '../session/ariaSnapshot.ts'
import type { KnownEntry } from '../session/Entries.ts'
import { countedIn, type MarkedRow } from '../session/MarkedRow.ts'
import type { PageReading } from '../session/PageReading.ts'
import type { Opening, Press, PressChain } from '../session/PressChain.ts'
import { isSaidBy, rowAround, rowText } from '../session/rows.ts'
import { elementsAround, elementsIn, isQuestion, isSentence } from '../session/surroundings.ts'
import type { TakenRow } from '../session/TakenRow.ts'
import { isTool } from './controls.ts'
import { describeMove } from './describeMove.ts'
import { aside, detail } from './detail.ts'
import { earlierEntries, isAmong } from './earlierEntries.ts'
import { contentOf, isDataCell, isFieldInList, isHidden, labelOfBox, labelOfField } from './fieldContent.ts'
import { formAround, isOfOtherForm, isOfSameForm } from './formAround.ts'
import {
  ALSO_SELECTED,
  belongsTo,
  deedOf,
  hasTitle,
  labelOfThing,
  leadingTo,
  NEXT_TO,
  openerOf,
  SAYS,
} from './openedFrom.ts'
import { type OwnPart, ownPart } from './ownPart.ts'
import { atGlance, BETWEEN, hasSum, isTotal, lastTotals, shortened } from './ownWords.ts'
import { dialogTitle, menuOf, nameOfLinkHere, openIn, titleOf } from './pageTitle.ts'
import { isInSelectedRow, selectedAround, selectedBeside } from './selectedRows.ts'
import { isChanged, isOn, sentBoxes } from './sentBoxes.ts'
import { type SentFields, sentFields } from './sentFields.ts'
import { thingInPath } from './thingInPath.ts'
import { totalOf } from './totalOf.ts'
import { isVague, saysNothing, UNNAMED } from './unnamed.ts'

/** What a question is about. */
export interface AskedStep {
  /** What it presses, if anything. */
  readonly pressed: SnapshotElement | undefined
  readonly isPurchase: boolean
  /** A key that is pressed in a field sends what stands there; other steps put something else into it. */
  readonly isKey: boolean
  /** It only opened a menu, which sends nothing. What counts is the thing that the menu is for. */
  readonly opensMenu?: boolean
  /** Where what is pressed is dropped, if anywhere. */
  readonly onto?: SnapshotElement | undefined
  /** What opened the part of the page that it stands in. */
  readonly opening?: Opening | undefined
  /** Gives the last that was pressed of a kind, as it was then. */
  readonly lastPressed?: PressChain['lastPressed']
  /** What was entered and chosen on the way to it. */
  readonly entries?: readonly KnownEntry[]
  /** Presses like "Delete" that the page has done nothing for yet. */
  readonly putOff?: readonly Press[]
  /** What was pressed on the way to it, and doesn't show what it changed. */
  readonly unseen?: readonly SnapshotElement[]
  /** The rows that were taken out of forms on the way to it. */
  readonly taken?: readonly TakenRow[]
  /** The rows that may be selected, though nothing but their looks tells it. */
  readonly marked?: readonly MarkedRow[]
  /** The files that the page was given on the way to it. */
  readonly uploaded?: readonly string[]
}

type Details = readonly ApprovalDetail[]

/**
 * What a step would send, do with which one, to whom and for how much: the part of the page that its button belongs to, as
 * the page shows it, with what was entered and selected there. It begins with the thing, and ends with what else the page
 * says.
 */
export function describeStep(asked: AskedStep, reading: PageReading): Details {
  const { pressed, onto, opensMenu } = asked
  if (!pressed) return []
  // The list may stand anywhere in the page's code.
  const field = pressed.role === 'option' ? suggestingField(pressed) : undefined
  if (field) return describeStep({ ...asked, pressed: field, opening: undefined }, reading)
  const scene = sceneOf({ ...asked, pressed }, reading)
  const { part, sent, led, selected, title } = scene
  if (onto) return describeMove(pressed, onto, rowIn(scene))
  const own = thingIn(scene)
  const given = givenIn(scene)
  const words = saysMore(scene) ? wordsOf(scene) : []
  const isTitled = ({ value }: ApprovalDetail) => value.replaceAll(BETWEEN, ' ').includes(title)
  // The page behind a dialog has a name of its own.
  const isBehind = part.kind === 'dialog' && led.some(({ label }) => label === 'Page')
  const above = part.kind === 'dialog' ? '' : thingInPath(title, reading)
  const whole = [above, title].filter(Boolean).join(' » ')
  const page = [...words, ...led].some(isTitled) ? [] : detail(isBehind ? 'Dialog' : 'Page', whole)
  const told = [...own, ...given, ...sent.standing, ...words, ...page]
  // A dialog that says what it is about leaves no doubt.
  const isSaid = ({ label }: ApprovalDetail) =>
    (label === SAYS && words.length > 0) || (label === ALSO_SELECTED && namesThing(part))
  const before = notIn(told, led).filter(each => !isSaid(each))
  const inFields = new Set([...sent.entered, ...sent.standing])
  // What folds may not be read.
  const others = [...before, ...told].filter(each => isPlain(each) && !inFields.has(each))
  const earlier = earlierEntries(sent.others, reading, others)

  const isNamed = [...before, ...own, ...given, ...sent.standing, ...earlier].length > 0
  // What stands on its tab names many a page that has no heading.
  const name = title || isNamed || opensMenu ? page : detail('Page', reading.title)
  const isForm = part.kind === 'form' || (part.kind === 'dialog' && !asksIn(part))
  const hasThing = [...selected, ...before, ...rowIn(scene)].length > 0 || namesThing(part)
  // What a dialog was opened for tells more than the page behind it.
  const isPageFirst = !hasThing || part.isAlone || (isForm && before.every(({ label }) => label === NEXT_TO))
  const thing = [...before.filter(isPlain), ...own]
  // What was chosen before may tell what a number means.
  const entered = [...earlier.filter(isPlain), ...given]
  return [
    ...deedIn(scene),
    ...dialogIn(scene),
    ...hintOf(pressed, reading.hints),
    ...(isPageFirst ? name : []),
    ...(thing.length > 0 ? [] : pageBehind(scene)),
    // Beside a list, what is to be done with the selected may be chosen there: "Move to bin".
    ...(isForm && selected.length > 0 && sent.hasNew ? [...entered, ...thing] : [...thing, ...entered]),
    ...words.filter(isPlain),
    ...(isPageFirst ? [] : name),
    ...aside(sent.standing),
    ...[...earlier, ...words, ...before].filter(each => !isPlain(each)),
    ...(isNamed || !saysNothing(part, reading.root) ? [] : [UNNAMED]),
  ]
}

function isPlain({ folds }: ApprovalDetail): boolean {
  return !folds
}

/** What a question is drawn from. */
interface Scene {
  readonly asked: AskedStep & { readonly pressed: SnapshotElement }
  readonly reading: PageReading
  readonly part: OwnPart
  /** What can be ticked or switched on, and goes with the step. */
  readonly boxes: readonly SnapshotElement[]
  readonly sent: SentFields
  /** The rows that were taken out of its form. */
  readonly taken: readonly string[]
  /** What the presses before it tell of the thing. */
  readonly led: Details
  /** Whether a row or a press before tells the thing. */
  readonly hasThing: boolean
  readonly selected: Details
  readonly title: string
}

function sceneOf(asked: Scene['asked'], reading: PageReading): Scene {
  const { pressed, isPurchase, opening, entries = [] } = asked
  const counts = fieldsSentBy(asked)
  const way = opening ? leadingTo(opening, describeStep).filter(each => each !== UNNAMED) : []
  const opened = opening && belongsTo(opening, way) ? opening.part : undefined
  const isFilled = (field: SnapshotElement) => counts(field) && contentOf(field) !== ''
  const part = ownPart(pressed, { isFilled, isPurchase, opened })
  const isSent = (field: SnapshotElement) => counts(field) && !isOfOtherForm(field, pressed)
  const inForm = part.kind === 'section' ? [] : part.elements.filter(isSent)
  const fields = inForm.filter(field => FIELD_ROLES.has(field.role) && !isFieldInList(field))
  const isDone = part.kind === 'row' || part.kind === 'dialog' || part.beside !== undefined
  // Of a page without forms, only what was changed there tells what is saved.
  const others = isDone
    ? []
    : [...reading.elements.values()].filter(each => isOnOrOff(each) && isChanged(each))
  const boxes = [...new Set([...inForm.filter(isOnOrOff), ...others.filter(isSent)])]
  const taken = takenFor(asked, part)
  const found = sentFields(fields, entries, reading, taken.length > 0 || boxes.some(isChanged))
  // Around what the step itself enters, they only stand there.
  const isBeside = isEntering(asked) && !found.hasNew
  const sent = isBeside ? { ...found, entered: [], standing: [...found.entered, ...found.standing] } : found
  // The nearest comes first: only where that says nothing, another page is about what led to it.
  const isSilent = part.lines.length === 0 && sent.entered.length === 0
  const isRow = part.kind === 'row' && part.lines.length > 0
  const led = isRow || (opening?.isWholePage && !isSilent) ? [] : way
  const hasThing = isRow || led.some(({ label }) => label !== 'Selected')
  // What only its looks show to be selected has nothing to do with a form.
  const countsLooks = !isPurchase && part.kind !== 'form'
  const selected = hasThing
    ? []
    : detail(
        'Selected',
        selectedAround(pressed, countsLooks) || countedIn(labelOf(pressed), asked.marked ?? []),
      )
  // A menu may stand anywhere in the page's code.
  const opener = opened && opening && !hasTitle(opened) ? openerOf(opening) : undefined
  const titleAt = (element: SnapshotElement) => titleOf(element, reading.title)
  const title =
    titleAt(opener || (part.kind === 'form' && fields[0]) || pressed) ||
    titleAt(pressed) ||
    nameOfLinkHere(reading)
  return { asked, reading, part, boxes, sent, taken, led, hasThing, selected, title }
}

/** Whether a step itself writes, chooses or ticks something. */
function isEntering(asked: Scene['asked']): boolean {
  return !asked.isKey && (FIELD_ROLES.has(asked.pressed.role) || listOf(asked) !== undefined)
}

/** What is disabled isn't sent, such as the number of a list's page, and a link sends nothing that stands in fields. */
function fieldsSentBy(asked: Scene['asked']): (field: SnapshotElement) => boolean {
  const { pressed, isKey, opensMenu } = asked
  const { role, url } = pressed
  const list = listOf(asked)
  const around = new Set(elementsAround(pressed))
  if (opensMenu || (role === 'link' && url !== null && isAddress(url))) return () => false
  return field =>
    !isHidden(field) &&
    !isTool(field) &&
    !field.flags.includes('disabled') &&
    (isKey || field !== pressed) &&
    field.ref !== list?.ref &&
    (pressed.role !== 'option' || !around.has(field)) &&
    !isSearchField(field)
}

/** "Refund", where the dialog that it brought only asks whether one is sure. */
function deedIn({ asked, part, led }: Scene): Details {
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

/** What a dialog is called that stands before a page, of which the card names the title. "OK" alone says nothing. */
function dialogIn({ asked: { pressed }, part, title }: Scene): Details {
  if (part.kind !== 'dialog' || asksIn(part)) return []
  const name = dialogTitle(pressed)
  return isSaidBy(`${title} ${labelOf(pressed)}`, name) ? [] : detail('Dialog', name)
}

/** The page that a dialog with a name of its own was opened on, such as the order that is given to somebody else. */
function pageBehind({ asked: { opening }, reading, part, title }: Scene): Details {
  if (part.kind !== 'dialog' || !opening || opening.isWholePage) return []
  const opener = openerOf(opening)
  const behind = opener ? titleOf(opener, reading.title) : ''
  return behind === title ? [] : detail('Opened on', behind)
}

/** "With selected…" */
const OPENS_MORE = /(?:…|\.{3})$/

function rowIn({ asked, part }: Scene): Details {
  const { thing, row } = part
  if (!thing) return []
  return detail(labelOfThing(thing), (row && nameBefore(row, asked)) || shortened(part.lines))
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
  return before ? rowText(before, pressed) : ''
}

/** With its content, a row's reference changes, too. */
function isAtPlaceOf(row: SnapshotElement, other: SnapshotElement): boolean {
  const placeOf = (each: SnapshotElement) => each.parent?.content.indexOf(each)
  return row.parent?.ref === other.parent?.ref && placeOf(row) === placeOf(other)
}

function isWrittenIn(row: SnapshotElement): boolean {
  return [...elementsIn(row)].some(isEditable)
}

/** What the step is done to, as far as its own part of the page shows it. */
function thingIn(scene: Scene): Details {
  const { asked, part, selected, title } = scene
  const { pressed } = asked
  return [
    ...detail('Menu', menuOf(pressed)),
    ...detail('From now on', stateAfter(asked)),
    ...replacedBy(asked),
    ...rowIn(scene),
    // A row's own button is about that row, whatever is selected.
    ...(part.row && !isTicked(pressed) ? detail(ALSO_SELECTED, selectedBeside(part.row)) : []),
    ...selected,
    ...detail(SAYS, (part.above ?? []).join('\n')),
    ...detail('Place', placeOf(asked)),
    ...detail(NEXT_TO, part.beside === title ? '' : atGlance(part.beside ?? '')),
    ...detail('Open now', openNow(scene)),
    ...standingAround(scene),
  ]
}

/** Enough to tell one thing from others. */
const MAX_STANDING = 2

/** What a link in a form is about, such as "Delete" below what one edits: its fields say it, though it sends none of them. */
function standingAround({ asked, reading, part, hasThing, selected }: Scene): Details {
  const { pressed, opensMenu, entries = [] } = asked
  if (part.kind !== 'section' || pressed.role !== 'link' || opensMenu || hasThing || selected.length > 0)
    return []
  // What is chosen there fits many things.
  const isStanding = (field: SnapshotElement) =>
    isEditable(field) &&
    field.role !== 'combobox' &&
    !isHidden(field) &&
    !isTool(field) &&
    !isSearchField(field) &&
    contentOf(field) !== ''
  const form = isTool(pressed) ? undefined : formAround(pressed, isStanding)
  const fields = form ? [...elementsIn(form)].filter(isStanding) : []
  const { entered, standing } = sentFields(fields, entries, reading, false)
  return [
    ...standing,
    ...entered.filter(({ value }) => !entries.some(entry => isAmong([value], entry.value))),
  ]
    .filter(({ value }) => !value.includes('\n'))
    .slice(0, MAX_STANDING)
}

/** What a press makes of a box or a switch. */
function stateAfter({ pressed, isKey }: Scene['asked']): string {
  const { role, flags } = pressed
  if (isKey || (role !== 'checkbox' && role !== 'switch')) return ''
  const [on, off] = role === 'switch' ? ['on', 'off'] : ['ticked', 'not ticked']
  return flags.includes('checked') ? off : on
}

/** What stands in the field that a step writes or chooses in. Often it is the name of the thing: "Rent", in a list of payments. */
function replacedBy(asked: Scene['asked']): Details {
  const { pressed, isKey, entries = [] } = asked
  const isNew = ({ ref }: SnapshotElement) => entries.some(entry => entry.ref === ref)
  const list = listOf(asked)
  if (list) {
    const chosen = isNew(list) ? '' : contentOf(list)
    return detail('Chosen so far', [labelOfField(list), chosen].filter(Boolean).join(': '))
  }
  return isKey || !isEditable(pressed) || isNew(pressed)
    ? []
    : detail('Instead of', atGlance(contentOf(pressed)))
}

/** The field that an entry of a list is chosen for. */
function listOf({ pressed, opening }: Scene['asked']): SnapshotElement | undefined {
  if (pressed.role !== 'option') return undefined
  const opener = opening?.press.element
  const isList = (each: SnapshotElement | undefined) => each?.role === 'combobox'
  return isList(opener) ? opener : [...elementsAround(pressed)].find(isList)
}

/** What a cell is called, or a field of a table that has no name itself: "Groceries: Planned". */
function placeOf({ pressed, isKey }: AskedStep & { readonly pressed: SnapshotElement }): string {
  if (isDataCell(pressed)) return labelOfBox(pressed)
  return !isKey && isEditable(pressed) && !pressed.name ? labelOfField(pressed) : ''
}

function openNow({ reading, part, hasThing, selected, title }: Scene): string {
  if (hasThing || selected.length > 0) return ''
  const folder = part.kind === 'section' ? openIn(reading.root, 'treeitem') : ''
  return folder || (title ? '' : openIn(reading.root, 'tab'))
}

/** What was entered and chosen for the step, and what it costs. */
function givenIn(scene: Scene): Details {
  const { asked, reading, part, boxes, sent, taken, selected } = scene
  const { pressed, isPurchase, opensMenu } = asked
  const isRow = part.kind === 'row'
  const isPriced =
    part.lines.some(isRow ? hasSum : isTotal) ||
    sent.entered.some(({ label, value }) => isTotal(`${label}: ${value}`))
  // With rows selected, a tick that was taken away only chose among them.
  // A setting of a dialog stands in a row of its own, too.
  const isSetting = part.kind === 'dialog' && selected.length === 0
  const isTold = (box: SnapshotElement) =>
    isRow || isSetting || !(isOn(box) ? isInSelectedRow(box) : selected.length > 0)
  const sentOnes = sentBoxes(boxes.filter(isTold), sent.hasNew)
  const ticked = isEntering(asked) ? aside(sentOnes) : sentOnes
  const isOfList = ({ parent }: SnapshotElement) => parent === pressed.parent && listOf(asked) !== undefined
  const choices = part.elements.filter(each => !isOfList(each))
  const showsChoice = part.kind !== 'section' && !opensMenu
  return [
    ...(isPurchase && !isPriced
      ? detail('The page’s total', totalOf(reading.root, pressed, part.lines))
      : []),
    ...putOffIn(scene),
    ...detail('Taken out', taken.join('\n')),
    // The fields may have held the same before.
    ...(!sent.hasNew && boxes.some(isChanged) ? [...ticked, ...sent.entered] : [...sent.entered, ...ticked]),
    ...(showsChoice ? detail('Chosen', chosenIn(choices, reading.chosen).join(', ')) : []),
    ...detail('Files', reading.files.join(', ')),
    ...detail('Uploaded', uploadedFor(scene).join(', ')),
  ]
}

/** Many a page takes a file at once, and only lists it until the rest is sent. It may be taken out there again. */
function uploadedFor({ asked: { uploaded = [], opensMenu }, part, reading }: Scene): readonly string[] {
  if (uploaded.length === 0 || opensMenu || part.kind === 'row') return []
  const shown = [...reading.elements.values()].flatMap(each => [labelOf(each), each.text]).join('\n')
  return uploaded.filter(file => !reading.files.includes(file) && shown.includes(file))
}

/** What a page may do only now that it is saved, each with its thing. */
function putOffIn({ asked, part }: Scene): Details {
  const { putOff = [], unseen = [], opening, opensMenu, pressed } = asked
  if (opensMenu) return []
  const leading = new Set<SnapshotElement | undefined>([pressed])
  for (let each = opening; each; each = each.press.opening) leading.add(each.press.element)
  const lines = putOff.flatMap(({ element, reading, opening, entries }) => {
    if (!element || leading.has(element)) return []
    const step = { pressed: element, isPurchase: false, isKey: false, opening, entries }
    const [thing] = describeStep(step, reading).filter(({ label }) => !['Page', 'Hint', SAYS].includes(label))
    return [labelOf(element), ...(thing?.value.split('\n').slice(0, 1) ?? [])].join(': ')
  })
  const isTold = (element: SnapshotElement) => putOff.some(press => press.element?.ref === element.ref)
  const drawn = unseen.filter(each => each !== pressed && !isTold(each)).map(labelOf)
  const told = detail(
    'Pressed before',
    [...lines, ...(drawn.length > 0 ? [drawn.join(', ')] : [])].join('\n'),
  )
  return part.kind === 'form' || part.kind === 'section' ? told : aside(told)
}

function takenFor({ pressed, taken = [], opensMenu }: Scene['asked'], part: OwnPart): readonly string[] {
  if (opensMenu) return []
  const isHere = (list: string) => part.kind === 'form' && part.elements.some(({ ref }) => ref === list)
  return taken
    .filter(({ field, list }) => isOfSameForm(field, pressed) || isHere(list))
    .map(({ told }) => told)
}

/** Whether the page says anything there that has to do with the step, and isn't told yet. */
function saysMore(scene: Scene): boolean {
  const { asked, part, selected, title } = scene
  const { pressed, isPurchase, opensMenu } = asked
  if (part.kind === 'row' || labelOf(pressed).includes(shortened(part.lines))) return false
  // Of a whole page, its title or what is open there tells what a menu is for.
  if (opensMenu && (openNow(scene) !== '' || isSaidBy(part.lines[0] ?? '', title))) return false
  return part.kind !== 'section' || selected.length === 0 || isPurchase
}

/** What a button says while the mouse rests on it. Some tell the keys that press it, too. */
function hintOf(pressed: SnapshotElement, hints: PageReading['hints']): Details {
  const hint = (hints.get(pressed.ref) ?? '').replace(/\[[^[\]]*\]/g, '').trim()
  return labelOf(pressed).includes(hint) ? [] : detail('Hint', hint)
}

/** More lines aren't taken in at once. */
const MAX_SEEN = 8
/** "Delete all of them?" says nothing without what stands above it. */
const MAX_LISTED = 20

const MAX_PRICED = 3

/** What the page says there: first what it asks, or what it costs. Its title is told by itself, unless that asks, too. */
function wordsOf({ asked, part, sent, title }: Scene): Details {
  const { pressed, isPurchase } = asked
  const said = [labelOf(pressed), ...sent.entered.map(({ value }) => value)].join('\n')
  const isAsked = asksIn(part)
  const isForm = !isPurchase && (part.kind === 'form' || (part.kind === 'dialog' && !isAsked))
  // What parts a form says nothing: "Details", "Status".
  const names = isAsked ? [] : [title, dialogTitle(pressed)]
  const isTelling = (line: string) => !names.includes(line) && !(isForm && isHarmlessName(line))
  const lines = (isForm ? [...new Set(part.lines)] : part.lines).filter(isTelling)
  const first = isPurchase ? lastTotals(lines) : lines.filter(each => isAsked && isQuestion(each))
  const label = isPurchase ? 'The page’s total' : 'The page asks'
  // "Visible to: everyone" comes before what is only called something.
  const ordered = isForm ? lines.toSorted((a, b) => Number(hasValue(b)) - Number(hasValue(a))) : lines
  if (first.length === 0) {
    // What is cancelled or paid back in a dialog is told with its price.
    const priced = part.kind === 'dialog' && !hasSum(said) ? ordered.filter(hasSum).slice(0, MAX_PRICED) : []
    const rest = ordered.filter(line => !priced.includes(line))
    return [...detail(SAYS, shortened(priced)), ...aside(detail(SAYS, shortened(rest)))]
  }
  const max = isAsked && first.every(isVague) ? MAX_LISTED : MAX_SEEN
  const rest = lines.filter(line => !first.includes(line))
  const isFirstEnough = namesThing(part) && rest.some(isSentence)
  if (lines.length <= max && !isFirstEnough) return detail(isPurchase ? SAYS : label, shortened(lines))
  return [...detail(label, shortened(first)), ...aside(detail(SAYS, shortened(rest)))]
}

/** Whether a dialog asks something. In one with several fields to write in, a question only says what they are for. */
function asksIn({ kind, lines, elements }: OwnPart): boolean {
  const written = elements.filter(
    each => FIELD_ROLES.has(each.role) && !isTicked(each) && !isFieldInList(each),
  )
  return kind === 'dialog' && written.length < 2 && lines.some(isQuestion)
}

/** Whether a dialog's question tells the thing by itself: "Delete the payment to Tom (50 €)?" */
function namesThing(part: OwnPart): boolean {
  return asksIn(part) && part.lines.some(line => isQuestion(line) && !isVague(line))
}

function hasValue(line: string): boolean {
  return /[:：]\s*\S|\d/.test(line)
}

/** What was told before and isn't told now, line by line. */
function notIn(told: Details, before: Details): Details {
  const isNew = (line: string) => !told.some(({ value }) => value.includes(line.replace(/^[^:]*: /, '')))
  return before.flatMap(each => {
    const lines = each.value.split('\n').filter(isNew)
    return lines.length > 0 ? [{ ...each, value: lines.join('\n') }] : []
  })
}

/** Buttons and lists that a page draws itself, as they look when they are chosen. */
function chosenIn(elements: OwnPart['elements'], looks: readonly string[]): readonly string[] {
  const isChosen = (element: SnapshotElement) => {
    const { role, flags } = element
    if ([element, ...elementsAround(element)].some(each => FIELD_ROLES.has(each.role))) return false
    if (['pressed', 'selected', 'checked'].some(flag => flags.includes(flag)))
      return role !== 'tab' && role !== 'row' && !isOnOrOff(element)
    return isAction(element) && looks.includes(labelOf(element).replace(/\s+/g, ' '))
  }
  return elements.filter(isChosen).map(element => withoutIcons(labelOf(element) || shownText(element, 80)))
}
