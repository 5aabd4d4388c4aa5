import type { AgreedStep, ReadThings } from '../consequence/asksNoMore.ts'
import type { SentForm } from '../consequence/deletesSent.ts'
import { mayDrawAnew } from '../consequence/drawsFormAnew.ts'
import {
  isEditable,
  isFilterField,
  isSearchField,
  labelOf,
  plainNameOf,
  takesText,
} from '../consequence/fields.ts'
import { savesEntries } from '../consequence/isSaving.ts'
import { leadsOn } from '../consequence/leadsOn.ts'
import { needsValue } from '../consequence/needsValue.ts'
import { APPLY, GRAVE, VIEW } from '../consequence/words/index.ts'
import { callsOff } from './callsOff.ts'
import {
  addedBy,
  asItStands,
  asPressed,
  asSent,
  boxesGone,
  chosenBy,
  clearsBoxes,
  textsGone,
  turnedBy,
  untickedBy,
} from './changedStates.ts'
import { choiceOf } from './choiceOf.ts'
import { Entries, type KnownEntry, type ToldStep } from './Entries.ts'
import type { Entry } from './Entry.ts'
import {
  completedAs,
  fieldAgain,
  fieldNow,
  goneSince,
  isElsewhere,
  isGoneWith,
  wasThere,
} from './goneEntries.ts'
import { isButton } from './isButton.ts'
import { isInSameDialog, isOfSameDialog } from './isOfSameDialog.ts'
import { looksEmpty, type MarkedRow, markedAfter, namesCounted } from './MarkedRow.ts'
import { narrowsList } from './narrowsList.ts'
import { type OpenedThing, openedBy } from './OpenedThing.ts'
import {
  menuOf,
  type Opening,
  openerOfClosed,
  openersOf,
  openingIn,
  type Press,
  pressesBefore,
  withoutRest,
} from './Opening.ts'
import { type OpenCell, openCellIn } from './openCell.ts'
import { focusIn, type PageReading } from './PageReading.ts'
import { partsAround } from './partsAround.ts'
import { isAction, isOnOrOff, isTab, type SnapshotElement } from './SnapshotElement.ts'
import { isOfSignIn, secretsOn, signInOn } from './signIn.ts'
import { elementsAround, elementsIn, enclosingAction, isDialog, partsIn } from './surroundings.ts'
import { type TakenRow, takenAnew, takenBy } from './TakenRow.ts'
import { textsBroughtBack } from './textsBroughtBack.ts'

interface PressKind {
  /** The step, as a question tells it. */
  readonly step?: ToldStep
  readonly isConsequential?: boolean
  readonly isPlainClick?: boolean
  readonly isRightClick?: boolean
  readonly key?: string
  readonly agreed?: AgreedStep | undefined
}

/** As many presses lie between a thing and the last word on it. */
const MAX_PRESSES = 12

/** As far as a row reaches around the field in one of its cells. */
const MAX_IN_ROW = 4

/**
 * The presses that led to what the page shows. What a press opens belongs to what was pressed, until something that the user
 * agreed to was sent, or another document is opened.
 */
export class PressChain {
  readonly entered = new Entries()
  #presses: readonly Press[] = []
  /** Earlier ones on the same page that entered what still waits: nothing else may know its field. */
  #entering: readonly Press[] = []
  #taken: readonly TakenRow[] = []
  #marked: readonly MarkedRow[] = []
  /** Something was done to the marked rows. */
  #isChoiceOver = false
  #uploaded: readonly string[] = []
  /** Those that nothing was sent for yet. */
  #unsent: readonly Press[] = []
  #seen: PageReading | undefined
  #isSeenSince = false
  /** What stood in texts that the page has brought back as it was given them, as for "Preview". */
  #firstTexts: ReadonlyMap<string, string> = new Map()
  /** The button that brought the document, and that the user was asked about. */
  #bringer: SnapshotElement | undefined
  #openedThing: OpenedThing | undefined
  /** Where something new was last written, such as a row that a button added, by reference. */
  #newPart: string | undefined
  /** The press that brought the document. */
  #way: Press | undefined
  /** The boxes that the page unticked by itself for what was entered beside them, such as "No value". */
  #unticked: ReadonlySet<string> = new Set()
  /** What can be on or off on the page, as it was read last. */
  #boxes: ReadonlyMap<string, SnapshotElement> = new Map()

