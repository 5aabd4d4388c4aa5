import { randomUUID } from 'node:crypto'
import {
  advised,
  type ForeseeContext,
  type Foresight,
  failure,
  type LateDeed,
  type ToolContext,
  type ToolInput,
  type ToolResult,
} from '@velmora/core/tools'
import { isRecord, textIn } from '@velmora/ground'
import { failedCall, type McpCallOptions, type McpToolResult } from '@velmora/mcp'
import type { AutomationServer } from '../AutomationServer.ts'
import { Foreseer, type Look } from '../foresight/Foreseer.ts'
import type { BrowserSettings } from '../launch/BrowserOptions.ts'
import { PageRecovery } from '../PageRecovery.ts'
import { BrowserSession } from '../session/BrowserSession.ts'
import type { KnownLinks } from '../session/KnownLinks.ts'
import type { PageView } from '../session/PageReading.ts'
import { RUN_SCRIPT } from '../session/script.ts'
import { signInOn } from '../session/signIn.ts'
import type { ActingTool, BrowserMapping, ViewingHands, ViewingTool } from '../tools/browserTool.ts'
import { createBrowserMappings } from '../tools/createBrowserMappings.ts'
import type { Door } from '../trial/Door.ts'
import type { Gatekeeper } from '../trial/Gatekeeper.ts'
import { REST_A_MOMENT } from '../trial/gateScripts.ts'
import type { HeldStep } from '../trial/HeldStep.ts'
import type { SentRequest } from '../trial/SentRequest.ts'
import { resultsOf } from './handsFor.ts'
import { KeptBackNews } from './KeptBackNews.ts'
import { LateDeeds, withoutAlong } from './LateDeeds.ts'
import { PageServer } from './PageServer.ts'
import type { PressedPage, Step } from './PressedPage.ts'
import { Presses } from './Presses.ts'
import { LOOK, readAgain, readPage } from './readPage.ts'

/** What the pages of one browser share. */
export interface PageSurroundings {
  readonly settings: BrowserSettings
  readonly server: AutomationServer
  readonly gatekeeper: Gatekeeper
  readonly links: KnownLinks
  /** The kinds of addresses that led to a question, on any page. */
  readonly asking: Set<string>
  /** For a site that asks for a name and password before it shows anything. True once it takes what is known. */
  signInAgain(url: string): Promise<boolean>
  /** A page that was opened anew asks for a password. */
  noteAskedAgain(url: string): void
}

type Running = Pick<BrowserMapping, 'readOnly' | 'timeoutMs'>

/** The protocol's own code for an answer that didn't come in time. */
const REQUEST_TIMEOUT = -32_001

const CUT_OFF = advised(
  'The user did not agree to a message that this page wanted to send. What it sends next would not arrive as it shows, so this step was not run.',
  'Open the page anew with browser_navigate, and go on there.',
)

const CUT_OFF_AGAIN = advised(
  'Each time it is opened, this page tries once more to send the message that the user did not agree to. What it sends after that may not arrive as it shows, so this step was not run.',
  'Do not open it again for this. Tell the user, who can go on there themselves.',
)

/** Nobody waits longer for a page that hangs. */
const REFUSING_MS = 5_000

const RELOAD = 'page => page.reload({ waitUntil: "domcontentloaded" }).then(() => {})'

const SIGN_IN_FORGOTTEN =
  'This page was opened anew. If the user had signed in on it, the site keeps that only while its page stays open, or takes it only from a browser of the same name, and so asks again. Tell them so when you ask them to sign in once more; a box such as "Remember me" may help.'

/**
 * The page that a task works on: its tab, what it shows, what was done to it, and what it wants to send for that.
 * Each step is judged by what it would do there, and nothing of it goes out that nobody has agreed to.
 */
