import type { AgreedStep } from '../consequence/asksNoMore.ts'
import { suggestingField } from '../consequence/decidedAtOnce.ts'
import { isEditable, isFilterField, isSearchField, labelOf, takesText } from '../consequence/fields.ts'
import { isSaving, savesEntries } from '../consequence/isSaving.ts'
import { normalizeLabel, withoutSigns } from '../consequence/phrases.ts'
import { CLOSES, DECLINES, GOES_ON, GRAVE, LEAVES, NEXT } from '../consequence/words/index.ts'
import { isAction, isOn, isOnOrOff, isTab, type SnapshotElement, shownText } from './ariaSnapshot.ts'
import { boxesGone, turnedBy, untickedBy } from './changedStates.ts'
import { Entries, type KnownEntry, type ToldStep } from './Entries.ts'
import type { Entry } from './Entry.ts'
import { goneSince } from './goneEntries.ts'
import { isSameMeanwhile } from './isSameMeanwhile.ts'
import { type MarkedRow, markedAfter } from './MarkedRow.ts'
import { nameBesideSums } from './nameBesideSums.ts'
import { type OpenedThing, openedBy } from './OpenedThing.ts'
import { type OpenCell, openCellIn } from './openCell.ts'
import { focusIn, type PageReading } from './PageReading.ts'
import { rowAround } from './rows.ts'
import { secretsOn, signInOn } from './signIn.ts'
import { elementsAround, elementsIn, isDialog, isInMenu, partsAround } from './surroundings.ts'
import { type TakenRow, takenBy } from './TakenRow.ts'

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
  /** It may have selected a row, and not opened anything for that row alone. */
  readonly maySelect: boolean
  /** It calls off what it stands in: "Cancel", "No", or the Escape key. */
  readonly leaves: boolean
  /** What the user read of it, and agreed to, before it was pressed. */
  readonly agreed: AgreedStep | undefined
  /** What its page had been opened for. */
  readonly openedThing?: OpenedThing | undefined
  /** The same, also once something has gone out for it. */
  readonly read?: AgreedStep | undefined
}

interface PressKind {
  /** The step, as a question tells it. */
  readonly step?: ToldStep
  readonly isConsequential?: boolean
  readonly isPlainClick?: boolean
  readonly isEscape?: boolean
  readonly agreed?: AgreedStep | undefined
}

/** A part of the page that a press brought. */
export interface Opening {
  readonly press: Press
  readonly part: SnapshotElement
  /** It took the place of what the page had shown before, and isn't a menu, a dialog or a bar beside that. */
  readonly isWholePage: boolean
  /** The buttons of that name that were pressed while it was there: "Choose" in several rows. */
  readonly pressedAlike?: readonly SnapshotElement[]
}

/** As many presses lie between a thing and the last word on it. */
const MAX_PRESSES = 12

/**
 * The presses that led to what the page shows. What a press opens belongs to what was pressed, until something that the user
 * agreed to was sent, or another document is opened.
 */
