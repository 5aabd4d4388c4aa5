import type { AgreedStep, ReadThings } from '../consequence/asksNoMore.ts'
import type { SentForm } from '../consequence/deletesSent.ts'
import { labelOf, plainNameOf } from '../consequence/fields.ts'
import { savesEntries } from '../consequence/isSaving.ts'
import { leadsOn } from '../consequence/leadsOn.ts'
import { agreedBefore, leadsTo } from './agreedBefore.ts'
import { BoxStates } from './BoxStates.ts'
import { BroughtTexts } from './BroughtTexts.ts'
import { calledOff } from './calledOff.ts'
import { callsOff } from './callsOff.ts'
import { addedBy, textsGone } from './changedTexts.ts'
import { choiceOf } from './choiceOf.ts'
import { choosesView } from './choosesView.ts'
import { Entries, type KnownEntry, type ToldStep } from './Entries.ts'
import type { Entry } from './Entry.ts'
import { EntryPlaces } from './EntryPlaces.ts'
import { followFields, leavePage } from './followFields.ts'
import { isElsewhere } from './goneEntries.ts'
import { isButton } from './isButton.ts'
import { isBelow, isInSameDialog, isOfSameDialog } from './isOfSameDialog.ts'
import { lastPlaceIn } from './lastPlace.ts'
import { leaveClosed } from './leaveClosed.ts'
import type { MarkedRow } from './MarkedRow.ts'
import { MarkedRows } from './MarkedRows.ts'
import { noteChoices } from './noteChoices.ts'
import { type OpenedThing, openedBy } from './OpenedThing.ts'
import {
  MAX_PRESSES,
  menuOf,
  type Opening,
  openersOf,
  openingIn,
  type Press,
  withoutRest,
} from './Opening.ts'
import { isIdle, type OpenCell, openCellIn } from './openCell.ts'
import type { PageReading } from './PageReading.ts'
import { isDrawnAnew, type PageTurn, turnTo } from './PageTurn.ts'
import { isTab, type SnapshotElement } from './SnapshotElement.ts'
import { isOfSignIn, secretsOn, signInOn } from './signIn.ts'
import type { TakenRow } from './TakenRow.ts'
import { TakenRows } from './TakenRows.ts'
import { takesAlong } from './takesAlong.ts'
import { Unsent } from './Unsent.ts'

interface PressKind {
  /** The step, as a question tells it. */
  readonly step?: ToldStep
  readonly isConsequential?: boolean
  readonly isPlainClick?: boolean
  readonly isRightClick?: boolean
  readonly key?: string
  readonly agreed?: AgreedStep | undefined
}

/**
 * The presses that led to what the page shows. What a press opens belongs to what was pressed, until something that the user
 * agreed to was sent, or another document is opened.
 */
export class PressChain {
  readonly entered = new Entries()
  #presses: readonly Press[] = []
  /** Earlier ones on the same page that entered what still waits: nothing else may know its field. */
  #entering: readonly Press[] = []
  /** The one that brought the document. */
  #way: Press | undefined
  #seen: PageReading | undefined
  #isSeenSince = false
  #unsent = new Unsent()
  #marked = new MarkedRows()
  #taken = new TakenRows()
  #boxes = new BoxStates()
  #texts = new BroughtTexts()
  #openedThing: OpenedThing | undefined
  readonly #places = new EntryPlaces()

