import type { ToolInput } from '@velmora/core/tools'
import { textIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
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
import { parseAriaSnapshot, type SnapshotElement, UNSEEN } from './ariaSnapshot.ts'

/** What the current tab shows, as far as is known. */
export type PageState =
  | { readonly kind: 'blank' }
  | {
      readonly kind: 'page'
      readonly url: string
      readonly title: string | null
      readonly httpStatus: string | null
      /** Something was entered there since it opened, beside what to search for. */
      readonly isWritten: boolean
    }
  | { readonly kind: 'unknown'; readonly reason: string }

/** What one answer of the automation server said. */
export interface AnswerFacts {
  readonly text: string
  readonly isError: boolean
  readonly sections: readonly AnswerSection[]
  readonly page: PageReport | null
  /** Whether its snapshot is the one that references now belong to. */
  readonly snapshotTaken: boolean
}

/** What a step entered on the page; a password or code only as marks. */
export interface Entry {
  readonly ref: string
  readonly label: string
  readonly value: string
}

const MAX_LINKS = 5_000

/**
 * What the browser shows now, learnt from the answers to its steps. Whatever can't be believed makes the page unknown:
 * nothing may be judged by a page that is no longer there.
 */
export class BrowserSession {
  #page: PageState = { kind: 'blank' }
  /** Of the latest snapshot. */
  #elements: ReadonlyMap<string, SnapshotElement> = new Map()
  /** Of all snapshots of this page: a later one may show only a part. */
  readonly #seen = new Map<string, SnapshotElement>()
  /** The fields in which something was entered, as far as they are still there. */
  readonly #written = new Set<string>()
  /** Since the page opened, by field, also where its field is gone by now. */
  readonly #entries = new Map<string, Entry>()
  #focused: SnapshotElement | undefined
  /** By address what links said that led there, on any page. */
  readonly #links = new Map<string, readonly string[]>()
  #modal: ModalState | null = null
  #tabs: readonly TabEntry[] = []
  #used = false
  #readAt = 0

  /** Whether the server has answered since it began. */
  get used(): boolean {
    return this.#used
  }

  /** When an element was last read. */
  get readAt(): number {
    return this.#readAt
  }

  page(): PageState {
    return this.#page
  }

  element(ref: string): SnapshotElement | undefined {
    return this.#elements.get(ref)
  }

  /** Where pressed keys go, as far as is known. */
  focused(): SnapshotElement | undefined {
    return this.#focused
  }

  /** A step put the focus there, or a look at the page found it there. */
  noteFocus(element: SnapshotElement | undefined): void {
    this.#focused = element
  }

  entries(): readonly Entry[] {
    return [...this.#entries.values()]
  }

  elementCount(): number {
    return this.#elements.size
  }

  /** What the links said that lead to an address. */
  linksTo(url: string): readonly string[] {
    return this.#links.get(url) ?? []
  }

  modalState(): ModalState | null {
    return this.#modal
  }

  tabUrl(index: number): string | null {
    return this.#tabs.find(tab => tab.index === index)?.url ?? null
  }

  /** The browser is a new one. */
  reset(): void {
    this.#page = { kind: 'blank' }
    this.#dropElements()
    this.#modal = null
    this.#tabs = []
    this.#used = false
  }

  /** Nobody knows any longer what the tab shows. */
  forget(reason: string): void {
    this.#page = { kind: 'unknown', reason }
    this.#dropElements()
    this.#modal = null
  }

  /** Reads the answer to a call of this tool. */
  apply(tool: string, { content, isError }: McpToolResult, input: ToolInput): AnswerFacts {
    this.#used = true
    const text = answerText(content)
    const sections = splitSections(text)
    const modalAt = sections.findIndex(({ title }) => title === 'Modal state')
    const modal = sections[modalAt]
    // A page can write sections of its own into the message of its dialog.
    const reported = modal ? sections.slice(0, modalAt) : sections
    const pages = reported.filter(({ title }) => title === 'Page')
    const openTabs = linesOf(reported, 'Open tabs')
    const nothing = { text, isError, sections, page: null, snapshotTaken: false }
    // The page writes these itself, and can imitate any section.
    const isByPage = tool === 'browser_console_messages' && !isError

    if (modal && !isByPage) this.#modal = parseModalSection(modal.lines, text)
    else if (!isError) this.#modal = null
    if (isError) {
      // The error comes first and can quote the page, so its report isn't to be trusted.
      if (pages.length > 0 || openTabs) this.forget('The page changed during a browser step that failed.')
      return nothing
    }
    if (isByPage) return nothing

    const page = this.#applyPage(pages)
    if (tool === 'browser_tabs') this.#applyTabs(linesOf(reported, 'Result') ?? [], input)
    else if (openTabs) this.#tabs = parseTabLines(openTabs)
    const snapshotTaken = tool === 'browser_snapshot' && this.#applySnapshot(reported, textIn(input, 'ref'))
    return { ...nothing, page, snapshotTaken }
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
    if (!isSame) this.#dropElements()
    const isWritten = this.#written.size > 0
    this.#page = isBlankPage(url) ? { kind: 'blank' } : { kind: 'page', url, title, httpStatus, isWritten }
  }

  /** A step entered something there that the page can send. */
  noteWriting(entry: Entry): void {
    this.#written.add(entry.ref)
    this.#entries.set(entry.ref, entry)
    this.#judgeWriting()
  }

  #judgeWriting(): void {
    if (this.#page.kind === 'page') this.#page = { ...this.#page, isWritten: this.#written.size > 0 }
  }

  /** With a reference, the snapshot shows only that element and what it holds. */
  #applySnapshot(reported: readonly AnswerSection[], ref: string): boolean {
    const [only, ...more] = reported.filter(({ title }) => title === 'Snapshot')
    const yaml = only && more.length === 0 ? extractYaml(only.lines) : null
    this.#readAt = Date.now()
    if (!ref) this.#focused = undefined
    this.#elements = yaml === null ? new Map() : parseAriaSnapshot(yaml, ref ? this.#around(ref) : null)
    for (const element of this.#elements.values()) {
      this.#seen.set(element.ref, element)
      if (element.flags.includes('active')) this.#focused = element
      if (element.url) this.#noteLink(element.url, element.name || element.text)
    }
    if (!ref) this.#forgetGone()
    return yaml !== null
  }

  /**
   * Describes an element as a new snapshot of it alone does, which may have given it another reference. False when it
   * can't be clicked any more.
   */
  renew(ref: string, { content }: McpToolResult): boolean {
    const yaml = extractYaml(linesOf(splitSections(answerText(content)), 'Snapshot') ?? []) ?? ''
    const fresh = parseAriaSnapshot(yaml, this.#around(ref))
    const [element] = fresh.values()
    if (!element || !yaml.split('\n', 1)[0]?.includes(`[ref=${element.ref}]`)) return false
    this.#elements = new Map([...this.#elements, ...fresh])
    this.renewWith(ref, element)
    return true
  }

  /** An element as another look at the page has found it. */
  renewWith(ref: string, element: SnapshotElement): void {
    this.#readAt = Date.now()
    this.#elements = new Map([...this.#elements, [ref, element]])
    this.#seen.set(ref, element)
  }

  /** What is pressed with an element that stands alone in its snapshot. */
  #around(ref: string): SnapshotElement | null {
    const element = this.#seen.get(ref)
    return element ? element.parent : UNSEEN
  }

  /** After a look at the whole page. */
  #forgetGone(): void {
    for (const written of this.#written) if (!this.#elements.has(written)) this.#written.delete(written)
    this.#judgeWriting()
  }

  #noteLink(address: string, text: string): void {
    const base = this.#page.kind === 'page' ? this.#page.url : undefined
    if (!URL.canParse(address, base)) return
    const { href } = new URL(address, base)
    const known = this.#links.get(href) ?? []
    if (!known.includes(text)) this.#links.set(href, [...known, text])
    const [oldest] = this.#links.keys()
    if (this.#links.size > MAX_LINKS && oldest !== undefined) this.#links.delete(oldest)
  }

  #dropElements(): void {
    this.#elements = new Map()
    this.#written.clear()
    this.#entries.clear()
    this.#focused = undefined
    this.#seen.clear()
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

function linesOf(sections: readonly AnswerSection[], wanted: AnswerSection['title']) {
  return sections.find(({ title }) => title === wanted)?.lines
}