export class TaskPage {
  readonly session: BrowserSession
  readonly #shared: PageSurroundings
  /** Tells its tabs from those of other tasks. */
  readonly #name = randomUUID()
  readonly #server: PageServer
  readonly #door: Door
  readonly #recovery: PageRecovery
  readonly #foreseer: Foreseer
  readonly #presses: Presses
  readonly #late: LateDeeds
  readonly #news = new KeptBackNews()
  readonly #mappings: ReadonlyMap<string, BrowserMapping>
  /** Where it goes on if the browser closes before the next step. */
  returnsTo: string | undefined
  /** It was opened anew, and nobody has looked at it since: what lived only in the page is gone. */
  #isAnew = false

  constructor(shared: PageSurroundings) {
    const { settings, gatekeeper, links, asking } = shared
    const session = new BrowserSession(links, asking)
    const server = new PageServer(shared.server, gatekeeper, this.#name)
    this.session = session
    this.#shared = shared
    this.#server = server
    this.#door = gatekeeper.doorFor(this.#name, session.chain.entered)
    const { navigationTimeoutMs } = settings
    const stopServer = () => shared.server.stop()
    this.#recovery = new PageRecovery({ server, session, navigationTimeoutMs, stopServer })
    this.#foreseer = new Foreseer(session, {
      read: (named, signal) => readPage({ session, server }, named, signal),
      run: (code, signal) => server.ask(RUN_SCRIPT, { code }, { signal, ...LOOK }),
    })
    const page: PressedPage = {
      name: this.#name,
      session,
      server,
      door: this.#door,
      foreseer: this.#foreseer,
      news: this.#news,
      questions: new WeakMap(),
    }
    this.#presses = new Presses(page)
    this.#late = new LateDeeds(page)
    const mappings = createBrowserMappings({ ...settings, session })
    this.#mappings = new Map(mappings.map(mapping => [mapping.name, mapping]))
  }

  /** The browser's tools as this page has them: what they would do depends on what it shows. */
  get mappings(): ReadonlyMap<string, BrowserMapping> {
    return this.#mappings
  }

  /** While a step waits for the user's answer, what it was found to do tells nothing of other calls. */
  viewFor(toolCallId: string): PageView {
    const { held } = this.#door
    return !held || held.toolCallId === toolCallId ? this.session : this.session.untried()
  }

  /** Whether the browser still shows the page that is known. */
  isShown(): boolean {
    return this.session.page().kind === 'page' && !this.#shared.server.mayHaveClosed()
  }

  get hasTab(): boolean {
    return this.#shared.gatekeeper.tabs.placesOf(this.#name).length > 0
  }

  /** Something was entered there, or waits to be sent. */
  get isUnsent(): boolean {
    const reading = this.session.reading()
    // Where the user is to sign in, that was only their name.
    const isSignIn = reading !== null && signInOn(reading) !== undefined
    const isWritten = this.session.chain.entries().some(({ isGiven }) => !isGiven)
    return !this.#door.isEmpty || (!isSignIn && isWritten)
  }

  get isSending(): boolean {
    return this.#door.isSending
  }

  /** Nothing of what was done to it is still to come. */
  get isAtRest(): boolean {
    return this.#door.isAtRest
  }

  /** Runs a script of Velmora's own on the page, which may open another there. */
  async run(code: string, timeoutMs: number): Promise<McpToolResult> {
    await this.#server.openGate({ timeoutMs })
    await this.#comeToFront({ timeoutMs })
    return await this.#door.open(() => this.#server.call(RUN_SCRIPT, { code }, { timeoutMs }))
  }

  /** Runs a script that leaves the page as it is. */
  ask(code: string): Promise<McpToolResult> {
    return this.#server.ask(RUN_SCRIPT, { code }, LOOK)
  }

  /** The user gets the browser for a while, after which the page goes on where it is. */
  leave(): void {
    if (this.session.page().kind === 'page') this.returnsTo ??= this.session.address
    this.session.forget('The user has the browser.')
  }

  /** Opens the page anew where it was left, by a script that is made for its address. */
  async comeBack(script: (url: string) => string, timeoutMs: number): Promise<void> {
    const url = this.returnsTo
    this.returnsTo = undefined
    if (url === undefined || !this.#isLost()) return
    this.#isAnew = true
    await this.run(script(url), timeoutMs).catch(() => {})
    await this.#rest()
    await this.#recovery.findPage()
  }

  /** Where what the user refused would have gone. */
  get refusedPlaces(): readonly string[] {
    return this.#door.refusedPlaces
  }

  /** The user had the page for themselves, and this went out there. */
  noteDoneByUser(requests: readonly SentRequest[]): void {
    for (const id of this.#door.noteDoneByUser(requests)) this.#news.withdraw({ id })
  }

  /** The user said no to what the last step wanted to send, and sees the page next. */
  async refuseHeld(): Promise<void> {
    if (this.#door.held) await this.#refuse(signal => this.#late.refuseHeld(signal))
  }

  /** The browser closes, and takes along what waits. */
  async refuseAll(): Promise<void> {
    if (this.#door.held || !this.#door.isEmpty) await this.#refuse(signal => this.#late.refuseAll(signal))
  }

  async #refuse(refuse: (signal: AbortSignal) => Promise<void>): Promise<void> {
    if (!this.hasTab) return
    const signal = AbortSignal.timeout(REFUSING_MS)
    await this.#server.toFront({ signal, ...LOOK }).catch(() => {})
    await refuse(signal)
  }

  /** Closes its tabs. What is left is the address. */
  async close(): Promise<void> {
    await this.refuseAll()
    // What waits could still go out while its page closes.
    this.#door.end()
    await this.#server.leave({ timeoutMs: LOOK.timeoutMs }).catch(() => {})
    this.#door.beginAnew()
    this.session.forget('The tab was closed.')
  }

  /** Nobody comes back to it. */
  end(): void {
    this.#shared.gatekeeper.removeDoor(this.#name)
  }

  async execute(mapping: BrowserMapping, input: ToolInput, ctx: ToolContext): Promise<ToolResult> {
    const { acting, viewing } = mapping
    const { signal, toolCallId } = ctx
    const held = this.#door.heldFor(toolCallId)
    const approved = ctx.approved && { ...ctx.approved, details: withoutAlong(ctx.approved.details ?? []) }
    let running: Running = LOOK
    let own: ToolResult
    try {
      if (this.hasTab || !this.#isLost()) await this.#comeToFront({ signal, ...LOOK })
      const late = await this.#settleBefore(mapping, input, ctx, held)
      if (late) return { ...failure('Something has yet to happen.'), late }
      if (acting && !held && this.#door.isCutOff) return failure(this.#cutOff)
      if (this.#isLost() && !viewing?.runsAnywhere) return await this.#recovery.insteadOfStep()
      const prepared = (await mapping.prepare?.(input)) ?? { ok: true, input }
      if (!prepared.ok) return failure(prepared.message)
      const look: Look =
        acting && !held
          ? await this.#foreseer.lastLook(mapping, input, approved, signal)
          : { view: this.session }
      if (look.refusal) return look.refusal
      running = mapping
      const step = { mapping, input: prepared.input, ctx, look }
      own = viewing ? await this.#view(viewing, step) : await this.#presses.act(acting, step, held)
      if (own.judgeAgain || own.unread) return own
      const inVain = this.#waitsInVain(mapping, input, own) ? this.#late.findQuiet() : undefined
      if (inVain) return { ...own, late: inVain }
    } catch (error) {
      this.session.forget('A browser step did not finish.')
      // The engine says itself why it ended the step.
      if (signal.aborted) throw error
      const isStuck = isRecord(error) && error.code === REQUEST_TIMEOUT
      return isStuck ? this.#recovery.afterStuckCall(running) : failedCall(error, running.readOnly)
    }
    const said = (texts: readonly string[]) => texts.map(text => ({ type: 'text' as const, text }))
    // By what was kept back, the page may show something else than there is.
    const before = said(this.#news.take(own.ok && viewing?.opensPage === true))
    const after = said([...this.#newDownloads(own), ...this.#forgotten(mapping.name)])
    const result = { ...own, content: [...before, ...own.content, ...after] }
    if (this.#isLost()) await this.#recovery.findPage()
    return isRecord(result.data) && result.data.loadTimedOut === true
      ? this.#recovery.afterSlowLoad(result.data)
      : result
  }

  async foresee(
    mapping: BrowserMapping | undefined,
    input: ToolInput,
    { signal, toolCallId }: ForeseeContext,
  ): Promise<Foresight> {
    const held = this.#door.heldFor(toolCallId)
    if (held) return this.#foreseer.tellWanted(held.question, held.wanted)
    if (this.isShown()) await this.#comeToFront({ signal, ...LOOK })
    await this.#late.await(mapping, input, signal)
    const seen: Foresight = mapping?.acting
      ? await this.#foreseeStep(mapping, input, signal)
      : { possible: true }
    const details = seen.possible ? (seen.details ?? []) : []
    const late = this.#late.find(mapping, input, details)
    if (late) return { possible: true, late }
    if (!seen.possible || !mapping?.acting) return seen
    const along = this.#late.along
    return along.length > 0 ? { ...seen, details: [...details, ...along] } : seen
  }

  async #foreseeStep(
    mapping: Extract<BrowserMapping, { readonly acting: ActingTool }>,
    input: ToolInput,
    signal: AbortSignal,
  ): Promise<Foresight> {
    if (this.#door.isCutOff) return { possible: false, result: failure(this.#cutOff) }
    if (this.isShown()) return this.#foreseer.foresee(mapping, input, signal)
    // The browser closed since the page was read. Its elements went with it, and so did what it asked.
    const isAnswered = mapping.acting.isAnswer && !this.session.modalState()
    return isAnswered || mapping.refs?.(input).length
      ? { possible: false, result: await this.#recovery.insteadOfStep() }
      : { possible: true }
  }

  /** Waits for what the page has put off. Gives what the user is to be asked about, or what they agreed to in vain. */
  async finish(signal: AbortSignal): Promise<string | LateDeed | undefined> {
    const inVain = this.#news.takeInVain()
    if (inVain || !this.isShown()) return inVain
    await this.#comeToFront({ signal, ...LOOK })
    await this.#late.await(undefined, {}, signal)
    return this.#late.find(undefined, {}) ?? this.#news.takeInVain()
  }

  /** Whether a question about a call has become vain. Then it is taken back. */
  takeBack(toolCallId: string): boolean {
    return this.#late.takeBack(toolCallId)
  }

  /** The user has decided about what came late. */
  settle(isAgreed: boolean): Promise<void> {
    return this.#late.settle(isAgreed)
  }

  /** Gives what the user has to decide about before a step. With their "yes" to it, first goes out what waits. */
  async #settleBefore(
    mapping: BrowserMapping,
    input: ToolInput,
    { approved, signal }: ToolContext,
    held: HeldStep | undefined,
  ): Promise<LateDeed | undefined> {
    if (approved) this.#late.agree(approved)
    if (held) return undefined
    await this.#late.await(mapping, input, signal)
    if (approved) await this.#late.clear(signal)
    return this.#late.find(mapping, input)
  }

  /** Perhaps for something that waits for the user. */
  #waitsInVain(mapping: BrowserMapping, input: ToolInput, { ok }: ToolResult): boolean {
    const target = this.session.element(mapping.refs?.(input).at(-1) ?? '')
    return !ok && (mapping.name === 'browser_wait_for' || target?.flags.includes('disabled') === true)
  }

  /** Looks at the page, or opens another. */
  async #view(viewing: ViewingTool, { mapping, input, ctx }: Step): Promise<ToolResult> {
    const { timeoutMs } = mapping
    const { signal } = ctx
    const call: ViewingHands['call'] = (tool, args) => this.#server.call(tool, args, { signal, timeoutMs })
    const resultOf = resultsOf(mapping, input)
    const run = async () =>
      viewing.run
        ? await viewing.run(input, {
            view: this.session,
            call,
            resultOf,
            read: () => this.#server.read([], { signal, timeoutMs }),
            dismiss: () =>
              this.#server.call('browser_handle_dialog', { accept: false }, { signal, timeoutMs }),
            tabs: args => this.#server.manageTabs(args, { signal, timeoutMs }),
            endBrowser: async () => {
              await this.#shared.server.stop()
              await this.#server.openGate({ signal, ...LOOK })
            },
            signInAgain: url => this.#shared.signInAgain(url),
          })
        : resultOf(await call(viewing.name, mapping.toServerArgs(input)))
    if (!viewing.opensPage) return await run()
    this.session.chain.leave()
    await this.#server.openGate({ signal, ...LOOK })
    await this.#comeToFront({ signal, ...LOOK })
    const isSame = this.#leadsToSame(textIn(input, 'url'))
    return await this.#door.open(async () => {
      if (isSame) {
        const answer = await this.#server.call(RUN_SCRIPT, { code: RELOAD }, { signal, timeoutMs })
        this.session.apply('browser_navigate', answer, {})
      }
      const result = await run()
      // What a part of the same page still fetches then is no matter of what was pressed before.
      if (result.ok && !this.session.modalState()) await this.#rest()
      return result
    }, ctx.approved !== undefined)
  }

  /** Many a page that opened has yet to fetch what it shows, and the agent would only read that it loads. */
  async #rest(): Promise<void> {
    await this.ask(REST_A_MOMENT).catch(() => {})
  }

  /**
   * Whether an address leads to a place on the page that is open, where the browser would leave that as it is, with all that it
   * shows as done.
   */
  #leadsToSame(url: string): boolean {
    const page = this.session.page()
    const [address, place] = url.split(/#(.*)/s)
    if (page.kind !== 'page' || place === undefined || page.url.replace(/#.*/s, '') !== address) return false
    return page.url === url || this.#door.isDistrusted
  }

  async #comeToFront(options: McpCallOptions): Promise<void> {
    const tabs = await this.#server.toFront(options)
    if (!tabs || this.#isLost()) return
    const before = this.session.page()
    this.session.apply('browser_tabs', tabs, { action: 'list' })
    const isClosed = before.kind === 'page' && this.session.page().kind === 'blank'
    if (isClosed) this.session.forget('The tab was closed.')
    const signal = options.signal ?? AbortSignal.timeout(LOOK.timeoutMs)
    if (this.session.hasMoved) await readAgain({ session: this.session, server: this.#server }, signal)
  }

  get #cutOff() {
    return this.#door.isCutOffAgain ? CUT_OFF_AGAIN : CUT_OFF
  }

  #isLost(): boolean {
    return this.session.page().kind === 'unknown'
  }

  /** What the agent has yet to hear of files that came. */
  #newDownloads({ content }: ToolResult): readonly string[] {
    const isSaid = (line: string) => content.some(part => part.type === 'text' && part.text.includes(line))
    return this.#server.takeDownloads().filter(line => !isSaid(line))
  }

  /** Some sites keep a sign-in nowhere but in the open page. */
  #forgotten(tool: string): readonly string[] {
    if (tool !== 'browser_snapshot' || !this.#isAnew) return []
    this.#isAnew = false
    const elements = [...(this.session.reading()?.elements.values() ?? [])]
    const asks = elements.some(({ flags, text }) => flags.includes('secret') && text === '')
    if (!asks) return []
    this.#shared.noteAskedAgain(this.session.address ?? '')
    return [SIGN_IN_FORGOTTEN]
  }
}
