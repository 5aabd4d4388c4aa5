import type { ToolInput } from '@velmora/core/tools'
import { numberIn, textIn } from '@velmora/ground'
import type { McpCallOptions, McpToolResult } from '@velmora/mcp'
import type { AutomationServer } from '../AutomationServer.ts'
import { answerText, splitSections } from '../session/answerSections.ts'
import { EMPTY_FRAMES } from '../session/emptyFrames.ts'
import { factsScript } from '../session/factsScript.ts'
import { factsIn } from '../session/pageFacts.ts'
import { RUN_SCRIPT } from '../session/script.ts'
import type { PageAnswer } from '../tools/browserTool.ts'
import { downloadsIn } from '../tools/results.ts'
import type { Gatekeeper } from '../trial/Gatekeeper.ts'
import { CLOSE_STUCK, claimedIn, claimScript } from '../trial/gateScripts.ts'
import { ownTabsOnly } from './ownTabsOnly.ts'

/** A frame that never loads, such as an advertisement, would keep the whole page from being read. */
const FRAME_PATIENCE_MS = 8_000

/** The automation server as one task's page has it: with no tabs but its own. */
export class PageServer {
  readonly #server: AutomationServer
  readonly #gatekeeper: Gatekeeper
  readonly #owner: string
  /** Told by answers that the agent didn't get. */
  #downloads: string[] = []

  constructor(server: AutomationServer, gatekeeper: Gatekeeper, owner: string) {
    this.#server = server
    this.#gatekeeper = gatekeeper
    this.#owner = owner
  }

  /**
   * Puts the page's own tab in front, where all calls go to, and opens one where it has none. Gives the tabs if it
   * wasn't there before.
   */
  async toFront(options: McpCallOptions): Promise<McpToolResult | undefined> {
    const { tabs } = this.#gatekeeper
    if (tabs.isInFront(this.#owner)) return undefined
    if (tabs.isEmpty) await this.#gatekeeper.openGate(this.#runs(options))
    const place = tabs.placeFor(this.#owner)
    if (place === undefined) await this.#openTab(options)
    else await this.#select(place, options)
    return await this.ask('browser_tabs', { action: 'list' }, options)
  }

  /** It has closed by itself. */
  get hasLostTab(): boolean {
    return this.#gatekeeper.tabs.hasLost(this.#owner)
  }

  /** Gives the page's tabs, with its own in front. */
  async find(options: McpCallOptions): Promise<McpToolResult> {
    return (await this.toFront(options)) ?? (await this.ask('browser_tabs', { action: 'list' }, options))
  }

  /** Has the gate stand there before the browser shows a page. */
  async openGate(options: McpCallOptions): Promise<void> {
    if (await this.#gatekeeper.openGate(this.#runs(options))) await this.toFront(options)
  }

  async call(name: string, args: ToolInput, options: McpCallOptions): Promise<McpToolResult> {
    const answer = await this.#server.call(name, args, options)
    return ownTabsOnly(answer, this.#gatekeeper.tabs.placesOf(this.#owner), name === 'browser_tabs')
  }

  /** For Velmora's own use. What the answer says of downloads, the server says only once. */
  async ask(name: string, args: ToolInput, options: McpCallOptions): Promise<McpToolResult> {
    const answer = await this.call(name, args, options)
    this.#downloads.push(...downloadsIn(splitSections(answerText(answer.content))))
    return answer
  }

  /** Lists, opens, chooses or closes tabs of the page's own. */
  async manageTabs(args: ToolInput, options: McpCallOptions): Promise<McpToolResult> {
    const { tabs } = this.#gatekeeper
    const index = numberIn(args, 'index')
    const place = index === undefined ? tabs.placeFor(this.#owner) : tabs.placesOf(this.#owner)[index]
    if (args.action === 'new') {
      await this.#openTab(options)
      const url = textIn(args, 'url')
      const answer = url ? await this.call('browser_navigate', { url }, options) : undefined
      if (answer?.isError) return answer
    } else if (args.action !== 'list') {
      if (place === undefined) return NO_SUCH_TAB
      if (args.action === 'select') await this.#select(place, options)
      else await this.#close(place, options)
      await this.toFront(options)
    }
    return await this.call('browser_tabs', { action: 'list' }, options)
  }

  /** Closes what hangs: the page's own tab, or else any other. Gives whether it was its own. */
  async closeStuck(options: McpCallOptions): Promise<boolean> {
    await this.#runs(options)(CLOSE_STUCK)
    return !this.#gatekeeper.tabs.isInFront(this.#owner)
  }

  /** Closes all tabs of the page. */
  async leave(options: McpCallOptions): Promise<void> {
    const { tabs } = this.#gatekeeper
    const places = tabs.placesOf(this.#owner)
    // A browser without any tab may end, and forget who signed in.
    if (places.length === tabs.count) await this.#server.call('browser_tabs', { action: 'new' }, options)
    for (const place of places.toReversed()) await this.#close(place, options)
  }

  /** Reads the whole page, with the hints of the elements that a step names. Some pages still build themselves meanwhile. */
  async read(named: readonly string[], options: McpCallOptions, tries = 3): Promise<PageAnswer> {
    const emptyFrames = () => void this.call(RUN_SCRIPT, { code: EMPTY_FRAMES }, options).catch(() => {})
    const timer = setTimeout(emptyFrames, FRAME_PATIENCE_MS)
    const outline = this.ask('browser_snapshot', { boxes: true }, options)
    const answer = await outline.finally(() => clearTimeout(timer))
    const code = factsScript(answerText(answer.content), named)
    const facts = factsIn(answer.isError ? answer : await this.ask(RUN_SCRIPT, { code }, options))
    return facts.isChanging && tries > 1 ? await this.read(named, options, tries - 1) : { answer, facts }
  }

  /** What the agent has yet to hear of files that came. */
  takeDownloads(): readonly string[] {
    return this.#downloads.splice(0)
  }

  async #select(place: number, options: McpCallOptions): Promise<void> {
    const { tabs } = this.#gatekeeper
    const id = tabs.idAt(place)
    const { isError } = await this.#server.call('browser_tabs', { action: 'select', index: place }, options)
    if (!isError) tabs.choose(this.#owner, id)
  }

  async #close(place: number, options: McpCallOptions): Promise<void> {
    const { tabs } = this.#gatekeeper
    const id = tabs.idAt(place)
    await this.#server.call('browser_tabs', { action: 'close', index: place }, options)
    tabs.noteClosed(id)
  }

  #runs(options: McpCallOptions): (code: string) => Promise<McpToolResult> {
    return code => this.#server.call(RUN_SCRIPT, { code }, options)
  }

  /** A new browser shows a tab of nobody's. */
  async #openTab(options: McpCallOptions): Promise<void> {
    const { tabs } = this.#gatekeeper
    const [free] = tabs.placesOf('')
    if (free === undefined) await this.#server.call('browser_tabs', { action: 'new' }, options)
    else await this.#server.call('browser_tabs', { action: 'select', index: free }, options)
    const answer = await this.#runs(options)(claimScript(this.#owner))
    const id = claimedIn(answerText(answer.content))
    if (id) tabs.choose(this.#owner, id)
  }
}

const NO_SUCH_TAB: McpToolResult = {
  content: [{ type: 'text', text: '### Error\nError: There is no such tab.' }],
  isError: true,
}