  press(
    element: SnapshotElement | undefined,
    reading: PageReading,
    {
      step,
      isConsequential = false,
      isPlainClick = false,
      isRightClick = false,
      key = '',
      agreed,
    }: PressKind = {},
  ): void {
    this.see(reading)
    const opening = element && this.openingOf(element, reading)
    this.#boxes.press(element)
    this.#marked.press(element)
    const press: Press = {
      element,
      reading,
      opening: opening && withoutRest(opening),
      entries: this.entries(),
      taken: this.taken(),
      marked: this.marked(),
      step,
      isConsequential,
      ...(isRightClick && { isRightClick }),
      maySelect: isPlainClick && element !== undefined && !isButton(element),
      key,
      leaves: ESCAPE.test(key) || (element !== undefined && callsOff(element, opening)),
      agreed,
      openedThing: this.#openedThing,
      read: agreed,
    }
    const presses = [...this.#presses, press]
    const isWaiting = ({ step }: Press) => step && press.entries.some(entry => entry.step === step)
    this.#entering = [...this.#entering, ...presses.slice(0, -MAX_PRESSES)]
      .filter(isWaiting)
      .slice(-MAX_PRESSES)
    this.#presses = presses.slice(-MAX_PRESSES)
    this.#unsent.press(press)
    this.#isSeenSince = false
    if (element && leadsOn(labelOf(element))) this.entered.pass()
    const choice = element && choiceOf(element, opening)
    if (choice) this.enter([choice], step)
  }

  /** The page as it is now. Whatever shows another thing begins a new chain. */
  see(reading: PageReading): void {
    const [before, last] = [this.#seen, this.last()]
    this.#seen = reading
    this.#isSeenSince = true
    if (before === reading) return
    const turn = before && turnTo(reading, before, last)
    if (turn) this.#follow(turn)
    this.#boxes.see(reading, last, turn !== undefined && (turn.isSameForm || !turn.isOther))
    this.#boxes.forgetClosed(reading, this.entries())
  }

  #follow(turn: PageTurn): void {
    const { now, last, isOther, isLeftBehind } = turn
    followFields(this.entered, turn)
    this.#boxes.noteFilled(turn, this.entries())
    this.#marked.see(turn)
    this.#taken.see(turn)
    this.#texts.see(turn)
    this.#openedThing = openedBy(turn, this.#openedThing)
    if (isOther) this.#way = last
    if (isLeftBehind) {
      this.#entering = []
      this.#unsent = new Unsent()
      this.#presses = isOther ? [] : this.#presses.slice(-1)
    }
    leavePage(this.entered, turn)
    this.#leaveSignIn(turn)
    leaveClosed(this.entered, turn, this.#presses)
    if (last?.leaves) this.#callOff(turn)
    else if (last && !last.isConsequential) this.#noteChanged(last, turn)
    // What is there again tells by itself how it stands.
    this.entered.leave(({ box, ref }) => box !== undefined && now.elements.has(ref))
  }

  #leaveSignIn({ now, last }: PageTurn): void {
    if (!last || secretsOn(now).length > 0) return
    this.entered.leave(isOfSignIn(this.entries(), last.reading))
    // A password may also be asked for before something is deleted.
    const isForDeed = openersOf(last).some(({ isConsequential }) => !isConsequential)
    if (last.isConsequential && signInOn(last.reading) && !isForDeed) this.#presses = []
  }

  /** What was entered and pressed in a dialog or a form goes with it, and so does the press that had opened it. */
  #callOff(turn: PageTurn): void {
    const called = calledOff(turn, this.#presses)
    if (!called) return
    this.entered.leave(called.isLeft)
    this.#taken.leave(called.isLeft)
    this.#unsent.drop(called.isOver)
  }

  /** Notes what the page changed for a press, or took along with what it hid. */
  #noteChanged({ element, reading, step, isRefused }: Press, turn: PageTurn): void {
    if (!element) return
    noteChoices(this.entered, turn)
    const added = addedBy(element, reading, turn.now)
    if (added) this.enter([added], step)
    const known = this.entries().map(({ ref }) => ref)
    const texts = isTab(element) ? textsGone(turn, this.unsent) : []
    const gone = [
      ...(takesAlong(turn) ? this.#boxes.goneIn(turn) : []),
      ...texts.filter(({ ref }) => !known.includes(ref)),
    ]
    this.entered.add(gone.map(entry => ({ ...entry, step, ...(isRefused && { answer: 'no' }) })))
  }

  enter(entries: readonly KnownEntry[], step?: ToldStep): void {
    const seen = this.#seen
    const fieldOf = ({ ref }: Entry) => seen?.elements.get(ref)
    const openingOf = (element: SnapshotElement) => seen && this.openingOf(element, seen)
    // A field that the page drew anew still holds what was entered there before.
    const isAnew = (known: KnownEntry) =>
      entries.some(entry => {
        const field = fieldOf(entry)
        const holds = entry.label === known.label && field?.text === known.value
        return entry.ref === known.ref || (holds && seen !== undefined && !isElsewhere(known, field, seen))
      })
    // What nobody agreed to is as new as what takes its place.
    const firstIn = (entry: Entry) =>
      this.entries().find(
        ({ ref, label, value, answer }) =>
          (ref === entry.ref || (label === entry.label && value === entry.before)) && answer !== 'yes',
      ) ?? entry
    const known = entries.flatMap(entry => {
      const field = fieldOf(entry)
      if (field && choosesView(field, openingOf(field))) return []
      const place = field ? this.#places.placeOf(field, openingOf) : { around: [] }
      return { ...entry, before: firstIn(entry).before, ...place, address: seen?.address, step }
    })
    this.entered.leave(isAnew)
    // An empty text only counts in the place of another.
    this.entered.add(known.filter(({ value, before }) => value.trim() || before))
  }

  upload(files: readonly string[]): void {
    this.#unsent.upload(files)
  }

  /** The page never felt the last press, such as one that a dialog kept away. */
  takeBack(step: ToldStep): void {
    const last = this.last()
    if (last?.step !== step) return
    this.#presses = this.#presses.slice(0, -1)
    this.#unsent.drop(press => press === last)
    // As a second press would.
    this.#marked.press(last.element)
    this.entered.leave(entry => entry.isChoice === true && entry.step === step)
    this.#isSeenSince = true
  }

  /** An address is opened, whatever was pressed before. What was entered goes with its page. */
  leave(): void {
    if (this.#seen) this.press(undefined, this.#seen, { key: 'Escape' })
  }

  /** The page asks about a step, or wants to send something for it, and the user decides about that. */
  asksAbout(step: ToldStep | undefined): void {
    const isMeant = (press: Press) => press.step === step
    this.#unsent.drop(isMeant)
    this.#marked.unmark(this.#presses.filter(isMeant).flatMap(({ element }) => element ?? []))
  }

  /** The user said "no" to what the page wanted to send for a step. */
  refuse(step: ToldStep): void {
    this.#presses = this.#presses.map(press => (press.step === step ? { ...press, isRefused: true } : press))
    // However its page writes down what the step itself entered.
    this.entered.answer('no', entry => entry.step === step)
  }

  /** The last press turned out to have consequences, which the user has read of and agreed to. */
  askedAbout(told: ReadThings = { things: [] }): void {
    const last = this.last()
    if (!last) return
    this.#changeLast({ isConsequential: true, read: { name: last.step?.name ?? '', ...told } })
    this.#taken.asksAbout(last.element)
  }

  /** Something goes out for the last press. What its page asks after that, the user has yet to read. */
  goesOut(form: SentForm): void {
    const { read } = this.last() ?? {}
    if (read) this.#changeLast({ agreed: undefined, read: { ...read, sent: [...(read.sent ?? []), form] } })
  }

  #changeLast(change: Partial<Press>): void {
    this.#presses = this.#presses.map((press, index, { length }) =>
      index === length - 1 ? { ...press, ...change } : press,
    )
  }