  /** The last press. A dialog of the browser's own asks about it. */
  last(): Press | undefined {
    return this.#presses.at(-1)
  }

  /** The page as it was before each of them. */
  get readings(): readonly PageReading[] {
    return this.#presses.map(({ reading }) => reading)
  }

  /** The field in a row that a page saves as soon as it is left, if one writes there. */
  openCellIn(reading: PageReading): OpenCell | undefined {
    return openCellIn(reading, this.#presses, this.entered.all)
  }

  /** Whether the step before this reading wrote in a field that is gone, and no other text has the focus. */
  hasTakenEntry(reading: PageReading): boolean {
    const { element, step } = this.#presses.findLast(each => each.reading !== reading) ?? {}
    const focused = focusIn(reading)
    return (
      element !== undefined &&
      takesText(element) &&
      step?.tool !== 'browser_press_key' &&
      !reading.elements.has(element.ref) &&
      !(focused && takesText(focused))
    )
  }

  /** The page as it was before each press that nothing was sent for since. */
  get unsent(): readonly PageReading[] {
    return this.#unsent.map(({ reading }) => reading)
  }

  /** What was typed or chosen on the way to what the page shows, and hasn't gone out itself. */
  entries(): readonly KnownEntry[] {
    return this.entered.waiting
  }

  /** Whether all of that was entered since a dialog opened, and so is lost with that, too. */
  get isOnlyInDialog(): boolean {
    const opener = this.#presses.findLastIndex(({ reading }) => !hasDialog(reading))
    const since = new Set(this.#presses.slice(opener + 1).map(({ step }) => step))
    return opener >= 0 && this.entries().every(({ step }) => step !== undefined && since.has(step))
  }

  /** What the page was opened for. */
  get openedThing(): OpenedThing | undefined {
    return this.#openedThing
  }

  /** What the user agreed to with the last press, as long as nobody has seen what came of it. */
  get justAgreed(): AgreedStep | undefined {
    return this.#isSeenSince ? undefined : this.last()?.agreed
  }

  /** Something goes out for the last press. What its page asks after that, the user has yet to read. */
  goesOut(form: SentForm): void {
    const last = this.last()
    if (!last?.read) return
    const read = { ...last.read, sent: [...(last.read.sent ?? []), form] }
    this.#presses = [...this.#presses.slice(0, -1), { ...last, agreed: undefined, read }]
  }

  /** The box that was pressed last has taken effect by itself. */
  settleBox(): void {
    const box = this.#boxes.get(this.last()?.element?.ref ?? '')
    if (box) this.#boxes = new Map([...this.#boxes, [box.ref, asSent(box)]])
  }

  /** What stood in its texts before anybody changed them. */
  firstTextsIn({ document, firstTexts }: PageReading): PageReading['firstTexts'] {
    return this.#seen?.document === document ? new Map([...firstTexts, ...this.#firstTexts]) : firstTexts
  }

  /** What brought the texts of a document that no field held before, such as "Recover draft". */
  bringerOf({ document }: PageReading): SnapshotElement | undefined {
    return this.#seen?.document === document ? this.#bringer : undefined
  }

  /** The press that entered something, or took it along, unless that is long ago. */
  pressOf({ step }: Pick<KnownEntry, 'step'>): Press | undefined {
    return step && [...this.#entering, ...this.#presses].findLast(press => press.step === step)
  }

  /** The rows whose boxes were pressed, and may be selected. */
  marked(): readonly MarkedRow[] {
    return this.#marked
  }

  /** The rows that presses took out of a form which hasn't gone out yet. */
  taken(): readonly TakenRow[] {
    return this.#taken
  }

  /** The boxes that the page unticked by itself for what was entered beside them, by their references. */
  get unticked(): ReadonlySet<string> {
    return this.#unticked
  }

  /** The files that the page was given, and that nothing was sent with since. */
  uploaded(): readonly string[] {
    return this.#uploaded
  }

  upload(files: readonly string[]): void {
    this.#uploaded = [...new Set([...this.#uploaded, ...files])]
  }

  /** Presses like "Delete" for which the page sent nothing: it may do that once it is saved. */
  putOff(): readonly Press[] {
    // In "Password", something was only written, and a row may be called by all that stands in it, such as its "Delete".
    const isGrave = ({ element }: Press) =>
      element !== undefined &&
      !isEditable(element) &&
      GRAVE(plainNameOf(element)) &&
      // What is entered for it is told by itself.
      !needsValue(plainNameOf(element)) &&
      !elementsIn(element).some(isAction)
    // The last word was said in what it opened.
    const isSettled = (press: Press) =>
      this.#unsent.some(
        other => other.opening?.press.element === press.element && (other.leaves || isGrave(other)),
      )
    const after = (press: Press) => this.#unsent[this.#unsent.indexOf(press) + 1]?.reading ?? this.#seen
    return this.#unsent.filter(
      press => isGrave(press) && !isSettled(press) && !clearsBoxes(press.reading, after(press)),
    )
  }

  /** The page has asked once more, and was answered. Whatever is pressed next is another deed, also if it is the same button. */
  endAgreement(): void {
    const isOver = (press: Press): Press =>
      press.read ? { ...press, agreed: undefined, read: undefined } : press
    this.#presses = this.#presses.map(isOver)
    this.#way = this.#way && isOver(this.#way)
  }

  /** What the user agreed to with the press that brought the part of the page which an element stands in, and with no other since. */
  agreedBefore(element: SnapshotElement, reading: PageReading): AgreedStep | undefined {
    const press = this.openingOf(element, reading)?.press
    const since = press ? this.#presses.slice(this.#presses.indexOf(press) + 1) : []
    if (!press?.agreed || !since.every(each => each.element?.ref === element.ref)) return undefined
    const { agreed, marked } = press
    const labels = openersOf(press).flatMap(opener => (opener.element ? labelOf(opener.element) : []))
    const names = labels.flatMap(label => namesCounted(label, marked))
    return { ...agreed, things: [...agreed.things, ...names] }
  }

  /** What the user agreed to with the link that led to this very page, if nothing else was pressed there. */
  agreedOnWay(element: SnapshotElement, reading: PageReading): AgreedStep | undefined {
    const press = this.pressBefore(element)
    return press && press === this.#way && leadsTo(press, reading) ? press.read : undefined
  }

  /** The last press but for those of an element itself. */
  pressBefore({ ref }: SnapshotElement): Press | undefined {
    return this.#presses.findLast(({ element }) => element?.ref !== ref) ?? this.#way
  }

  /** What was chosen from lists for a press, such as "Delete selected bookings" for "Go". */
  chosenFor({ step, entries, reading }: Press): readonly string[] {
    const isList = ({ ref }: KnownEntry) => reading.elements.get(ref)?.role === 'combobox'
    const own = this.entered.all.filter(entry => entry.step === step)
    return [...own, ...entries.filter(isList)].map(({ value }) => value)
  }

  /** What was pressed and shows no change: many a page draws its boxes so that nobody can tell whether they are ticked. */
  unseen(): readonly SnapshotElement[] {
    const silent = this.#unsent.flatMap(({ element, reading }, index) => {
      const after = this.#unsent[index + 1]?.reading ?? this.#seen
      // Many a menu opens only under the mouse.
      const isMenu = partsIn(element?.parent).some(({ role }) => role === 'list')
      return element && isDrawnAction(element) && !isMenu && after && showsSame(reading, after) ? element : []
    })
    // The second press takes back the first.
    const isOdd = ({ ref }: SnapshotElement) => silent.filter(each => each.ref === ref).length % 2 === 1
    return [...new Map(silent.filter(isOdd).map(each => [each.ref, each])).values()]
  }

  /** What was pressed last on the way that at most unfolds: many a page only colours the folder that a file goes to. */
  lastPlace(): SnapshotElement | undefined {
    const last = this.last()
    const openers = last ? [last, ...openersOf(last)].map(({ element }) => element) : []
    return this.#presses.findLast(({ element, reading }, index) => {
      const after = this.#presses[index + 1]?.reading ?? this.#seen
      return isDrawnAction(element) && !openers.includes(element) && after && unfolds(reading, after)
    })?.element
  }

  enter(entries: readonly KnownEntry[], step?: ToldStep): void {
    // A field that the page drew anew still holds what was entered there before.
    const isAnew = (known: KnownEntry) =>
      entries.some(({ ref, label }) => {
        const [seen, field] = [this.#seen, this.#seen?.elements.get(ref)]
        const holds = label === known.label && field?.text === known.value
        return ref === known.ref || (holds && seen !== undefined && !isElsewhere(known, field, seen))
      })
    const isSearched = ({ ref }: Entry) => {
      const field = this.#seen?.elements.get(ref)
      return field !== undefined && (isSearchField(field) || isFilterField(field) || this.#isForFilter(field))
    }
    // What nobody agreed to is as new as what takes its place.
    const firstIn = (entry: Entry) =>
      this.entries().find(
        ({ ref, label, value, answer }) =>
          (ref === entry.ref || (label === entry.label && value === entry.before)) && answer !== 'yes',
      ) ?? entry
    const added = entries.filter(entry => !isSearched(entry))
    const placeOf = ({ ref }: Entry) => {
      const [seen, field] = [this.#seen, this.#seen?.elements.get(ref)]
      if (!seen || !field) return { around: [] }
      const outer = elementsAround(field).filter(({ ref }) => ref !== '')
      const openings = [field, ...outer.slice(0, MAX_IN_ROW)].map(each => this.openingOf(each, seen))
      const opening = openings.find(each => each?.isForNew)
      if (opening && !opening.isWholePage) this.#newPart = opening.part.ref
      // Many a cell of a new row is a field only while one writes there.
      const isForNew = opening !== undefined || outer.some(({ ref }) => ref === this.#newPart)
      return { around: outer.map(({ ref }) => ref), isForNew }
    }
    const known = added.map(entry => ({
      ...entry,
      before: firstIn(entry).before,
      ...placeOf(entry),
      address: this.#seen?.address,
      step,
    }))
    this.entered.leave(isAnew)
    // An empty text only counts in the place of another.
    this.entered.add(known.filter(({ value, before }) => value.trim() || before))
  }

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
    const box = element && this.#boxes.get(element.ref)
    if (box) this.#boxes = new Map([...this.#boxes, [box.ref, asPressed(box)]])
    const opening = element && this.openingOf(element, reading)
    this.#marked = markedAfter(element, this.#marked)
    const press: Press = {
      element,
      reading,
      opening: opening && withoutRest(opening, MAX_PRESSES),
      entries: this.entries(),
      taken: this.#taken,
      marked: this.#marked,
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
    this.#unsent = [...this.#unsent, press].slice(-MAX_PRESSES)
    this.#isSeenSince = false
    if (isNext(element)) this.entered.pass()
    const choice = element && choiceOf(element, opening)
    if (choice) this.enter([choice], step)
  }

  /** Whether the last press only made a field of a cell, or was the Escape key, and left no cell that was changed. */
  get isIdle(): boolean {
    const press = this.last()
    if (!press || this.openCellIn(press.reading)?.isChanged) return false
    if (!press.element) return press.leaves
    const cell = this.#seen && this.openCellIn(this.#seen)
    return (
      cell?.before === press.reading && (labelOf(press.element) || press.element.text) === cell.field.text
    )
  }

  /** Whether a field stands beside "Apply" in what "Filter" opened. */
  #isForFilter(field: SnapshotElement): boolean {
    const opening = this.#seen && this.openingOf(field, this.#seen)
    const isFilter = ({ element }: Press) => element !== undefined && VIEW(plainNameOf(element))
    const [part] = [...partsAround(field)].filter(({ actions }) => actions.length > 0)
    return (
      openersOf({ opening }).some(isFilter) && part?.actions.some(each => APPLY(plainNameOf(each))) === true
    )
  }

  /** What stands in the field that the last press, such as the Escape key or a link, leaves as it was when it came. */
  leftAsItWas(isHarmless: boolean): string | undefined {
    const press = this.last()
    const { element, key = '' } = press ?? {}
    const isLeaving = element ? isHarmless || LEFT_FOR.test(element.role) : LEAVING.test(key)
    const field = isLeaving && press ? focusIn(press.reading) : undefined
    if (!field || !takesText(field) || field.ref === element?.ref) return undefined
    const first = this.#presses.find(({ reading }) => reading.elements.has(field.ref))
    return first?.reading.elements.get(field.ref)?.text === field.text ? field.text : undefined
  }

  /** The page never felt the last press, such as one that a dialog kept away. */
  takeBack(step: ToldStep): void {
    const last = this.last()
    if (last?.step !== step) return
    this.#presses = this.#presses.slice(0, -1)
    this.#unsent = this.#unsent.filter(press => press !== last)
    // As a second press would.
    this.#marked = markedAfter(last.element, this.#marked)
    this.entered.leave(entry => entry.isChoice === true && entry.step === step)
    this.#isSeenSince = true
  }

  /** An address is opened, whatever was pressed before. What was entered goes with its page. */
  leave(): void {
    if (this.#seen) this.press(undefined, this.#seen, { key: 'Escape' })
  }

  /** The page asks about a step, or wants to send something for it, and the user decides about that. */
  asksAbout(step: ToldStep | undefined): void {
    this.#unsent = this.#unsent.filter(press => press.step !== step)
    // What does something by itself, such as a drawn mark for "paid", selects no row.
    const pressed = this.#presses.filter(press => press.step === step).map(({ element }) => element?.ref)
    this.#marked = this.#marked.filter(({ box }) => !pressed.includes(box))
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
    const read = { name: last.step?.name ?? '', ...told }
    this.#presses = [...this.#presses.slice(0, -1), { ...last, isConsequential: true, read }]
    this.#taken = this.#taken.filter(({ by }) => by !== last.element?.ref)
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
    this.#unsent = []
    this.#uploaded = []
    this.#taken = this.#taken.filter(({ told, by }) => !isMeant({ label: '', value: told, ref: by }))
    this.#isChoiceOver = !this.#marked.some(({ box }) => box === this.last()?.element?.ref)
    if (this.#isSeenSince && this.#seen) this.#endChoice(this.#seen)
    const settle = (box: SnapshotElement) =>
      box.ref === pressed?.ref ? asSent(box) : isBoxMeant(box) && !isWaiting(box) ? asItStands(box) : box
    this.#boxes = new Map([...this.#boxes].map(([ref, box]) => [ref, settle(box)]))
  }

  /** What is done to the selected rows ends the choice, unless they still look so, or the page asks first and is told "Cancel". */
  #endChoice(reading: PageReading): void {
    if (this.last()?.leaves) this.#isChoiceOver = false
    if (!this.#isChoiceOver || hasDialog(reading)) return
    this.#isChoiceOver = false
    this.#marked = this.#marked.filter(({ box, wasEmpty }) => {
      const now = reading.elements.get(box)
      return wasEmpty && now !== undefined && !looksEmpty(now)
    })
  }

  /** The boxes of a document that tell how they stood before anybody changed them; nothing if it is a new one. */
  boxesOn(document: string, title = ''): ReadonlyMap<string, SnapshotElement> | undefined {
    return this.#seen?.document === document || this.#isDrawnAnew(document, title) ? this.#boxes : undefined
  }

  /** Whether a new document is the form that was there before, as the last press had it worked out. */
  #isDrawnAnew(document: string, title: string): boolean {
    const last = this.last()
    return (
      this.#seen?.title === title &&
      this.#seen.document !== document &&
      last?.element !== undefined &&
      !last.isConsequential &&
      mayDrawAnew(last.element, last.reading)
    )
  }

  /** Whether a site only answers what was sent to it with the same form, since something there is wrong. Else, it leads on. */
  #isGivenBack({ document, title, isAnswer }: PageReading): boolean {
    const last = this.last()
    const isForm = last?.read?.sent?.some(({ kind, body }) => kind === 'document' && body !== '') === true
    return isAnswer && isForm && this.#seen?.title === title && this.#seen.document !== document
  }

  /** The page as it is now. Whatever shows another thing begins a new chain. */
  see(reading: PageReading): void {
    const [before, last, boxes] = [this.#seen, this.last(), this.#boxes]
    const isSameForm = this.#isDrawnAnew(reading.document, reading.title)
    const isGivenBack = this.#isGivenBack(reading)
    this.#seen = reading
    this.#isSeenSince = true
    if (before !== reading) this.#noteBoxes(reading, isSameForm || before?.document === reading.document)
    if (!before || before === reading) return
    this.entered.follow(entry => fieldNow(entry, reading))
    this.entered.complete(entry => completedAs(entry, reading, before))
    const typed = last?.element && takesText(last.element) ? last.element : undefined
    if (last && typed && narrowsList(typed, last.reading, reading))
      this.entered.noteView(({ ref }) => ref === typed.ref)
    this.#endChoice(reading)
    const way = last ?? { element: undefined, reading: before, isConsequential: false }
    if (!isSameForm && !isGivenBack) this.#openedThing = openedBy(way, this.#openedThing, reading)
    const isOther = reading.document !== before.document
    // A dialog may have an address of its own.
    const isMeant = (last && opensAddress(last)) || ![before, reading].some(hasDialog)
    const showsOther = reading.address !== before.address && isMeant
    const isLeftBehind = isOther || showsOther
    if (isOther) {
      this.#way = last
      this.#firstTexts = textsBroughtBack(reading, before, this.#firstTexts)
      const isBringer = last?.isConsequential && last.element && isButton(last.element)
      if (this.#firstTexts.size === 0) this.#bringer = isBringer ? last.element : undefined
      this.#presses = []
    } else if (showsOther) this.#presses = this.#presses.slice(-1)
    const filled = this.entries().filter(({ step }) => step !== undefined && step === last?.step)
    const fields = [last?.element, ...filled.map(({ ref }) => before.elements.get(ref))]
    const unticked = fields.flatMap(field => (field ? untickedBy(field, before, reading) : []))
    this.#unticked = new Set([...(isOther ? [] : this.#unticked), ...unticked])
    if (isLeftBehind) {
      this.#entering = []
      const taken = isGivenBack ? (last?.taken ?? []) : isSameForm ? this.#taken : []
      this.#taken = taken.flatMap(row => takenAnew(row, reading) ?? [])
      this.#marked = []
      this.#unsent = []
      this.#uploaded = []
    }
    // What lies over the page may hide the rest.
    if (!hasDialog(reading)) this.#marked = this.#marked.filter(({ box }) => reading.elements.has(box))
    const row = last?.element && !last.isConsequential && takenBy(last.element, reading)
    if (row) this.#taken = [...this.#taken.filter(({ by }) => by !== row.by), row]
    // Many a page gives itself an address once it has saved what still stands there.
    const held = new Set<string>()
    if (isSameForm) {
      this.entered.follow(entry => {
        const field = fieldAgain(entry, reading)
        if (field) held.add(field)
        return field
      })
    }
    if (isGivenBack) {
      const wasSent = ({ ref, value, step }: KnownEntry) =>
        last?.entries.some(each => each.ref === ref && each.value === value && each.step === step) === true
      this.entered.bringBack(entry => {
        const field = wasSent(entry) ? fieldAgain(entry, reading) : undefined
        if (field) held.add(field)
        return field
      })
    }
    const isGone = ({ ref }: Entry) => (isOther ? !held.has(ref) : !reading.elements.has(ref))
    if (isLeftBehind && !isNext(last?.element)) this.entered.leave(isGone)
    if (last && secretsOn(reading).length === 0) {
      this.entered.leave(isOfSignIn(this.entries(), last.reading))
      // A password may also be asked for before something is deleted.
      const isForDeed = openersOf(last).some(({ isConsequential }) => !isConsequential)
      if (last.isConsequential && signInOn(last.reading) && !isForDeed) this.#presses = []
    }
    // What was entered in a dialog or a form goes with it when that is left, or has been agreed to.
    const isLeft = ({ ref }: Entry) => last?.reading.elements.has(ref) === true && !reading.elements.has(ref)
    const closed = last?.element && !reading.elements.has(last.element.ref) ? last.element : undefined
    const isGoneNow = isNext(last?.element) ? undefined : goneSince(this.#presses, reading)
    if (isGoneNow) this.entered.leave(isGoneNow)
    if (closed) this.entered.close(isLeft)
    // Other tabs of a dialog close with it.
    const isOfClosed = (entry: KnownEntry) =>
      last !== undefined &&
      closed !== undefined &&
      !hasDialog(reading) &&
      (isOfSameDialog(entry, closed) || isBelow(entry.box, last))
    // Of a tick or a choice, no request tells whether it went along.
    if (last?.isRefused)
      this.entered.answer('no', entry => entry.refusedAt === undefined && isOfClosed(entry))
    // One that opens again shows by itself what is left of that.
    const opened = hasDialog(before) ? [] : elementsIn(reading.root).filter(isDialog)
    this.entered.leave(entry => entry.answer === 'no' && opened.some(dialog => isOfSameDialog(entry, dialog)))
    this.#taken = this.#taken.filter(({ list }) => !opened.some(({ ref }) => ref === list))
    if (last?.leaves) this.#callOff(last, reading)
    else if (last?.isConsequential && closed) this.entered.leave(entry => isLeft(entry) || isOfClosed(entry))
    else if (last?.element && !last.isConsequential) {
      // What lies below the dialog that it opened has lost its hints, and so is called otherwise.
      if (!hasDialog(reading) || hasDialog(last.reading)) this.#noteTurned(last, last.element, reading)
      const chosen = chosenBy(last.element, last.opening, reading)
      if (chosen) this.#noteChosen(chosen, last)
      const added = addedBy(last.element, last.reading, reading)
      if (added) this.enter([added], last.step)
      const goesOn = isNext(last.element)
      const isTaken = goesOn || (!isLeftBehind && takesAlong(last.element, last.opening, reading))
      const texts = isTab(last.element) ? textsGone(this.unsent, before, reading) : []
      const isKnown = (entry: Entry) => this.entries().some(({ ref }) => ref === entry.ref)
      const gone = [
        ...(isTaken ? boxesGone(boxes, before, reading) : []),
        ...texts.filter(entry => !isKnown(entry)),
      ]
      const answer = last.isRefused && { answer: 'no' as const }
      if (gone.length > 0) this.entered.add(gone.map(entry => ({ ...entry, step: last.step, ...answer })))
    }
    // What is there again tells by itself how it stands.
    this.entered.leave(({ box, ref }) => box !== undefined && reading.elements.has(ref))
    if (!hasDialog(reading)) this.#forgetClosedBoxes()
  }

  /** A dialog may open again for another thing, unless what was ticked there has yet to go out with the page below. */
  #forgetClosedBoxes(): void {
    const waiting = new Set(this.entries().flatMap(({ box, ref }) => (box ? ref : [])))
    const isClosed = ([ref, box]: readonly [string, SnapshotElement]) =>
      !waiting.has(ref) && elementsAround(box).some(isDialog)
    this.#boxes = new Map([...this.#boxes].filter(each => !isClosed(each)))
  }

  /** What was entered and pressed in a dialog or a form goes with it, and so does the press that had opened it. */
  #callOff(last: Press, reading: PageReading): void {
    const isThere = ({ ref }: { readonly ref: string }) => reading.elements.has(ref)
    const isAsking = (each: SnapshotElement) =>
      isDialog(each) && !openersOf(last).some(({ reading }) => wasThere(each, reading))
    // "Discard the changes?"
    if (elementsIn(reading.root).some(isAsking)) return
    // The Escape key closes what has the focus.
    const element = last.element ?? focusIn(last.reading)
    const opening = last.element
      ? last.opening
      : element && openingIn(last.reading, element, this.#presses.slice(0, -1))
    const opener = openerOfClosed({ ...last, element, opening }, reading)
    const inside = opener ? this.#presses.slice(pressesBefore(this.#presses, opener).length + 1) : [last]
    const isLeft = (each: Pick<KnownEntry, 'ref' | 'around'>) =>
      !isThere(each) && inside.some(press => isGoneWith(each, press.reading, reading))
    this.entered.leave(isLeft)
    this.#taken = this.#taken.filter(({ by }) => !isLeft({ ref: by }))
    this.#unsent = this.#unsent.filter(press => {
      const isOpener = press.reading === opener?.reading
      return !isOpener && !inside.includes(press) && !(press.element && isLeft(press.element))
    })
  }

  /** It may have been chosen before, and is as it was then. */
  #noteChosen(chosen: KnownEntry, { entries, opening, step }: Press): void {
    const isKnown = ({ ref }: Entry) => ref === chosen.ref || ref === opening?.press.element?.ref
    const before = entries.find(isKnown)?.before ?? chosen.before
    this.entered.leave(isKnown)
    if (chosen.value !== before) this.entered.add([{ ...chosen, before, step }])
  }

  #noteTurned({ entries, step }: Press, pressed: SnapshotElement, reading: PageReading): void {
    const turned = turnedBy(pressed, reading)
    if (!turned || this.entries().some(({ ref, value }) => ref === turned.ref && value === turned.value))
      return
    // It may have been turned before, and back.
    const isKnown = ({ ref, before }: Entry) => ref === pressed.ref && before !== undefined
    const { before } = entries.find(isKnown) ?? turned
    this.entered.leave(isKnown)
    if (turned.value !== before) this.entered.add([{ ...turned, before, step }])
  }

  /** What doesn't show for a while, as on another tab of a form, comes back as it was. */
  #noteBoxes({ elements }: PageReading, isSamePage: boolean): void {
    const known: ReadonlyMap<string, SnapshotElement> = isSamePage ? this.#boxes : new Map()
    const last = this.last()
    // Once it has saved a form, many a page empties it.
    const isEmptied = ({ ref, flags }: SnapshotElement) =>
      last?.isConsequential === true &&
      !last.isRefused &&
      ref !== last.element?.ref &&
      known.get(ref)?.flags.includes('was-checked') === true &&
      !flags.includes('checked')
    const boxes = [...elements].filter(([, element]) => isOnOrOff(element))
    const shown = boxes.map(([ref, box]) => [ref, isEmptied(box) ? asItStands(box) : box] as const)
    this.#boxes = new Map([...known, ...shown])
  }

  forget(): void {
    this.#presses = []
    this.#entering = []
    this.#unsent = []
    this.#taken = []
    this.#marked = []
    this.#uploaded = []
    this.entered.leave()
    this.#seen = undefined
    this.#firstTexts = new Map()
    this.#bringer = undefined
    this.#openedThing = undefined
    this.#way = undefined
  }

  /** The last that was pressed of a kind, as it was then. */
  lastPressed(isMeant: (element: SnapshotElement) => boolean): SnapshotElement | undefined {
    return this.#presses.findLast(({ element }) => element && isMeant(element))?.element
  }

  /** What a press opened that an element stands in. */
  openingOf(element: SnapshotElement, reading: PageReading): Opening | undefined {
    return openingIn(reading, element, this.#presses) ?? menuOf(element, this.#presses)
  }
}

