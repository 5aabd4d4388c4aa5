import type { ApprovalDetail } from '@velmora/core/types'
import { consequenceOfLabel } from '../consequence/classifyActivation.ts'
import { labelOf } from '../consequence/fields.ts'
import { savesEntries } from '../consequence/isSaving.ts'
import { addsThing, makesNew } from '../consequence/makesNew.ts'
import type { KnownEntry } from '../session/Entries.ts'
import { isOfSameDialog } from '../session/isOfSameDialog.ts'
import { countedIn, type MarkedRow } from '../session/MarkedRow.ts'
import type { OpenedThing } from '../session/OpenedThing.ts'
import { type Opening, openersOf, type Press } from '../session/Opening.ts'
import type { PageReading } from '../session/PageReading.ts'
import type { PressChain } from '../session/PressChain.ts'
import { BETWEEN, isSaidBy } from '../session/rowText.ts'
import { isAction, isChanged, isField, isOnOrOff, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog } from '../session/surroundings.ts'
import type { TakenRow } from '../session/TakenRow.ts'
import { type Choices, choicesIn } from './choicesIn.ts'
import { isTool } from './controls.ts'
import { aside, type Details, detail } from './detail.ts'
import { contentOf, isFieldInList } from './fieldContent.ts'
import { fieldsSentBy } from './fieldsSentBy.ts'
import { isOfOtherForm, isOfSameForm } from './formAround.ts'
import { belongsTo, hasTitle, leadingTo, openerOf } from './openedFrom.ts'
import { type OwnPart, ownPart } from './ownPart.ts'
import { nameOfLinkHere, sentenceAbove, titleOf } from './pageTitle.ts'
import { selectedAround } from './selectedRows.ts'
import { type SentFields, sentFields } from './sentFields.ts'
import { namedIn } from './thingInPath.ts'
import { UNNAMED } from './unnamed.ts'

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
  /** Gives the press that entered one of them. */
  readonly pressOf?: PressChain['pressOf']
  /** The page before each press that nothing was sent for since. */
  readonly unsent?: readonly PageReading[]
  /** Presses like "Delete" that the page has done nothing for yet. */
  readonly putOff?: readonly Press[]
  /** What was pressed on the way to it, and doesn't show what it changed. */
  readonly unseen?: readonly SnapshotElement[]
  /** The boxes that the page unticked by itself for what was entered beside them. */
  readonly unticked?: ReadonlySet<string>
  /** The rows that were taken out of forms on the way to it. */
  readonly taken?: readonly TakenRow[]
  /** The rows that may be selected, though nothing but their looks tells it. */
  readonly marked?: readonly MarkedRow[]
  /** What brought the texts that the page showed first, where a press did. */
  readonly bringer?: SnapshotElement | undefined
  /** What the page was opened for. */
  readonly openedThing?: OpenedThing | undefined
  /** The files that the page was given on the way to it. */
  readonly uploaded?: readonly string[]
}

export type Describe = (asked: AskedStep, reading: PageReading) => Details

/** What a question is drawn from. */
export interface Scene {
  readonly asked: AskedStep & { readonly pressed: SnapshotElement }
  readonly reading: PageReading
  /** Tells the steps before it in the same way. */
  readonly describe: Describe
  readonly part: OwnPart
  /** What can be ticked or switched on, and goes with the step. */
  readonly boxes: readonly SnapshotElement[]
  readonly choices: Choices
  readonly sent: SentFields
  /** Something was ticked, chosen, taken out or entered elsewhere for the same step. */
  readonly hasOther: boolean
  /** It deletes something, and nothing was entered for that. */
  readonly isDeleting: boolean
  /** What was entered goes out with another button than the one that is pressed. */
  readonly isForOther: boolean
  /** The rows that were taken out of its form. */
  readonly taken: readonly TakenRow[]
  /** What the presses before it tell of the thing. */
  readonly led: Details
  /** Whether a row or a press before tells the thing. */
  readonly hasThing: boolean
  readonly selected: Details
  readonly title: string
}

