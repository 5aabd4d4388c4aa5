import {
  type ActionClass,
  type ActionDraft,
  type Foresight,
  failure,
  type ToolContext,
  type ToolInput,
  type ToolResult,
} from '@velmora/core/tools'
import type { ApprovalDetail } from '@velmora/core/types'
import { pause, textIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { suggestingField } from '../consequence/decidedAtOnce.ts'
import { isEditable, labelOf } from '../consequence/fields.ts'
import { isKnownHarmless } from '../consequence/isKnownHarmless.ts'
import { savesEntries } from '../consequence/isSaving.ts'
import { leavesCell } from '../consequence/leavesCell.ts'
import { numberSentIn, setTo, switchedTo } from '../consequence/switchedTo.ts'
import {
  type ConsequenceVerdict,
  HARMLESS,
  isAmbiguous,
  mostSevere,
  REASONS,
} from '../consequence/verdict.ts'
import { actionsInMiddle } from '../session/actionsInMiddle.ts'
import { siteOf } from '../session/addresses.ts'
import type { BrowserSession } from '../session/BrowserSession.ts'
import { isCell } from '../session/cells.ts'
import type { KnownEntry, ToldStep } from '../session/Entries.ts'
import { isSameMeanwhile, withoutDrift } from '../session/isSameMeanwhile.ts'
import { isSavedByButton } from '../session/openCell.ts'
import { focusIn, type PageReading, type PageView } from '../session/PageReading.ts'
import type { PressChain } from '../session/PressChain.ts'
import { partsAround } from '../session/partsAround.ts'
import { rowText } from '../session/rowText.ts'
import { isAction, isField, isOnOrOff, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, enclosingAction } from '../session/surroundings.ts'
import type { BrowserMapping } from '../tools/browserTool.ts'
import { ASKS_FIRST, changedPage, GREYED_OUT, NOTHING_ASKED } from '../tools/results.ts'
import { LEAVE_LIST } from '../tools/writingScript.ts'
import { standsIn } from '../trial/carriedBy.ts'
import type { JudgedRequest, SentRequest } from '../trial/SentRequest.ts'
import { describePassword } from './describePassword.ts'
import { describeStep } from './describeStep.ts'
import { aside, type Details, detail } from './detail.ts'
import { EARLIER } from './earlierEntries.ts'
import { PRESSED_BEFORE } from './givenIn.ts'
import { deedOf, isSeen, SHOWS } from './openedFrom.ts'
import { pictureIn, pictureScript } from './pagePicture.ts'
import { FROM_NOW_ON, INSTEAD, tileOf } from './thingIn.ts'
import { isThing } from './thingOf.ts'
import { thingsIn } from './thingsIn.ts'
import { withUnnamed } from './unnamed.ts'
import { withOwner } from './withOwner.ts'
import { withoutKeptBack } from './withoutKeptBack.ts'
import { withSentShown } from './withSentShown.ts'

/** Looks at the page without changing it. */
interface Eyes {
  /** Reads the whole page, with the hints of these elements; nothing when a dialog keeps it from being read. */
  read(named: readonly string[], signal: AbortSignal): Promise<PageReading | null>
  run(script: string, signal: AbortSignal): Promise<McpToolResult>
}

/** What a step would do, as the page shows it now. */
interface Outlook {
  readonly view: PageView
  readonly reading: PageReading
  readonly pressed: SnapshotElement | undefined
  /** What a question tells. Most steps need none, and a long page takes its time. */
  readonly tell: () => Details
  readonly action: ActionDraft
  readonly isConsequential: boolean
}

/** What the page looks like now, or why the step doesn't run. */
export type Look = SeenPage | { readonly refusal: ToolResult }

export interface SeenPage {
  readonly view: PageView
  readonly step?: ToldStep
  /** Gives what the user would be asked about the step. */
  readonly ask?: () => Promise<Question>
  /** The same without its picture, also after the step. */
  readonly tell?: () => Details
  readonly refusal?: undefined
}

export type Question = Extract<Foresight, { readonly possible: true }>

/** Browsers ask this in their own words, which they don't tell. */
const LEAVING: ApprovalDetail = {
  label: 'The page asks',
  value: 'Do you want to leave it? What was entered and not saved may be lost.',
}

const MAX_MESSAGE = 300

/**
 * Looks at the page before the user is asked about a step, to show what it would send, and again just before the step
 * runs. By itself or because of the step before, a page may put another button into the place of the one that was
 * judged, or the focus elsewhere.
 */
export class Foreseer {
  readonly #session: BrowserSession
  readonly #eyes: Eyes

  constructor(session: BrowserSession, eyes: Eyes) {
    this.#session = session
    this.#eyes = eyes
  }

  async foresee(mapping: BrowserMapping, input: ToolInput, signal: AbortSignal): Promise<Foresight> {
    const isAnswer = mapping.acting?.isAnswer === true
    // It may have come by itself since the last step.
    if (isAnswer && !this.#session.modalState()) await this.#eyes.read([], signal)
    // A dialog hides the page, and asks about what opened it.
    const modal = this.#session.modalState()
    // Nobody needs to decide about what has to wait for that.
    if (modal && !isAnswer) return { possible: false, result: failure(ASKS_FIRST) }
    if (modal) {
      const isLeaving = modal.dialog?.type === 'beforeunload'
      const { chain } = this.#session
      const last = chain.last()
      const lastPressed: PressChain['lastPressed'] = isMeant => chain.lastPressed(isMeant)
      // What was typed last would be lost, too.
      // What else stands around a chosen file isn't sent with it.
      const opensMenu = modal.fileChooser
      const asked = { pressed: last?.element, isPurchase: false, isKey: isLeaving, opensMenu, lastPressed }
      const details = last ? withUnnamed(describeStep({ ...asked, ...last }, last.reading), 'input') : []
      const message = modal.dialog?.message ?? ''
      // A shorter one stands on the card already.
      const isLong = message.length > MAX_MESSAGE || message.includes('\n')
      const asks = isLeaving ? [LEAVING] : isLong ? [{ label: LEAVING.label, value: message }] : []
      const place = modal.fileChooser ? chain.lastPlace() : undefined
      const before = place ? detail(PRESSED_BEFORE, rowText(place)) : []
      // "Upload file" only opened the place for it.
      const opener = place && last?.opening?.press.element
      const about = details.filter(each => !(opener && isThing(each) && each.value === labelOf(opener)))
      return { possible: true, details: [...(last ? deedOf(last) : []), ...before, ...asks, ...about] }
    }
    if (isAnswer) return { possible: false, result: failure(NOTHING_ASKED) }
    const look = () => this.#outlook(mapping, input, signal)
    const first = await look()
    // Some buttons are greyed out only for a moment.
    const outlook = isGreyedOut(first) ? await pause(GREYED_OUT_MS).then(look) : first
    if (!outlook) return { possible: true }
    if ('refusal' in outlook) return { possible: false, result: outlook.refusal }
    // Nobody needs to decide about a press that does nothing.
    if (isGreyedOut(outlook)) return { possible: false, result: failure(GREYED_OUT) }
    return named(await this.#ask(outlook, signal), outlook.action.class)
  }

  async #ask({ pressed, reading, tell }: Outlook, signal: AbortSignal): Promise<Question> {
    const details = tell()
    const picture = await this.#eyes
      .run(pictureScript(pressed, reading), signal)
      .then(pictureIn)
      // The words say most of it.
      .catch(() => undefined)
    return { possible: true, details, ...(picture && { picture }) }
  }

  /** The question about a step that was tried, now that it is known what the page wants to send for it. */
  tellWanted(question: Question, wanted: readonly JudgedRequest[]): Question {
    const page = this.#session.page()
    const leaving = wanted.flatMap(({ verdict: { reason, leaves } }) =>
      leaves ? [{ label: 'What leaves', value: reason, leaves }] : [],
    )
    const lines = wanted.flatMap(each => {
      const { request, verdict } = each
      if (verdict.leaves) return []
      const address = request.url || (page.kind === 'page' ? page.url : '')
      // "it may save something"
      const deed = causeIn(each).reason.replace(/^it /, '')
      return deed && URL.canParse(address) ? [`${deed} at ${siteOf(address)}`] : []
    })
    const deeds = lines.length > 0 ? [{ label: 'What it does', value: [...new Set(lines)].join('\n') }] : []
    const requests = wanted.map(({ request }) => request)
    const entries = this.#session.chain.entered.all
    const details = withoutKeptBack(question.details ?? [], entries, requests)
    // "Start/stop" doesn't say which of the two. Of what was entered, a form may switch on much.
    const isOfThing = ({ label, folds }: ApprovalDetail) =>
      folds || OF_THING.has(label) || isSeen(`${label}: `)
    const isTold = details.some(({ label }) => label === FROM_NOW_ON)
    const isSwitch = details.some(({ label }) => label === SHOWS) || (!isTold && details.every(isOfThing))
    const last = this.#session.chain.last()
    const pressed = last && wanted.some(({ step }) => step === last.step) ? last.element : undefined
    const isSlider = pressed?.role === 'slider'
    const now = isSlider ? numberSentIn(requests) : isSwitch ? switchedTo(requests) : ''
    // "Switch Heater Off" may be a tile that says "Switch", its name and its state.
    const name = now && pressed && !details.some(isThing) ? (tileOf(pressed)?.name ?? '') : ''
    const state = [...detail('Which one', name), ...detail(FROM_NOW_ON, now)]
    const set = pressed && isOnOrOff(pressed) ? setTo(requests) : ''
    const isSetAlone = isSlider ? now !== '' : set !== ''
    // A lamp's box without a name of its own is a switch.
    const asSet = (each: ApprovalDetail) =>
      each.label === FROM_NOW_ON && set && pressed && !labelOf(pressed) ? { ...each, value: set } : each
    // Where a page saves each field by itself, the rest of it only stands there.
    const isBeside = (each: ApprovalDetail) =>
      each.folds && each.label !== EARLIER && !isSentWith(each, requests)
    const isFilled = pressed && isField(pressed) && last?.step?.tool !== 'browser_press_key'
    const shown = page.kind === 'page' ? [...(page.reading?.elements.values() ?? [])] : []
    const isShown = (text: string) => shown.some(({ content }) => content.includes(text))
    const isSaving = pressed !== undefined && savesEntries(labelOf(pressed))
    const own = isFilled
      ? details.filter(each => !isBeside(each))
      : withSentShown(details, entries, requests, isSaving)
    return named(
      {
        ...question,
        details: [
          ...new Map(leaving.map(each => [each.value, each])).values(),
          ...deeds,
          ...state,
          ...(isSetAlone
            ? own.flatMap(each =>
                isOfThing(each) || isSentWith(each, requests) ? asSet(each) : aside([each]),
              )
            : own
          ).map(each => withOwner(each, requests, isShown)),
        ],
      },
      causeOf(wanted).cls,
    )
  }

  /** The page as a step finds it, unless it no longer does what was judged, or what the user agreed to. */
  async lastLook(
    mapping: BrowserMapping,
    input: ToolInput,
    approved: ToolContext['approved'],
    signal: AbortSignal,
  ): Promise<Look> {
    if (this.#session.modalState()) return { view: this.#session }
    const outlook = await this.#outlook(mapping, input, signal)
    if (!outlook) return { view: this.#session }
    if ('refusal' in outlook) return outlook
    const { view, pressed, isConsequential } = outlook
    const details = approved || isConsequential ? withUnnamed(outlook.tell(), outlook.action.class) : []
    const read = approved?.details ?? []
    if (approved && !isSameList(read, details, approved.requestedAt ?? '')) {
      const { refusal } = this.#refuse('What the user agreed to has changed', 'the step was not run')
      // The page may have been too slow to show anything before they decided.
      return { refusal: read.length > 0 ? refusal : { ...refusal, unread: details } }
    }
    const isRightClick = textIn(input, 'button') === 'right'
    const isPlainClick = mapping.name === 'browser_click' && !isRightClick
    const step = {
      id: mapping.stepOf(input, view),
      tool: mapping.name,
      action: outlook.action,
      name: pressed ? labelOf(pressed) : '',
      announced: mapping.acting?.judge(input, view) ?? HARMLESS,
    }
    const agreed = approved && { name: step.name, things: thingsIn(read) }
    this.#session.chain.press(pressed, outlook.reading, {
      step,
      isConsequential,
      isPlainClick,
      isRightClick,
      key: textIn(input, 'key'),
      agreed,
    })
    const ask = () => {
      // The user decides on this page, whatever the step makes of it.
      this.#session.judgeBy(outlook.reading)
      return this.#ask(outlook, signal)
    }
    return { view, step, ask, tell: outlook.tell }
  }

  async #outlook(
    mapping: BrowserMapping,
    input: ToolInput,
    signal: AbortSignal,
    hasLeft = false,
  ): Promise<Outlook | { readonly refusal: ToolResult } | undefined> {
    const refs = mapping.refs?.(input) ?? []
    const usesFocus = mapping.acting?.usesFocus?.(input, this.#session) === true
    const judged = mapping.classify(input)
    const before = this.#session.reading()
    const since = before?.readAt ?? 0
    const named = refs.map(ref => this.#session.element(ref)?.ref ?? ref)
    const reading = await this.#eyes.read(named, signal)
    if (!reading) return undefined
    const view = this.#session.seenIn(reading)
    const now = mapping.classify(input, view)
    const isHarmless = !judged.consequential && !now.consequential
    // The question shows what is there, whatever address the page gives itself.
    const isMoved = reading.document !== '' && reading.document === before?.document
    const [known, found] = isMoved ? [judged, now].map(withoutAddress) : [judged, now]
    if (
      refs.some(ref => !view.element(ref)) ||
      !(isHarmless || isSameDraft(known, found, reading.readAt - since))
    ) {
      // What the model does next is judged by what it finds.
      this.#session.judgeBy(reading)
      return usesFocus
        ? this.#refuse('The focus has moved', 'no key was pressed')
        : this.#refuse('The element has changed', 'the step was not run')
    }
    const meant = usesFocus ? view.focused() : buttonOf(view.element(refs.at(-1) ?? ''))
    const pressed = meant && mapping.name === 'browser_click' ? hitIn(meant) : meant
    // The press would leave a field of which only its list knows what it takes: perhaps not what was typed.
    const list = hasLeft || !pressed ? undefined : listLeftBy(pressed, reading, this.#session.chain)
    if (list) {
      await this.#eyes.run(LEAVE_LIST, signal)
      const now = await this.#eyes.read(named, signal)
      if (now?.elements.get(list.ref)?.text !== list.text)
        this.#session.chain.entered.leave(({ ref }) => ref === list.ref)
      return await this.#outlook(mapping, input, signal, true)
    }
    const page = this.#session.page()
    // What the step itself does needs no question.
    const isLeaving =
      leavesCell(pressed, page) !== HARMLESS &&
      pressed !== undefined &&
      (isEditable(pressed) || isCell(pressed) || isKnownHarmless(pressed))
    const left = isLeaving && page.kind === 'page' ? view.element(page.cell?.field.ref ?? '') : undefined
    // A password that is only entered sends nothing yet.
    const isConsequential = now.consequential && !now.reversible
    const isOnlyEntered = now.class === 'credential' && now.reversible
    const onto = view.element(textIn(input, 'endRef'))
    const { chain } = this.#session
    // "Escape" may save what one writes in.
    const written = mapping.name === 'browser_press_key' ? fieldIn(reading) : undefined
    const about = left ?? pressed ?? written
    const filled = about?.role === 'option' ? suggestingField(about) : undefined
    const opening = about && chain.openingOf(filled ?? about, reading)
    const isPurchase = now.class === 'purchase'
    const lastPressed: PressChain['lastPressed'] = isMeant => chain.lastPressed(isMeant)
    const asked = {
      pressed: about,
      isPurchase,
      isKey: usesFocus || left !== undefined || (!pressed && written !== undefined),
      onto,
      opening,
      lastPressed,
    }
    const led = {
      entries: chain.entries(),
      unsent: chain.unsent,
      pressOf: (entry: KnownEntry) => chain.pressOf(entry),
      taken: chain.taken(),
      marked: chain.marked(),
      putOff: chain.putOff(),
      unseen: chain.unseen(),
      unticked: chain.unticked,
      uploaded: chain.uploaded(),
      bringer: chain.bringerOf(reading),
      openedThing: chain.openedThing,
    }
    const whole = { ...reading, firstTexts: chain.firstTextsIn(reading) }
    const tellField = () => (about && refs.length === 1 ? describePassword(about, reading) : [])
    const tell = () => (isOnlyEntered ? tellField() : describeStep({ ...asked, ...led }, whole))
    return { view, reading, pressed, action: now, isConsequential, tell }
  }

  #refuse(change: string, outcome: string): { readonly refusal: ToolResult } {
    return { refusal: changedPage(this.#session.page(), change, outcome) }
  }
}

function fieldIn(reading: PageReading): SnapshotElement | undefined {
  const focused = focusIn(reading)
  return focused && isEditable(focused) ? focused : undefined
}

/** The field whose list is still open for what was typed there, and that a button saves. */
function listLeftBy(
  pressed: SnapshotElement,
  reading: PageReading,
  chain: PressChain,
): SnapshotElement | undefined {
  const field = focusIn(reading)
  if (!field || pressed.role !== 'button' || isKnownHarmless(pressed)) return undefined
  const own = [...partsAround(field)].find(({ actions }) => actions.length > 0)
  if (!own?.actions.includes(pressed) && !isSavedByButton(field)) return undefined
  const isOpen = [field, ...elementsAround(field)].some(({ flags }) => flags.includes('expanded'))
  const isTyped = chain.entries().some(({ ref, value }) => ref === field.ref && value === field.text)
  return isOpen && isTyped ? field : undefined
}

/** Whoever presses the picture in a button presses the button. */
function buttonOf(element: SnapshotElement | undefined): SnapshotElement | undefined {
  return element?.role === 'img' && !isAction(element) ? (enclosingAction(element) ?? element) : element
}

/** A click on a row that does nothing itself hits the button that stands in its middle. */
function hitIn(element: SnapshotElement): SnapshotElement {
  const [hit, ...more] = isAction(element) || isEditable(element) ? [] : actionsInMiddle(element)
  return hit && more.length === 0 ? hit : element
}

const GREYED_OUT_MS = 700

function isGreyedOut(outlook: Outlook | { readonly refusal: ToolResult } | undefined): boolean {
  return outlook !== undefined && 'pressed' in outlook && outlook.pressed?.flags.includes('disabled') === true
}

/** What a page wants to do for a step. Where its request doesn't tell, or not for sure, "Delete" does. */
export function causeOf(wanted: readonly JudgedRequest[]): ConsequenceVerdict {
  return mostSevere(wanted.map(causeIn))
}

function causeIn({ verdict, step }: JudgedRequest): ConsequenceVerdict {
  const { isOpen, ...announced } = step?.announced ?? HARMLESS
  const isUnsure = verdict.reason === REASONS.unsure || isAmbiguous(verdict)
  return isUnsure ? mostSevere([verdict, announced]) : verdict
}

function named(question: Question, cls: ActionClass): Question {
  return { ...question, details: withUnnamed(question.details ?? [], cls) }
}

const OF_THING: ReadonlySet<string> = new Set(['Page', 'Place', INSTEAD, FROM_NOW_ON])

/** A switch that is sent by itself mostly takes along nothing of what was entered beside it. */
function isSentWith({ value }: ApprovalDetail, requests: readonly SentRequest[]): boolean {
  const [first = ''] = value.split(/ \(|\n/)
  return requests.some(request => request.rest || standsIn(request, first))
}

function withoutAddress(action: ActionDraft): ActionDraft {
  return { ...action, targets: action.targets.filter(({ kind }) => kind !== 'url') }
}

function isSameDraft(
  before: ActionDraft | undefined,
  now: ActionDraft | undefined,
  elapsedMs: number,
): boolean {
  return isSameMeanwhile(JSON.stringify(before), JSON.stringify(now), elapsedMs)
}

/** Whether two cards say the same, line by line. A list may have been sorted anew meanwhile. */
function isSameList(before: Details, now: Details, since: string): boolean {
  const elapsed = Date.now() - Date.parse(since)
  const left = [...linesOf(now)]
  // What the page says of a thing may be measured anew at any time; what was entered stays.
  const asBefore = (line: string, other: string) => (isSeen(line) ? withoutDrift(line, other) : other)
  const isStillThere = (line: string) => {
    const at = left.findIndex(other => isSameMeanwhile(line, asBefore(line, other), elapsed))
    return at >= 0 && left.splice(at, 1).length > 0
  }
  return linesOf(before).every(isStillThere) && left.length === 0
}

function linesOf(details: Details): readonly string[] {
  return details.flatMap(({ label, value }) => value.split('\n').map(line => `${label}: ${line}`))
}
