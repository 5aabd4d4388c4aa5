import type { ActionDraft, Foresight, ToolContext, ToolInput, ToolResult } from '@velmora/core/tools'
import type { ApprovalDetail } from '@velmora/core/types'
import { textIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import type { SnapshotElement } from '../session/ariaSnapshot.ts'
import type { BrowserSession } from '../session/BrowserSession.ts'
import { isSameMeanwhile } from '../session/isSameMeanwhile.ts'
import type { PageReading, PageView } from '../session/PageReading.ts'
import { elementsAround, isDialog } from '../session/surroundings.ts'
import type { BrowserMapping } from '../tools/browserTool.ts'
import { changedPage } from '../tools/results.ts'
import type { JudgedRequest } from '../trial/SentRequest.ts'
import { dayAround } from './calendarEntry.ts'
import { type AskedStep, describeStep } from './describeStep.ts'
import { earlierEntries, enteredFirst } from './earlierEntries.ts'
import { pictureIn, pictureScript } from './pagePicture.ts'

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
  readonly isConsequential: boolean
}

/** What the page looks like now, or why the step doesn't run. */
export type Look = SeenPage | { readonly refusal: ToolResult }

export interface SeenPage {
  readonly view: PageView
  /** Gives what the user would be asked about the step. */
  readonly ask?: () => Promise<Question>
  readonly refusal?: undefined
}

export type Question = Extract<Foresight, { readonly possible: true }>

/** Browsers ask this in their own words, which they don't tell. */
const LEAVING: ApprovalDetail = {
  label: 'The page asks',
  value: 'Do you want to leave it? What was entered and not saved may be lost.',
}

/**
 * Looks at the page before the user is asked about a step, to show what it would send, and again just before the step
 * runs. By itself or because of the step before, a page may put another button into the place of the one that was
 * judged, or the focus elsewhere.
 */
export class Foreseer {
  readonly #session: BrowserSession
  readonly #eyes: Eyes
  /** What the last step did, if it had consequences. Its page may ask once more before it does it. */
  #lastDone: Details = []
  /** On which day of a calendar the dialog was opened that shows. Of a series, it often tells only the first day. */
  #openedOn = ''

  constructor(session: BrowserSession, eyes: Eyes) {
    this.#session = session
    this.#eyes = eyes
  }