export function sceneOf(asked: Scene['asked'], reading: PageReading, describe: Describe): Scene {
  const { pressed, isPurchase, opening } = asked
  const counts = fieldsSentBy(asked)
  const way = opening ? leadingTo(opening, describe).filter(each => each !== UNNAMED) : []
  const opened = opening && belongsTo(opening, way) ? opening.part : undefined
  const isSent = (field: SnapshotElement) => counts(field) && !isOfOtherForm(field, pressed)
  const isFilled = (field: SnapshotElement) => isSent(field) && contentOf(field) !== ''
  const part = ownPart(pressed, { isFilled, isPurchase, opened, isRightClick: opening?.press.isRightClick })
  const inForm = part.kind === 'section' ? [] : part.elements.filter(isSent)
  const fields = inForm.filter(field => isField(field) && !isFieldInList(field))
  const changed = changedAround(asked, reading, part).filter(isSent)
  const boxes = [...new Set([...inForm.filter(isOnOrOff), ...changed])]
  const taken = takenFor(asked, part)
  const choices = choicesIn(asked, reading, part)
  // In a part of the form that unfolds for one of its things, mostly.
  const isOfForm = ({ ref }: KnownEntry) => {
    const field = part.kind === 'form' ? reading.elements.get(ref) : undefined
    return field !== undefined && !isOfOtherForm(field, pressed)
  }
  const isFilledBeside = asked.entries?.some(isOfForm) === true
  const hasOther =
    isFilledBeside ||
    taken.length > 0 ||
    reading.files.length > 0 ||
    boxes.some(isChanged) ||
    choices.hasNew ||
    // On another tab, mostly.
    asked.entries?.some(entry => isOfSameDialog(entry, pressed, opening)) === true
  const form = sentFrom(fields, asked, reading, part, hasOther)
  // The nearest comes first: only where that says nothing, another page is about what led to it.
  const isSilent = part.lines.length === 0 && form.sent.entered.length === 0 && !isFilledBeside
  return {
    asked,
    reading,
    describe,
    part,
    boxes,
    choices,
    hasOther,
    taken,
    ...form,
    ...thingBefore(asked, reading, part, opening?.isWholePage && !isSilent ? [] : way),
    title: titleFor(asked, reading, opened, part.kind === 'form' ? fields[0] : undefined, part),
  }
}

/** The boxes that were changed around a step that saves its page: where that has no forms, only they tell what is saved. */
function changedAround(
  asked: Scene['asked'],
  reading: PageReading,
  part: OwnPart,
): readonly SnapshotElement[] {
  // "Save as…" may first ask for a name, and "Add" is for something else.
  const savesPage = openersOf(asked).some(
    ({ element }) => element && saves(element) && !addsThing(labelOf(element)),
  )
  const isDone = part.kind === 'row' || (part.kind === 'dialog' && !savesPage) || part.beside !== undefined
  return isDone ? [] : [...reading.elements.values()].filter(each => isOnOrOff(each) && isChanged(each))
}

/** Which of the fields around a step it sends, and which only stand there. */
function sentFrom(
  fields: readonly SnapshotElement[],
  asked: Scene['asked'],
  reading: PageReading,
  part: OwnPart,
  hasOther: boolean,
): Pick<Scene, 'sent' | 'isDeleting' | 'isForOther'> {
  const { pressed } = asked
  const isDelete = consequenceOfLabel(labelOf(pressed)).some(({ cls }) => cls === 'delete')
  // "Save" takes along what was entered, and not "Delete" beside it.
  const isForOther = isDelete && part.elements.some(saves)
  const all = sentFields(fields, asked, reading, hasOther)
  // Beside "Move", the list of places tells nothing of "Delete", until something is chosen there.
  const isOfStep = (field: SnapshotElement) => !hasOwnButton(field, pressed)
  const isForRows = !all.hasNew && selectedAround(pressed, false) !== ''
  const found = isForRows ? sentFields(fields.filter(isOfStep), asked, reading, hasOther) : all
  // Around what the step itself enters, they only stand there.
  const isBeside = isEntering(asked) && !found.hasNew
  // What is deleted is known by the first of its fields.
  const isDeleting = isDelete && (isForOther || !found.hasNew)
  const max = isDeleting ? ENOUGH_FIELDS : found.entered.length
  const told = isBeside || (isForOther && found.hasNew) ? 0 : max
  const sent = {
    ...found,
    entered: found.entered.slice(0, told),
    standing: [...found.entered.slice(told), ...found.standing],
  }
  return { sent, isDeleting, isForOther }
}

function saves(element: SnapshotElement): boolean {
  return isAction(element) && savesEntries(labelOf(element))
}