  /**
   * Something that the user agreed to went out, and these entries and boxes with it. Its page may ask once more before it
   * does it.
   */
  sent(
    isMeant: (entry: KnownEntry) => boolean = () => true,
    isBoxMeant: (box: SnapshotElement) => boolean = () => true,
  ): void {
    const last = this.last()
    const pressed = last?.element
    const saves = pressed !== undefined && savesEntries(plainNameOf(pressed))
    // A dialog may have opened another, such as one for a date.
    const places = (entry: KnownEntry) =>
      openersOf(this.pressOf(entry) ?? {}).flatMap(({ element }) => element ?? [])
    const isOf = (entry: KnownEntry, element: SnapshotElement) =>
      isOfSameDialog(entry, element) || places(entry).some(opener => isInSameDialog(opener, element))
    const isAlong = (entry: KnownEntry) =>
      pressed !== undefined &&
      entry.isShown === true &&
      (entry.ref === pressed.ref || (saves && isOf(entry, pressed)))
    const isWaiting = (box: SnapshotElement | undefined) => last !== undefined && isBelow(box, last)
    this.entered.noteSent(
      entry => !entry.isLeft && !isWaiting(entry.box) && (isMeant(entry) || isAlong(entry)),
    )
    this.#unsent = new Unsent()
    this.#taken.sent(isMeant)
    this.#marked.sent(last, this.#isSeenSince ? this.#seen : undefined)
    this.#boxes.sent(box => box.ref !== pressed?.ref && isBoxMeant(box) && !isWaiting(box))
    this.settleBox()
  }

  /** The box that was pressed last has taken effect by itself. */
  settleBox(): void {
    this.#boxes.settle(this.last()?.element)
  }

  /** The page has asked once more, and was answered. Whatever is pressed next is another deed, also if it is the same button. */
  endAgreement(): void {
    const isOver = (press: Press): Press =>
      press.read ? { ...press, agreed: undefined, read: undefined } : press
    this.#presses = this.#presses.map(isOver)
    this.#way = this.#way && isOver(this.#way)
  }

  forget(): void {
    this.#presses = []
    this.#entering = []
    this.#way = undefined
    this.#seen = undefined
    this.#unsent = new Unsent()
    this.#marked = new MarkedRows()
    this.#taken = new TakenRows()
    this.#boxes = new BoxStates()
    this.#texts = new BroughtTexts()
    this.#openedThing = undefined
    this.entered.leave()
  }

  get presses(): readonly Press[] {
    return this.#presses
  }