function isDrawnAction(element: SnapshotElement | undefined): boolean {
  return element?.role === 'generic' && isAction(element) && plainNameOf(element) !== ''
}

const ESCAPE = /^esc(?:ape)?$/i
const LEAVING = /^(?:esc(?:ape)?|tab)$/i

/** Whoever presses a button may have what stands in a field done, and not only leave it. */
const LEFT_FOR = /^(?:link|cell|gridcell)$/

/** Whether nothing came or went between two looks at a page. */
function showsSame(before: PageReading, now: PageReading): boolean {
  return before.elements.size === now.elements.size && holdsAll(now, before)
}

/** Whether some came at most, or some went, but nothing took the place of anything. */
function unfolds(before: PageReading, now: PageReading): boolean {
  return holdsAll(now, before) || holdsAll(before, now)
}

function holdsAll({ elements }: PageReading, other: PageReading): boolean {
  return [...other.elements.keys()].every(ref => elements.has(ref))
}

/**
 * Whether what a press hid still counts: "OK" closes its own dialog, a tab or a fold shows another part of a form, and so does
 * whatever stands in a box that had opened and stays.
 */
function takesAlong(
  pressed: SnapshotElement,
  opening: Opening | undefined,
  { elements }: PageReading,
): boolean {
  // The head of a fold may stand in what is pressed with it.
  const head = isAction(pressed) ? pressed : (enclosingAction(pressed) ?? pressed)
  const isFold = (each: SnapshotElement | undefined) => each?.flags.includes('expanded') === true
  const stays = opening?.isWholePage === false && elements.has(opening.part.ref)
  return !elements.has(pressed.ref) || isTab(head) || [head, elements.get(head.ref)].some(isFold) || stays
}

function isNext(element: SnapshotElement | undefined): boolean {
  return element !== undefined && leadsOn(labelOf(element))
}

/** Whether a page is that of a link which was pressed, as its address says. */
function leadsTo({ element, reading }: Press, { address }: PageReading): boolean {
  const led = URL.parse(element?.url ?? '', reading.address)?.href
  const [before, now] = [led, address].map(each => each?.replace(/\/?(?:#.*)?$/s, ''))
  return element?.url != null && before === now
}

/** Whether the page was left by its address, and not by a step there. */
function opensAddress({ element, step, leaves }: Press): boolean {
  return leaves && !element && !step
}

/** Whether a box stands in a dialog that has yet to be saved itself, since the pressed button only saves another one above that. */
function isBelow(box: SnapshotElement | undefined, { element, reading }: Press): boolean {
  const own = element && elementsAround(element).find(isDialog)
  const below = box && elementsAround(box).find(isDialog)
  if (!own || !below || !reading.elements.has(below.ref) || !elementsIn(own).some(isEditable)) return false
  return ![own, ...elementsAround(own)].some(({ ref }) => ref === below.ref)
}

function hasDialog({ root }: PageReading): boolean {
  return elementsIn(root).some(isDialog)
}
