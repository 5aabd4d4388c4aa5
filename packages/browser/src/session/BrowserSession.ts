import type { ToolInput } from '@velmora/core/tools'
import { textIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { asksForSame, asksNoMore } from '../consequence/asksNoMore.ts'
import type { AddressedLink } from '../consequence/classifyLink.ts'
import { labelOf } from '../consequence/fields.ts'
import { type ConsequenceVerdict, verdictOf } from '../consequence/verdict.ts'
import { isBlankPage } from './addresses.ts'
import {
  type AnswerSection,
  answerText,
  extractYaml,
  type ModalState,
  type PageReport,
  parseModalSection,
  parsePageSection,
  parseTabLines,
  splitSections,
  type TabEntry,
} from './answerSections.ts'
import type { KnownEntry } from './Entries.ts'
import { isOnlyInDialog } from './isOnlyInDialog.ts'
import { isQuestion } from './isQuestion.ts'
import { KnownLinks } from './KnownLinks.ts'
import { hasTakenEntry } from './leftField.ts'
import type { Press } from './Opening.ts'
import type { OpenCell } from './openCell.ts'
import {
  findAgain,
  focusIn,
  type PageReading,
  type PageView,
  readingOf,
  savesUnheard,
} from './PageReading.ts'
import { PressChain } from './PressChain.ts'
import type { PageFacts } from './pageFacts.ts'
import { partOf, speakingPart } from './partsAround.ts'
import {
  isQuestionPage,
  kindOfAddress,
  kindOfThing,
  newOn,
  partAsking,
  saidIn,
  withoutOwnList,
} from './questionPages.ts'
import { isSaidBy } from './rowText.ts'
import { isChanged, isOnOrOff, type SnapshotElement } from './SnapshotElement.ts'
import { elementsAround, isDialog } from './surroundings.ts'
import { piecesOf } from './textSources.ts'

/** What the current tab shows, as far as is known. */
export type PageState =
  | { readonly kind: 'blank' }
  | {
      readonly kind: 'page'
      readonly url: string
      readonly title: string | null
      readonly httpStatus: string | null
      /** Something was entered there that isn't sent yet, and that it still shows. */
      readonly isWrittenOn?: boolean
      /** All of that was entered in the dialog that is open, since it opened. */
      readonly isWrittenInDialog?: boolean
      /** All of that only chose what a list there shows. */
      readonly isWrittenForView?: boolean
      /** The last press there. */
      readonly last?: Press
      /** What it showed when it was last read. */
      readonly reading?: PageReading
      /** What it showed before the presses that led to this. */
      readonly earlier?: readonly PageReading[]
      /** Where one writes in a row that is saved as soon as its field is left. */
      readonly cell?: OpenCell
      /** The kinds of addresses that lead to a question of their own. */
      readonly asking?: ReadonlySet<string>
    }
  | { readonly kind: 'unknown'; readonly reason: string }

/** What one answer of the automation server said. */
export interface AnswerFacts {
  readonly text: string
  readonly isError: boolean
  readonly sections: readonly AnswerSection[]
  readonly page: PageReport | null
  /** Of the whole page, when the answer has one. */
  readonly reading: PageReading | null
}

interface Moved {
  readonly reading: PageReading
  readonly shown: PageReading | null
  readonly found: ReadonlyMap<string, Found>
}

interface Found {
  readonly cause: ConsequenceVerdict
  /** The page took its time, so that trying the step once more wouldn't tell in time. */
  readonly isLate: boolean
}

/**
 * What the browser shows now, learnt from the answers to its steps. Whatever can't be believed makes the page unknown:
 * nothing may be judged by a page that is no longer there.
 */
export class BrowserSession implements PageView {
  #page: PageState = { kind: 'blank' }
  /** The last address that it showed. */
  #address: string | undefined
  /** What steps are judged by: taken when the model read the page, and after each step that may have changed it. */
  #reading: PageReading | null = null
  /** The one that the model's references come from. */
  #shown: PageReading | null = null
  readonly chain = new PressChain()
  /** By step, what the page turned out to do for it. */
  #found: ReadonlyMap<string, Found> = new Map()
  /** What was known of the page before it had another address. */
  #moved: Moved | undefined
  readonly #links: KnownLinks
  /** By the kinds of their addresses, the pages that only asked something. */
  readonly #asking: Set<string>
  #modal: ModalState | null = null
  #tabs: readonly TabEntry[] = []
  #used = false

  constructor(links = new KnownLinks(), asking = new Set<string>()) {
    this.#links = links
    this.#asking = asking
  }

  /** The last address that the tab showed, also when it was closed since. */
  get address(): string | undefined {
    return this.#address
  }

  /** Whether the server has answered since it began. */
  get used(): boolean {
    return this.#used
  }

  page(): PageState {
    if (this.#page.kind !== 'page') return this.#page
    const cell = this.#reading && this.chain.openCellIn(this.#reading)
    const [entries, last] = [this.chain.entries(), this.chain.last()]
    return {
      ...this.#page,
      ...(cell && { cell }),
      ...(entries.some(({ isClosed }) => !isClosed) && { isWrittenOn: true }),
      ...(entries.length > 0 && isOnlyInDialog(entries, this.chain.presses) && { isWrittenInDialog: true }),
      ...(entries.length > 0 && entries.every(({ isForView }) => isForView) && { isWrittenForView: true }),
      ...(last && { last }),
      ...(this.#reading && {
        reading: this.#reading,
        earlier: this.chain.presses.map(({ reading }) => reading),
      }),
      asking: this.#asking,
    }
  }

  /** The page has another address, and nobody has looked yet whether it is another one. */
  get hasMoved(): boolean {
    return this.#moved !== undefined && !this.#reading
  }

  reading(): PageReading | null {
    return this.#reading
  }

  element(ref: string): SnapshotElement | undefined {
    const there = this.#reading?.elements.get(ref)
    const shown = there ? undefined : this.#shown?.elements.get(ref)
    return shown && this.#reading && this.#shown ? findAgain(this.#reading, shown, this.#shown.readAt) : there
  }

  focused(): SnapshotElement | undefined {
    return this.#reading ? focusIn(this.#reading) : undefined
  }

  foundFor(step: string): ConsequenceVerdict | undefined {
    return this.#found.get(step)?.cause
  }

  /** The page wants to send something for a step that was tried. What the user has been asked about since then stays so. */
  noteFound(step: string, cause = verdictOf('communicate'), isLate = false): void {
    if (!this.#found.has(step)) this.#found = new Map(this.#found).set(step, { cause, isLate })
  }

  /** After another step, the same "Save" may send something else, so that it is tried anew. */
  forgetTried(next?: string): void {
    this.#found = new Map([...this.#found].filter(([step, { isLate }]) => isLate || step === next))
  }

  savesHere(): boolean {
    return this.#reading !== null && savesUnheard(this.#reading)
  }

  elementCount(): number {
    return this.#reading?.elements.size ?? 0
  }

  linksAround(url: string): readonly AddressedLink[] {
    return this.#links.around(url)
  }

  modalState(): ModalState | null {
    return this.#modal
  }

  hasTakenEntry(): boolean {
    return this.#reading !== null && hasTakenEntry(this.chain.presses, this.#reading)
  }

  lastPressed(): SnapshotElement | undefined {
    return this.chain.last()?.element
  }

  isAskedAgain(pressed?: SnapshotElement): boolean {
    if (pressed) return this.#isDrawnAgain(pressed, this.#reading)
    const agreed = this.chain.justAgreed
    const { dialog } = this.#modal ?? {}
    return agreed !== undefined && dialog?.type === 'confirm' && asksNoMore(dialog.message, agreed)
  }

  tabUrl(index: number): string | null {
    return this.#tabs.find(tab => tab.index === index)?.url ?? null
  }

  /** The same as a later reading shows it, which steps aren't judged by yet. */
  seenIn(later: PageReading): PageView {
    return {
      page: () => this.page(),
      element: ref => {
        const known = this.element(ref)
        return known && this.#reading ? findAgain(later, known, this.#reading.readAt) : undefined
      },
      focused: () => focusIn(later),
      savesHere: () => savesUnheard(later),
      foundFor: step => this.foundFor(step),
      modalState: () => this.#modal,
      hasTakenEntry: () => hasTakenEntry(this.chain.presses, later),
      lastPressed: () => this.lastPressed(),
      isAskedAgain: pressed => (pressed ? this.#isDrawnAgain(pressed, later) : this.isAskedAgain()),
      tabUrl: index => this.tabUrl(index),
      linksAround: url => this.linksAround(url),
    }
  }

  /** The same for another call than the one that was tried last. */
  untried(): PageView {
    if (!this.#reading) return this
    const foundFor = (step: string) => (this.#found.get(step)?.isLate ? this.foundFor(step) : undefined)
    return { ...this.seenIn(this.#reading), foundFor }
  }

  /** The browser is a new one. */
  reset(): void {
    this.#page = { kind: 'blank' }
    this.#dropElements()
    this.#moved = undefined
    this.#modal = null
    this.#tabs = []
    this.chain.forget()
    this.#used = false
  }

  /** The browser may have ended, and the page with it. */
  lose(): void {
    if (this.#page.kind === 'blank') this.reset()
    else this.forget('The browser may have closed.')
  }

  /** Nobody knows any longer what the tab shows. */
  forget(reason: string): void {
    this.#page = { kind: 'unknown', reason }
    this.#dropElements()
    this.#moved = undefined
    this.#modal = null
  }

  /** Reads the answer to a call of this tool. A reading in it counts only once `judgeBy` or `show` was told so. */
  apply(
    tool: string,
    { content, isError }: McpToolResult,
    input: ToolInput,
    pageFacts?: PageFacts,
  ): AnswerFacts {
    this.#used = true
    const text = answerText(content)
    const sections = splitSections(text)
    const modalAt = sections.findIndex(({ title }) => title === 'Modal state')
    const modal = sections[modalAt]
    // A page can write sections of its own into the message of its dialog.
    const reported = modal ? sections.slice(0, modalAt) : sections
    const pages = reported.filter(({ title }) => title === 'Page')
    const openTabs = linesOf(reported, 'Open tabs')
    const nothing = { text, isError, sections, page: null, reading: null }
    // The page writes these itself, and can imitate any section.
    const isByPage = tool === 'browser_console_messages' && !isError

    if (modal && !isByPage) {
      this.#modal = parseModalSection(modal.lines, text)
      this.chain.asksAbout(this.chain.last()?.step)
    } else if (!isError) this.#modal = null
    if (isError) {
      // The error comes first and can quote the page, so its report isn't to be trusted.
      if (pages.length > 0 || openTabs) this.forget('The page changed during a browser step that failed.')
      return nothing
    }
    if (isByPage) return nothing

    const page = this.#applyPage(pages)
    if (pageFacts) this.#findSame(pageFacts)
    if (tool === 'browser_tabs') this.#applyTabs(linesOf(reported, 'Result') ?? [], input)
    else if (openTabs) this.#tabs = parseTabLines(openTabs)
    const boxes = pageFacts && this.chain.boxesOn(pageFacts.document, pageFacts.title)
    const found = tool === 'browser_snapshot' ? readingIn(reported, pageFacts, boxes) : null
    return { ...nothing, page, reading: found && withoutOwn(found, this.chain.entries()) }
  }

  /** Whether the page's own question adds nothing to what the user has agreed to. */
  #isDrawnAgain(pressed: SnapshotElement, reading: PageReading | null): boolean {
    return reading !== null && (this.#isNothingNew(pressed, reading) || this.#isForSame(pressed, reading))
  }

  /** Whether what came back for the step before only asks about the same thing. */
  #isForSame(pressed: SnapshotElement, reading: PageReading): boolean {
    const before = this.chain.pressBefore(pressed)
    const part = speakingPart(pressed)
    if (!before?.read || !part || !isQuestion(part.text)) return false
    const { lines, fields } = newOn(reading, before.reading, part)
    const isAsked = lines.some(isQuestion) && fields.every(field => isOnOrOff(field) && !isChanged(field))
    const name = before.element?.role === 'combobox' ? '' : before.read.name
    // "Edit bill" tells what "Delete" deletes there.
    const [kind = ''] = before.reading.title.split(/ [-–—|·] /)
    const agreed = {
      ...before.read,
      name: [name, ...chosenFor(before, this.chain.entered.all), kind].join(' ').trim(),
    }
    const own = withoutOwnList(lines, part, agreed.things)
    if (own === lines) return isAsked && asksForSame([...lines, labelOf(pressed)], agreed, fields)
    // All that it would delete was agreed to. What the page itself is called adds nothing to that.
    const asked = own.filter(line => isQuestion(line) || !isSaidBy(reading.title, line))
    return fields.length === 0 && asksNoMore([...asked, labelOf(pressed)].join('\n'), agreed)
  }

  /** Whether a dialog, or the page of a link, has nothing to add, and nothing to fill in. */
  #isNothingNew(pressed: SnapshotElement, reading: PageReading): boolean {
    const dialog = elementsAround(pressed).find(isDialog)
    const agreed = dialog
      ? this.chain.agreedBefore(pressed, reading)
      : this.chain.agreedOnWay(pressed, reading)
    const part = agreed && (dialog ? partOf(dialog) : partAsking(pressed, reading))
    if (!agreed || !part || part.fields.length > 0) return false
    const said = [...withoutOwnList(saidIn(part), part, agreed.things), labelOf(pressed)]
    const kinds = dialog ? [] : kindOfThing(reading.address)
    return asksNoMore(said.join('\n'), { ...agreed, things: [...agreed.things, ...kinds] })
  }

  /** From now on, steps are judged by this reading. */
  judgeBy(reading: PageReading | null): void {
    this.#reading = reading
    if (reading) this.chain.see(reading)
    const kind = reading && isQuestionPage(reading.address, reading) && kindOfAddress(reading.address)
    if (kind) this.#asking.add(kind)
    const page = this.#page.kind === 'page' ? this.#page.url : undefined
    for (const { url, name, text, flags } of reading?.elements.values() ?? []) {
      // "Delete" that sends a form to a page's own address says nothing of opening that.
      if (url && !flags.includes('posts')) this.#links.note(url, name || text, page)
    }
  }

  /** The model gets to see it. */
  show(reading: PageReading | null): void {
    this.judgeBy(reading)
    this.#shown = reading
  }

  /** Without a report, nothing has changed. */
  #applyPage(pages: readonly AnswerSection[]): PageReport | null {
    const [only, ...more] = pages
    if (!only) return null
    const report = more.length > 0 ? null : parsePageSection(only.lines)
    if (report) this.#setPage(report)
    else if (more.length > 0) this.forget('The browser described more than one current page.')
    else this.forget('The browser reported a page address Velmora could not read.')
    return report
  }

  #setPage({ url, title, httpStatus }: PageReport): void {
    const isSame = this.#page.kind === 'page' && this.#page.url === url
    if (!isSame && this.#reading)
      this.#moved = { reading: this.#reading, shown: this.#shown, found: this.#found }
    if (!isSame) this.#dropElements()
    this.#page = isBlankPage(url) ? { kind: 'blank' } : { kind: 'page', url, title, httpStatus }
    if (this.#page.kind === 'page') this.#address = url
  }

  /** A page that only gave itself another address is still the one that was read. */
  #findSame({ document }: PageFacts): void {
    if (!this.#moved) return
    const { reading, shown, found } = this.#moved
    this.#moved = undefined
    if (this.#reading || document === '' || reading.document !== document) return
    this.#reading = reading
    this.#shown = shown
    this.#found = found
  }

  #dropElements(): void {
    this.#reading = null
    this.#shown = null
    this.#found = new Map()
  }

  #applyTabs(lines: readonly string[], input: ToolInput): void {
    const isListing = textIn(input, 'action') === 'list'
    this.#tabs = parseTabLines(lines)
    if (!isListing) this.#dropElements()
    if (lines.some(line => line.startsWith('No open tabs'))) {
      this.#page = { kind: 'blank' }
      return
    }
    const [tab, ...more] = this.#tabs.filter(({ current }) => current)
    const url = more.length > 0 ? null : (tab?.url ?? null)
    const known = this.#page.kind === 'page' ? this.#page.url : null
    if (isListing && url !== null && url === known) return
    if (url !== null) this.#setPage({ url, title: tab?.title ?? null, httpStatus: null })
    else if (!isListing || known === null) {
      this.forget('Velmora could not tell which page the current tab shows.')
    }
  }
}

/** What was chosen from lists for a press, such as "Delete selected bookings" for "Go". */
function chosenFor({ step, entries, reading }: Press, entered: readonly KnownEntry[]): readonly string[] {
  const isList = ({ ref }: KnownEntry) => reading.elements.get(ref)?.role === 'combobox'
  return [...entered.filter(entry => entry.step === step), ...entries.filter(isList)].map(
    ({ value }) => value,
  )
}

function readingIn(
  reported: readonly AnswerSection[],
  facts?: PageFacts,
  boxes?: ReadonlyMap<string, SnapshotElement>,
): PageReading | null {
  const [only, ...more] = reported.filter(({ title }) => title === 'Snapshot')
  const outline = only && more.length === 0 ? extractYaml(only.lines) : null
  return outline === null ? null : readingOf(outline, facts, boxes)
}

function linesOf(sections: readonly AnswerSection[], wanted: AnswerSection['title']) {
  return sections.find(({ title }) => title === wanted)?.lines
}

/**
 * Many a page notes down in the browser what is being written, in case that it closes. What still stands in its field for the
 * agent isn't lost with that.
 */
function withoutOwn(reading: PageReading, entries: readonly KnownEntry[]): PageReading {
  if (reading.kept.size === 0) return reading
  const own = entries.flatMap(({ ref, value, before = '' }) => {
    const known = new Set(piecesOf(before))
    const written = new Set(piecesOf(value))
    const inField = piecesOf(reading.elements.get(ref)?.text ?? '')
    return inField.filter(piece => written.has(piece) && !known.has(piece))
  })
  const kept = new Set(reading.kept)
  for (const piece of own) kept.delete(piece)
  return { ...reading, kept }
}