/** What tells the thing of a step before its fields do: its row, the way that led to it, or else what is selected. */
function thingBefore(
  asked: Scene['asked'],
  reading: PageReading,
  part: OwnPart,
  way: Details,
): Pick<Scene, 'led' | 'hasThing' | 'selected'> {
  const isRow = part.kind === 'row' && part.lines.length > 0
  const led = isRow ? [] : way
  const hasThing = isRow || led.some(({ label }) => label !== 'Selected')
  const selected = hasThing ? [] : selectedFor(asked, part, reading)
  const isToldAnew = ({ label, value }: ApprovalDetail) =>
    label === 'Selected' && selected.some(now => areSameRows(value, now.value))
  return { led: led.filter(each => !isToldAnew(each)), hasThing, selected }
}

/** The rows and the like that the step works on, where nothing else tells its thing. */
function selectedFor({ pressed, opening, marked = [] }: Scene['asked'], part: OwnPart, reading: PageReading) {
  // What only its looks show to be selected has nothing to do with a form.
  const looks = part.kind === 'form' ? '' : selectedAround(pressed, true)
  // In a page's own menu, the place where one is looks selected, too.
  const isPlace = namedIn(reading.address).some(value => isSaidBy(looks, value))
  const chosen =
    selectedAround(pressed, false) || (isPlace ? '' : looks) || countedIn(labelOf(pressed), marked)
  const isOfNew = [pressed, opening?.press.element].some(each => each && makesNew(each))
  const selected = detail('Selected', chosen)
  return isOfNew ? aside(selected) : selected
}

/** What the page calls that which the step is about. */
function titleFor(
  { pressed, opening }: Scene['asked'],
  reading: PageReading,
  opened: SnapshotElement | undefined,
  field: SnapshotElement | undefined,
  part: OwnPart,
): string {
  // Once a form has been sent, another page is no longer about it.
  const isOver = opening?.press.isConsequential && opening.press.reading.address !== reading.address
  // A menu may stand anywhere in the page's code.
  const opener = opened && opening && !isOver && !hasTitle(opened) ? openerOf(opening) : undefined
  return (
    titleOf(opener ?? field ?? pressed, reading.title) ||
    titleOf(pressed, reading.title) ||
    nameOfLinkHere(reading) ||
    (part.kind === 'form' ? sentenceAbove(pressed) : '')
  )
}

/** A list may show other things of its selected rows than of the rest: "Library · 320 B · Books" for "Library · 3 May · Books". */
function areSameRows(before: string, now: string): boolean {
  const [known, rows] = [before, now].map(told => told.split('\n').map(row => row.split(BETWEEN)))
  const isKnown = (row: readonly string[]) =>
    known?.some(other => row.filter(piece => other.includes(piece)).length > row.length / 2)
  return rows?.length === known?.length && rows?.every(isKnown) === true
}

/** Whether another button stands nearer to a field than the one that is pressed. */
export function hasOwnButton(field: SnapshotElement, pressed: SnapshotElement): boolean {
  const near = elementsAround(field).find(each => elementsIn(each).some(isNamedButton))
  return near !== undefined && !elementsIn(near).includes(pressed)
}

function isNamedButton(element: SnapshotElement): boolean {
  return element.role === 'button' && !isTool(element)
}

/** Enough to tell one thing from others. */
export const ENOUGH_FIELDS = 3

/** Whether a step itself writes, chooses or ticks something. */
export function isEntering(asked: Scene['asked']): boolean {
  return !asked.isKey && (isField(asked.pressed) || listOf(asked) !== undefined)
}

/** The field that an entry of a list is chosen for. */
export function listOf({ pressed, opening }: Scene['asked']): SnapshotElement | undefined {
  if (pressed.role !== 'option') return undefined
  const opener = opening?.press.element
  const isList = (each: SnapshotElement | undefined) => each?.role === 'combobox'
  return isList(opener) ? opener : elementsAround(pressed).find(isList)
}

function takenFor({ pressed, taken = [], opensMenu }: Scene['asked'], part: OwnPart): readonly TakenRow[] {
  if (opensMenu) return []
  const own = elementsAround(pressed).filter(isDialog)
  const parts = part.kind === 'form' ? [...own, ...part.elements] : own
  const isHere = (list: string) => parts.some(({ ref }) => ref === list)
  return taken.filter(({ field, list }) => (field && isOfSameForm(field, pressed)) || isHere(list))
}