  async foresee(mapping: BrowserMapping, input: ToolInput, signal: AbortSignal): Promise<Foresight> {
    // A dialog hides the page, and asks about what opened it.
    const before = this.#session.reading()
    const modal = this.#session.modalState()
    if (modal) {
      const isLeaving = modal.dialog?.type === 'beforeunload'
      // What was typed last would be lost, too.
      const asked = { pressed: this.#session.pressed(), isPurchase: false, isKey: isLeaving }
      const details = before ? this.#describe(asked, before) : []
      return { possible: true, details: [...(isLeaving ? [LEAVING] : []), ...details] }
    }
    const outlook = await this.#outlook(mapping, input, signal)
    if (!outlook) return { possible: true }
    if ('refusal' in outlook) return { possible: false, result: outlook.refusal }
    return await this.#ask(outlook, signal)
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
  tellWanted(question: Question, _wanted: readonly JudgedRequest[]): Question {
    return question
  }

  /** Something was done that this told of. */
  noteDone({ details = [] }: Question): void {
    this.#lastDone = details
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
    const details = approved || isConsequential ? outlook.tell() : []
    const read = approved?.details ?? []
    if (approved && !isSameList(read, details, approved.requestedAt ?? '')) {
      const { refusal } = this.#refuse('What the user agreed to has changed', 'the step was not run')
      // The page may have been too slow to show anything before they decided.
      return { refusal: read.length > 0 ? refusal : { ...refusal, unread: details } }
    }
    this.#session.notePressed(pressed)
    this.#lastDone = isConsequential ? details : []
    if (!isInDialog(pressed)) this.#openedOn = pressed ? dayAround(pressed) : ''
    const ask = () => {
      // The user decides on this page, whatever the step makes of it.
      this.#session.judgeBy(outlook.reading)
      return this.#ask(outlook, signal)
    }
    return { view, ask }
  }

  async #outlook(
    mapping: BrowserMapping,
    input: ToolInput,
    signal: AbortSignal,
  ): Promise<Outlook | { readonly refusal: ToolResult } | undefined> {
    const refs = mapping.refs?.(input) ?? []
    const usesFocus = mapping.usesFocus?.(input) === true
    const judged = mapping.classify(input)
    const since = this.#session.reading()?.readAt ?? 0
    const named = refs.map(ref => this.#session.element(ref)?.ref ?? ref)
    const reading = await this.#eyes.read(named, signal)
    if (!reading) return undefined
    const view = this.#session.seenIn(reading)
    const now = mapping.classify(input, view)
    const isHarmless = !judged.consequential && !now.consequential
    if (
      refs.some(ref => !view.element(ref)) ||
      !(isHarmless || isSameDraft(judged, now, reading.readAt - since))
    ) {
      // What the model does next is judged by what it finds.
      this.#session.judgeBy(reading)
      return usesFocus
        ? this.#refuse('The focus has moved', 'no key was pressed')
        : this.#refuse('The element has changed', 'the step was not run')
    }
    const pressed = usesFocus ? view.focused() : view.element(refs.at(-1) ?? '')
    // A password that is only entered sends nothing yet.
    const isConsequential = now.consequential && !now.reversible
    const isOnlyEntered = now.class === 'credential' && now.reversible
    const onto = view.element(textIn(input, 'endRef'))
    const asked = { pressed, isPurchase: now.class === 'purchase', isKey: usesFocus, onto }
    const tell = () => (isOnlyEntered ? [] : this.#describe(asked, reading))
    return { view, reading, pressed, isConsequential, tell }
  }

  #describe(asked: AskedStep, reading: PageReading): readonly ApprovalDetail[] {
    const own = describeStep(asked, reading)
    const details = isInDialog(asked.pressed) ? [...own, ...notIn(own, this.#beforeDialog())] : own
    const entries = this.#session.entries()
    const value = earlierEntries(entries, reading, details)
    return enteredFirst(entries, value ? [...details, { label: 'Entered before', value }] : details)
  }

  #beforeDialog(): Details {
    const isKnown = this.#openedOn === '' || this.#lastDone.some(({ value }) => value === this.#openedOn)
    return [...this.#lastDone, ...(isKnown ? [] : [{ label: 'Opened on', value: this.#openedOn }])]
  }

  #refuse(change: string, outcome: string): { readonly refusal: ToolResult } {
    return { refusal: changedPage(this.#session.page(), change, outcome) }
  }
}

function isInDialog(element: SnapshotElement | undefined): boolean {
  return element !== undefined && [...elementsAround(element)].some(isDialog)
}

/** What one question told that another doesn't, line by line. */
function notIn(told: Details, before: Details): Details {
  const isNew = (line: string) => !told.some(({ value }) => value.includes(line.replace(/^[^:]*: /, '')))
  return before.flatMap(({ label, value }) => {
    const lines = value.split('\n').filter(isNew)
    return lines.length > 0 ? [{ label, value: lines.join('\n') }] : []
  })
}

function isSameDraft(before: ActionDraft, now: ActionDraft, elapsedMs: number): boolean {
  return isSameMeanwhile(JSON.stringify(before), JSON.stringify(now), elapsedMs)
}

type Details = readonly ApprovalDetail[]

function isSameList(before: Details, now: Details, since: string): boolean {
  const elapsed = Date.now() - Date.parse(since)
  return (
    before.length === now.length &&
    before.every(({ label, value }, index) => {
      const other = now[index]
      return other?.label === label && isSameMeanwhile(value, other.value, elapsed)
    })
  )
}