export class PressChain {
  readonly entered = new Entries()
  #presses: readonly Press[] = []
  #taken: readonly TakenRow[] = []
  #marked: readonly MarkedRow[] = []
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
  /** What the user agreed to with the link whose address the page has. */
  #followed: AgreedStep | undefined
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
    return openCellIn(reading, this.#presses, this.entries())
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

  /** What the page was opened for. */
  get openedThing(): OpenedThing | undefined {
    return this.#openedThing
  }

  /** What the user agreed to with the last press, as long as nobody has seen what came of it. */
  get justAgreed(): AgreedStep | undefined {
    return this.#isSeenSince ? undefined : this.last()?.agreed
  }

  /** Something goes out for the last press. What its page asks after that, the user has yet to read. */
  goesOut(): void {
    const last = this.last()
    if (last?.agreed) this.#presses = [...this.#presses.slice(0, -1), { ...last, agreed: undefined }]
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
  pressOf({ step }: KnownEntry): Press | undefined {
    return step && this.#presses.findLast(press => press.step === step)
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
    // In "Password", something was only written.
    const isGrave = ({ element }: Press) =>
      element !== undefined && !isEditable(element) && GRAVE(nameOf(element))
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

  /** What the user agreed to with the press that brought the part of the page which an element stands in, and with no other since. */
  agreedBefore(element: SnapshotElement, reading: PageReading): AgreedStep | undefined {
    const press = this.openingOf(element, reading)?.press
    const since = press ? this.#presses.slice(this.#presses.indexOf(press) + 1) : []
    return since.every(each => each.element?.ref === element.ref) ? press?.agreed : undefined
  }

  /** What the user agreed to with the link that led to this very page, if nothing else was pressed there. */
  agreedOnWay(element: SnapshotElement): AgreedStep | undefined {
    return this.#presses.every(each => each.element?.ref === element.ref) ? this.#followed : undefined
  }

  /** What was pressed and shows no change: many a page draws its boxes so that nobody can tell whether they are ticked. */
  unseen(): readonly SnapshotElement[] {
    const silent = this.#unsent.flatMap(({ element, reading }, index) => {
      const after = this.#unsent[index + 1]?.reading ?? this.#seen
      const isDrawn = element?.role === 'generic' && isAction(element) && nameOf(element) !== ''
      return isDrawn && after && showsSame(reading, after) ? element : []
    })
    // The second press takes back the first.
    const isOdd = ({ ref }: SnapshotElement) => silent.filter(each => each.ref === ref).length % 2 === 1
    return [...new Map(silent.filter(isOdd).map(each => [each.ref, each])).values()]
  }

  enter(entries: readonly KnownEntry[], step?: ToldStep): void {
    // A field that the page drew anew still holds what was entered there before.
    const isAnew = (known: Entry) =>
      entries.some(
        ({ ref, label }) =>
          ref === known.ref || (label === known.label && this.#seen?.elements.get(ref)?.text === known.value),
      )
    const isSearched = ({ ref }: Entry) => {
      const field = this.#seen?.elements.get(ref)
      return field !== undefined && (isSearchField(field) || isFilterField(field))
    }
    // What nobody agreed to is as new as what takes its place.
    const firstIn = (entry: Entry) =>
      this.entries().find(({ ref, answer }) => ref === entry.ref && answer !== 'yes') ?? entry
    const added = entries.filter(entry => !isSearched(entry))
    const aroundIn = ({ ref }: Entry) => {
      const field = this.#seen?.elements.get(ref)
      return field ? [...elementsAround(field)].flatMap(each => each.ref || []) : []
    }
    const known = added.map(entry => ({
      ...entry,
      before: firstIn(entry).before,
      around: aroundIn(entry),
      step,
    }))
    this.entered.leave(isAnew)
    this.entered.add(known)
  }

  press(
    element: SnapshotElement | undefined,
    reading: PageReading,
    { step, isConsequential = false, isPlainClick = false, isEscape = false, agreed }: PressKind = {},
  ): void {
    this.see(reading)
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
      maySelect: isPlainClick && element !== undefined && !isButton(element),
      leaves: isEscape || (element !== undefined && callsOff(element, opening)),
      agreed,
      openedThing: this.#openedThing,
      read: agreed,
    }
    this.#presses = [...this.#presses, press].slice(-MAX_PRESSES)
    this.#unsent = [...this.#unsent, press].slice(-MAX_PRESSES)
    this.#isSeenSince = false
    if (isNext(element)) this.entered.pass()
    const choice = element && choiceOf(element, opening)
    if (choice) this.enter([choice], step)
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
    if (this.#seen) this.press(undefined, this.#seen, { isEscape: true })
  }

  /** The page asks about a step, or wants to send something for it, and the user decides about that. */
  asksAbout(step: ToldStep | undefined): void {
    this.#unsent = this.#unsent.filter(press => press.step !== step)
  }

  /** The last press turned out to have consequences, which the user has read of and agreed to. */
  askedAbout(things: readonly string[] = []): void {
    const last = this.last()
    if (!last) return
    const read = { name: last.step?.name ?? '', things }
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
    this.entered.noteSent(entry => !entry.isLeft && isMeant(entry))
    this.#unsent = []
    this.#uploaded = []
    this.#taken = this.#taken.filter(({ told, by }) => !isMeant({ label: '', value: told, ref: by }))
    // What is done to the selected rows ends the choice.
    if (!this.#marked.some(({ box }) => box === this.last()?.element?.ref)) this.#marked = []
    const pressed = this.last()?.element?.ref
    const settled = [...this.#boxes].map(
      ([ref, box]) => [ref, isBoxMeant(box) || ref === pressed ? asItStands(box) : box] as const,
    )
    this.#boxes = new Map(settled)
  }

  /** The boxes of a document that tell how they stood before anybody changed them; nothing if it is a new one. */
  boxesOn(document: string): ReadonlyMap<string, SnapshotElement> | undefined {
    return this.#seen?.document === document ? this.#boxes : undefined
  }

  /** The page as it is now. Whatever shows another thing begins a new chain. */
  see(reading: PageReading): void {
    const [before, last, boxes] = [this.#seen, this.last(), this.#boxes]
    this.#seen = reading
    this.#isSeenSince = true
    if (before !== reading) this.#noteBoxes(reading, before)
    if (!before || before === reading) return
    const way = last ?? { element: undefined, reading: before, isConsequential: false }
    this.#openedThing = openedBy(way, this.#openedThing, reading)
    const isOther = reading.document !== before.document
    const showsOther = reading.address !== before.address && ![before, reading].some(hasDialog)
    if (isOther) {
      this.#followed = last && leadsTo(last, reading) ? last.read : undefined
      this.#firstTexts = textsBroughtBack(reading, before, this.#firstTexts)
      const isBringer = last?.isConsequential && last.element && isButton(last.element)
      if (this.#firstTexts.size === 0) this.#bringer = isBringer ? last.element : undefined
      this.#presses = []
    } else if (showsOther) this.#presses = this.#presses.slice(-1)
    if (isOther || showsOther) this.#taken = []
    const unticked = last?.element ? untickedBy(last.element, before, reading) : []
    this.#unticked = new Set([...(isOther ? [] : this.#unticked), ...unticked])
    const isThere = ({ box }: MarkedRow) => !isOther && !showsOther && reading.elements.has(box)
    // What lies over the page may hide the rest.
    if (isOther || showsOther || !hasDialog(reading)) this.#marked = this.#marked.filter(isThere)
    if (isOther || showsOther) this.#unsent = []
    if (isOther || showsOther) this.#uploaded = []
    const row = last?.element && !last.isConsequential && takenBy(last.element, reading)
    if (row) this.#taken = [...this.#taken.filter(({ by }) => by !== row.by), row]
    // Many a page gives itself an address once it has saved what still stands there.
    const isGone = ({ ref }: Entry) => isOther || !reading.elements.has(ref)
    if ((isOther || showsOther) && !isNext(last?.element)) this.entered.leave(isGone)
    if (last && secretsOn(reading).length === 0) this.entered.leave(isOfSignIn(this.entries(), last.reading))
    // What was entered in a dialog or a form goes with it when that is left, or has been agreed to.
    const isLeft = ({ ref }: Entry) => last?.reading.elements.has(ref) === true && !reading.elements.has(ref)
    const isClosed = last?.element && !reading.elements.has(last.element.ref)
    const isOver = last?.isConsequential && isClosed
    const isGoneNow = isNext(last?.element) ? undefined : goneSince(this.#presses, reading)
    if (isGoneNow) this.entered.leave(isGoneNow)
    if (isClosed) this.entered.close(isLeft)
    if (last?.leaves) this.#callOff(last, reading)
    else if (isOver) this.entered.leave(isLeft)
    else if (last?.element && !last.isConsequential) {
      this.#noteTurned(last, last.element, reading)
      const goesOn = isNext(last.element)
      const isTaken = goesOn || (!isOther && !showsOther && takesAlong(last.element, reading))
      const gone = isTaken ? boxesGone(boxes, before, reading) : []
      if (gone.length > 0) this.entered.add(gone.map(entry => ({ ...entry, step: last.step })))
    }
    // What is there again tells by itself how it stands.
    this.entered.leave(({ box, ref }) => box !== undefined && reading.elements.has(ref))
  }

  /** What was entered and pressed in a dialog or a form goes with it, and so does the press that had opened it. */
  #callOff(last: Press, reading: PageReading): void {
    const isThere = ({ ref }: { readonly ref: string }) => reading.elements.has(ref)
    const isAsking = (each: SnapshotElement) =>
      isDialog(each) && !openersOf(last).some(({ reading }) => reading.elements.has(each.ref))
    // "Discard the changes?"
    if ([...elementsIn(reading.root)].some(isAsking)) return
    const opener = openerOfClosed(last, reading)
    const inside = opener ? this.#presses.slice(before(this.#presses, opener).length + 1) : [last]
    const isLeft = (each: { readonly ref: string }) =>
      !isThere(each) && inside.some(({ reading }) => reading.elements.has(each.ref))
    this.entered.leave(isLeft)
    this.#taken = this.#taken.filter(({ by }) => !isLeft({ ref: by }))
    this.#unsent = this.#unsent.filter(press => {
      const isOpener = press.reading === opener?.reading
      return !isOpener && !inside.includes(press) && !(press.element && isLeft(press.element))
    })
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
  #noteBoxes({ document, elements }: PageReading, before: PageReading | undefined): void {
    const known = before?.document === document ? this.#boxes : []
    this.#boxes = new Map([...known, ...[...elements].filter(([, element]) => isOnOrOff(element))])
  }

  forget(): void {
    this.#presses = []
    this.#unsent = []
    this.#taken = []
    this.#marked = []
    this.#uploaded = []
    this.entered.leave()
    this.#seen = undefined
    this.#firstTexts = new Map()
    this.#bringer = undefined
    this.#openedThing = undefined
  }

  /** The last that was pressed of a kind, as it was then. */
  lastPressed(isMeant: (element: SnapshotElement) => boolean): SnapshotElement | undefined {
    return this.#presses.findLast(({ element }) => element && isMeant(element))?.element
  }

  /** What a press opened that an element stands in. */
  openingOf(element: SnapshotElement, reading: PageReading): Opening | undefined {
    const presses = this.#beside(element, reading)
    const first = presses.findLastIndex(press => !press.reading.elements.has(element.ref))
    const press = presses[first]
    if (!press) return undefined
    const part = newPartAround(element, press.reading)
    if (!part) return undefined
    const isWholePage =
      !isOverPage(part, element, reading, press.reading) || (!isInMenu(element) && isOfLink(press.element))
    if (!isWholePage && !isInMenu(element) && isDrawnAnew(element, reading, press.reading)) return undefined
    // After "Quote", the order that it was done to may show "Confirm".
    const isAlone = (part === element || shownText(part) === labelOf(element)) && !isInMenu(element)
    if (press.isConsequential && isAlone) return undefined
    // A menu that is there after a press beside it was opened by that one, also if it is the same as before.
    const inside = new Set([part, ...elementsIn(part)].map(({ ref }) => ref))
    // What one writes in stays there meanwhile, unless the same button was pressed for another thing.
    const isWritten = [...elementsIn(part)].some(isEditable)
    const isBeside = ({ element: pressed, isConsequential }: Press) =>
      isWritten
        ? pressed && press.element && !inside.has(pressed.ref) && nameOf(pressed) === nameOf(press.element)
        : !isConsequential && (!pressed || !inside.has(pressed.ref))
    const later = isWholePage ? undefined : presses.slice(first + 1).findLast(isBeside)
    const last = later ?? press
    const isAlike = ({ element: pressed }: Press) =>
      pressed && last.element && !inside.has(pressed.ref) && nameOf(pressed) === nameOf(last.element)
    const alike = isWholePage || isWritten || isInMenu(element) ? [] : presses.slice(first).filter(isAlike)
    return { press: last, part, isWholePage, pressedAlike: alike.flatMap(each => each.element ?? []) }
  }

  /** The presses but for those in dialogs that were open over an element for a while, and those that had opened them. */
  #beside({ ref }: SnapshotElement, reading: PageReading): readonly Press[] {
    let left = this.#presses
    const others: Press[] = []
    for (let last = left.at(-1); last; last = left.at(-1)) {
      const opener = openerOfClosed(last, reading)
      const isOver = opener?.reading.elements.has(ref) === true
      if (!isOver) others.unshift(last)
      left = isOver ? before(left, opener) : left.slice(0, -1)
    }
    return others
  }
}

/** What had opened the dialog or the menu that a press stood in, if that is closed by now, with all that it stood over. */
function openerOfClosed({ element, opening }: Press, now: PageReading): Press | undefined {
  if (!element || !opening || opening.isWholePage || !isInMenu(element)) return undefined
  const isThere = [opening.part, ...elementsIn(opening.part)].some(({ ref }) => now.elements.has(ref))
  return isThere ? undefined : (openerOfClosed(opening.press, now) ?? opening.press)
}

/** Whether a press gives up what stands around it: "Cancel", "No", or "Close" beside "Save". */
function callsOff(element: SnapshotElement, opening: Opening | undefined): boolean {
  const name = nameOf(element)
  if (LEAVES(name) || DECLINES(name)) return true
  if (isSaving(name)) return false
  // "Discard", where "Close" asked about that.
  if (opening?.press.leaves && isDialog(opening.part)) return true
  const closes = (CLOSES(name) || CROSS.test(labelOf(element))) && !rowAround(element)
  const saves = (each: SnapshotElement) => savesEntries(nameOf(each))
  return closes && [...partsAround(element)].some(({ actions }) => actions.some(saves))
}

const CROSS = /^[x×✕✖╳]$/i

/** What opened the part of the page that a press stood in, from the nearest outward. */
function openersOf({ opening }: Press): readonly Press[] {
  return opening ? [opening.press, ...openersOf(opening.press)] : []
}

/** The presses before one of them, or none where that is long ago. */
function before(presses: readonly Press[], { reading }: Press): readonly Press[] {
  const at = presses.findLastIndex(press => press.reading === reading)
  return presses.slice(0, Math.max(0, at))
}

/** "Clear all" may only have taken the ticks away above a list. */
function clearsBoxes(before: PageReading, now: PageReading | undefined): boolean {
  const ticked = [...before.elements.values()].filter(each => isOnOrOff(each) && isOn(each))
  const isCleared = ({ ref }: SnapshotElement) => {
    const box = now?.elements.get(ref)
    return box !== undefined && !isOn(box)
  }
  return ticked.length > 1 && ticked.every(isCleared)
}

/** Whether nothing came or went between two looks at a page. */
function showsSame(before: PageReading, now: PageReading): boolean {
  return (
    before.elements.size === now.elements.size &&
    [...before.elements.keys()].every(ref => now.elements.has(ref))
  )
}

/** From now on, only what is changed later counts. */
function asItStands(box: SnapshotElement): SnapshotElement {
  const others = box.flags.filter(flag => flag !== 'was-checked')
  return { ...box, flags: box.flags.includes('checked') ? [...others, 'was-checked'] : others }
}

/** Who signed in has nothing to do with what they do then. */
function isOfSignIn(entries: readonly KnownEntry[], page: PageReading): (entry: KnownEntry) => boolean {
  const signIn = signInOn(page)
  // Many a form has an empty one that nobody sees, to keep the browser from filling in the others.
  if (!signIn || secretsOn(page).every(({ text }) => text === '')) return () => false
  const { name } = signIn
  // Many a site asks for the name first, and on the next page for the password.
  const before = name ? undefined : entries.findLast(({ value }) => NAME.test(value))
  return entry => entry === before || entry.ref === name?.ref
}

/** "anna", "anna@home.example" or a telephone number, and no amount. */
const NAME = /\p{L}|\d{7}/u

/** Each press holds a whole page, and on many a page one leads to the next without end. */
function withoutRest({ press, ...opening }: Opening, levels: number): Opening {
  const goesOn = levels > 0 && !opening.isWholePage
  const before = goesOn && press.opening ? withoutRest(press.opening, levels - 1) : undefined
  return { ...opening, press: { ...press, opening: before } }
}

/** Links that lead nowhere are buttons, too. */
function isButton(element: SnapshotElement): boolean {
  const { role, url } = element
  return isAction(element) && !(role === 'link' && url !== null && !/^(?:#$|javascript:)/i.test(url))
}

/** What a link leads to is another page, whatever of the page before stays around it. */
function isOfLink(element: SnapshotElement | undefined): boolean {
  const link = element && [element, ...elementsAround(element)].find(({ role }) => role === 'link')
  return link !== undefined && !isButton(link)
}

function nameOf(element: SnapshotElement): string {
  return withoutSigns(normalizeLabel(labelOf(element)))
}

/** By field, what stood there before somebody wrote what its page has sent away and shows again. */
function textsBroughtBack(
  now: PageReading,
  before: PageReading,
  known: ReadonlyMap<string, string>,
): ReadonlyMap<string, string> {
  const first = new Map([...before.firstTexts, ...known])
  const written = new Map(
    [...first].map(([ref, text]) => [before.elements.get(ref)?.text.trim() ?? '', text] as const),
  )
  return new Map(
    [...now.elements.values()].flatMap(({ ref, role, text }) => {
      const stood = role === 'textbox' && text ? written.get(text.trim()) : undefined
      return stood === undefined ? [] : [[ref, stood] as const]
    }),
  )
}

/** Whether what a press hid still counts: "OK" closes its own dialog, and a tab shows another part of a form. */
function takesAlong(pressed: SnapshotElement, { elements }: PageReading): boolean {
  return !elements.has(pressed.ref) || isTab(pressed)
}

function isNext(element: SnapshotElement | undefined): boolean {
  return element !== undefined && leadsOn(labelOf(element))
}

/** "Next", which takes along what was entered. */
export function leadsOn(label: string): boolean {
  const name = withoutSigns(normalizeLabel(label))
  return [NEXT, GOES_ON].some(matches => matches(name))
}

/** What a press chooses among others, and from which of them: a radio button, or an entry of a list that the page draws. */
function choiceOf(element: SnapshotElement, opening: Opening | undefined): KnownEntry | undefined {
  const value = nameBesideSums(element)
  const isRadio = ({ role }: SnapshotElement) => role === 'radio' || role === 'menuitemradio'
  if (isRadio(element)) {
    const group = [...elementsAround(element)].find(each => [...elementsIn(each)].filter(isRadio).length > 1)
    const [first = element] = [...(group ? elementsIn(group) : [])].filter(isRadio)
    return { label: group?.name ?? '', value, ref: first.ref, isChoice: true }
  }
  if (element.role !== 'option') return undefined
  const field = suggestingField(element)
  if (field) return { label: labelOf(field), value, ref: field.ref, isChoice: true }
  const list = opening?.press.element
  if (!list) return undefined
  return { label: labelOf(list), value, ref: list.ref, isChoice: true }
}

/** The widest part around an element that holds nothing that was there before. Outlines leave out a box around a single one. */
function newPartAround(element: SnapshotElement, { elements }: PageReading): SnapshotElement | undefined {
  const isKnown = ({ ref }: SnapshotElement) => elements.has(ref)
  let part: SnapshotElement | undefined
  for (const each of [element, ...elementsAround(element)]) {
    if (!each.parent || isKnown(each) || [...elementsIn(each)].some(isKnown)) break
    part = each
  }
  return part
}

/** Whether a page is that of a link which was pressed, as its address says. */
function leadsTo({ element, reading }: Press, { address }: PageReading): boolean {
  const led = URL.parse(element?.url ?? '', reading.address)?.href
  const [before, now] = [led, address].map(each => each?.replace(/\/?(?:#.*)?$/s, ''))
  return element?.url != null && before === now
}

function isOverPage(
  part: SnapshotElement,
  element: SnapshotElement,
  now: PageReading,
  before: PageReading,
): boolean {
  if (isInMenu(element)) return true
  const refs = [...before.elements.keys()]
  const left = refs.filter(ref => now.elements.has(ref))
  return left.length > refs.length / 2 && !isDialog(part)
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
  return [...elementsIn(before.root)].some(isSame)
}

function hasDialog({ root }: PageReading): boolean {
  return [...elementsIn(root)].some(isDialog)
}