  /** The last press. A dialog of the browser's own asks about it. */
  last(): Press | undefined {
    return this.#presses.at(-1)
  }

  /** The last that was pressed of a kind, as it was then. */
  lastPressed(isMeant: (element: SnapshotElement) => boolean): SnapshotElement | undefined {
    return this.#presses.findLast(({ element }) => element && isMeant(element))?.element
  }

  /** The last press but for those of an element itself. */
  pressBefore({ ref }: SnapshotElement): Press | undefined {
    return this.#presses.findLast(({ element }) => element?.ref !== ref) ?? this.#way
  }

  /** The press that entered something, or took it along, unless that is long ago. */
  pressOf({ step }: Pick<KnownEntry, 'step'>): Press | undefined {
    return step && [...this.#entering, ...this.#presses].findLast(press => press.step === step)
  }

  /** What a press opened that an element stands in. */
  openingOf(element: SnapshotElement, reading: PageReading): Opening | undefined {
    return openingIn(reading, element, this.#presses) ?? menuOf(element, this.#presses)
  }

  /** What the page was opened for. */
  get openedThing(): OpenedThing | undefined {
    return this.#openedThing
  }

  /** The field in a row that a page saves as soon as it is left, if one writes there. */
  openCellIn(reading: PageReading): OpenCell | undefined {
    return openCellIn(reading, this.#presses, this.entered.all)
  }

  /** Whether the last press only made a field of a cell, or was the Escape key, and left no cell that was changed. */
  get isIdle(): boolean {
    return isIdle(this.#presses, this.entered.all, this.#seen)
  }

  /** What was pressed last on the way that at most unfolds, such as the folder that a file goes to. */
  lastPlace(): SnapshotElement | undefined {
    return lastPlaceIn(this.#presses, this.#seen)
  }

  /** What the user agreed to with the last press, as long as nobody has seen what came of it. */
  get justAgreed(): AgreedStep | undefined {
    return this.#isSeenSince ? undefined : this.last()?.agreed
  }

  /** What the user agreed to with the press that brought the part of the page which an element stands in, and with no other since. */
  agreedBefore(element: SnapshotElement, reading: PageReading): AgreedStep | undefined {
    return agreedBefore(element, this.openingOf(element, reading)?.press, this.#presses)
  }

  /** What the user agreed to with the link that led to this very page, if nothing else was pressed there. */
  agreedOnWay(element: SnapshotElement, reading: PageReading): AgreedStep | undefined {
    const press = this.pressBefore(element)
    return press && press === this.#way && leadsTo(press, reading) ? press.read : undefined
  }

  /** What was typed or chosen on the way to what the page shows, and hasn't gone out itself. */
  entries(): readonly KnownEntry[] {
    return this.entered.waiting
  }

  /** The page as it was before each press that nothing was sent for since. */
  get unsent(): readonly PageReading[] {
    return this.#unsent.readings
  }

  /** The files that the page was given, and that nothing was sent with since. */
  uploaded(): readonly string[] {
    return this.#unsent.files
  }

  /** Presses like "Delete" for which the page sent nothing: it may do that once it is saved. */
  putOff(): readonly Press[] {
    return this.#unsent.putOff(this.#seen)
  }

  /** What was pressed and shows no change. */
  unseen(): readonly SnapshotElement[] {
    return this.#unsent.unseen(this.#seen)
  }

  /** The rows whose boxes were pressed, and may be selected. */
  marked(): readonly MarkedRow[] {
    return this.#marked.all
  }

  /** The rows that presses took out of a form which hasn't gone out yet. */
  taken(): readonly TakenRow[] {
    return this.#taken.all
  }

  /** The boxes that the page unticked by itself for what was entered beside them, by their references. */
  get unticked(): ReadonlySet<string> {
    return this.#boxes.unticked
  }

  /** The boxes of a document that tell how they stood before anybody changed them; nothing if it is a new one. */
  boxesOn(document: string, title = ''): ReadonlyMap<string, SnapshotElement> | undefined {
    const seen = this.#seen
    const isSame =
      seen?.document === document || (seen && isDrawnAnew({ document, title }, seen, this.last()))
    return isSame ? this.#boxes.all : undefined
  }

  /** What stood in the texts of a page before anybody changed them. */
  firstTextsIn(reading: PageReading): PageReading['firstTexts'] {
    return this.#texts.firstIn(reading)
  }

  /** What brought the texts of a document that no field held before, such as "Recover draft". */
  bringerOf(reading: PageReading): SnapshotElement | undefined {
    return this.#texts.bringerOf(reading)
  }
}

const ESCAPE = /^esc(?:ape)?$/i
