import { mkdir, rm } from 'node:fs/promises'
import {
  asksBefore,
  type ForeseeContext,
  type Foresight,
  failure,
  type ProviderStatus,
  type ToolContext,
  type ToolDescriptor,
  type ToolInput,
  type ToolResult,
} from '@velmora/core/tools'
import { defaultRedactor, isRecord, textIn } from '@velmora/ground'
import { failedCall, McpServerConnection, McpToolProvider } from '@velmora/mcp'
import { AutomationServer } from './AutomationServer.ts'
import { Foreseer, type Look, type SeenPage } from './foresight/Foreseer.ts'
import type { BrowserChannel, BrowserSettings } from './launch/BrowserOptions.ts'
import { prepareProfile } from './launch/prepareProfile.ts'
import { browserRegistryDir, buildServerSpec } from './launch/serverSpec.ts'
import { PageRecovery, RECOVERY_TIMEOUT_MS } from './PageRecovery.ts'
import { removeConsoleLogs } from './removeConsoleLogs.ts'
import { BrowserSession } from './session/BrowserSession.ts'
import type { PageReading, PageView } from './session/PageReading.ts'
import { RUN_SCRIPT } from './session/script.ts'
import type { BrowserMapping, Hands } from './tools/browserTool.ts'
import { createBrowserMappings } from './tools/createBrowserMappings.ts'
import { changedPage } from './tools/results.ts'
import { type KeptBack, Trial } from './trial/Trial.ts'
import { stagingDir } from './uploads.ts'
import { BrowserPages } from './window/BrowserPages.ts'

/** Between a step's own time limit and the engine's, there is room to find the page again. */
const RECOVERY_MARGIN_MS = 15_000
const HOUR_MS = 3_600_000
/** The protocol's own code for an answer that didn't come in time. */
const REQUEST_TIMEOUT = -32_001

const SIGN_IN_FORGOTTEN =
  'This page was opened anew. If the user had signed in on it, the site keeps that only while its page stays open, and so asks again. Tell them so when you ask them to sign in once more; a box such as "Remember me" may help.'

const KEPT_BACK: Readonly<Record<KeptBack, string>> = {
  unasked:
    'After the last step, the page wanted to send something that nobody had agreed to, so it was kept back. Repeat that step if it should go: then the user is asked.',
  refused:
    'Nothing of the step that the user did not agree to was sent. The page may show it as done all the same: to see how things are, open it anew.',
}

type Running = Pick<BrowserMapping, 'readOnly' | 'timeoutMs'>

/** What comes before a step changes nothing, whatever becomes of it. */
const LOOK: Running = { readOnly: true, timeoutMs: 20_000 }

const CHANNEL_LABEL: Readonly<Record<BrowserChannel, string>> = {
  msedge: 'Microsoft Edge',
  chrome: 'Google Chrome',
  chromium: 'Chromium',
}

/**
 * The agent's own browser. Its steps are judged by what the tab shows, so no step runs while that isn't known, and a
 * page that never finishes loading is stopped.
 *
 * Where to read on: `createBrowserMappings` lists the tools, `consequence` judges what a step would do, `Trial` finds it
 * out where nobody can tell, `Foreseer` shows it to the user, `BrowserPages` hands the page over to them, `BrowserSession`
 * knows what the tab shows, and `AutomationServer` is the outside program that drives the browser.
 */
export class BrowserToolProvider extends McpToolProvider {
  readonly #settings: BrowserSettings
  readonly #session: BrowserSession
  readonly #mappingsByName: ReadonlyMap<string, BrowserMapping>
  readonly #stagingDir: string
  readonly #registryDir: string
  readonly #server: AutomationServer
  readonly #recovery: PageRecovery
  readonly #foreseer: Foreseer
  readonly #trial = new Trial()
  /** What the agent has yet to hear of things that never went out. */
  readonly #keptBack: ToolResult['content'][number][] = []
  readonly userPages: BrowserPages
  /** The call that keeps the browser open; no step may run beside it. */
  #staying: Promise<unknown> | undefined
  #listed: { readonly from: readonly ToolDescriptor[]; readonly tools: readonly ToolDescriptor[] } | undefined

  constructor(settings: BrowserSettings) {
    const session = new BrowserSession()
    const connection = new McpServerConnection(buildServerSpec(settings), defaultRedactor, state => {
      if (state !== 'ready') session.reset()
    })
    const mappings = createBrowserMappings({ ...settings, session })
    super(connection, mappings)
    const { navigationTimeoutMs, headless, idleTimeoutMs } = settings
    const server = new AutomationServer(connection, idleTimeoutMs ?? (headless ? HOUR_MS : 0))
    const stopServer = () => connection.stop()
    this.#server = server
    this.#recovery = new PageRecovery({ server, session, navigationTimeoutMs, stopServer })
    this.#foreseer = new Foreseer(session, {
      read: (named, signal) => this.#read(named, signal),
      run: (code, signal) => server.ask(RUN_SCRIPT, { code }, { signal, ...LOOK }),
    })
    const timeoutMs = navigationTimeoutMs + RECOVERY_TIMEOUT_MS
    this.userPages = new BrowserPages(settings, session, {
      run: code => server.call(RUN_SCRIPT, { code }, { timeoutMs }),
      isOpen: () => this.#showsPage(),
      close: () => this.#closeBrowser(),
      find: () => this.#recovery.findPage(),
    })
    this.#settings = settings
    this.#session = session
    this.#mappingsByName = new Map(mappings.map(mapping => [mapping.name, mapping]))
    this.#stagingDir = stagingDir(settings.outputDir)
    this.#registryDir = browserRegistryDir(settings.profileDir)
  }

  override async start(): Promise<void> {
    const { profileDir, outputDir } = this.#settings
    if (this.connection.state === 'stopped' || this.connection.state === 'failed') {
      await prepareProfile(profileDir)
      await mkdir(outputDir, { recursive: true })
      await this.#removeLeftovers()
      await removeConsoleLogs(outputDir)
    }
    await super.start()
  }

  override async stop(): Promise<void> {
    await this.userPages.stop()
    await this.#closeBrowser()
    await super.stop()
    this.#session.reset()
    await this.#removeLeftovers()
  }

  override list(): readonly ToolDescriptor[] {
    const from = super.list()
    if (this.#listed?.from !== from) {
      const tools = from.map(tool => {
        const timeoutMs = tool.timeoutMs + RECOVERY_MARGIN_MS
        const mapping = this.#mappingsByName.get(tool.name)
        if (!mapping?.opensPage) return { ...tool, timeoutMs }
        const classify: ToolDescriptor['classify'] = (input, { carries }) => {
          const address = textIn(mapping.toServerArgs(input), 'url')
          return asksBefore(mapping.classify(input), address ? carries?.(address) : undefined)
        }
        return { ...tool, timeoutMs, classify }
      })
      this.#listed = { from, tools }
    }
    return this.#listed.tools
  }

  override status(): ProviderStatus {
    const status = super.status()
    if (status.state !== 'ready') return status
    const { channel, headless, sandbox } = this.#settings
    const window = headless ? 'headless' : 'visible window'
    const risk = sandbox ? '' : ', without its sandbox'
    return { ...status, detail: `${status.detail} · ${CHANNEL_LABEL[channel]}, ${window}${risk}` }
  }

  override async execute(name: string, input: ToolInput, ctx: ToolContext): Promise<ToolResult> {
    const mapping = this.#mappingsByName.get(name)
    if (!mapping) return super.execute(name, input, ctx)
    await this.#staying
    if (this.#server.mayHaveClosed()) this.#session.forget('The browser may have closed after being idle.')
    await this.userPages.goOn(ctx.task.id)
    const { signal, toolCallId } = ctx
    const agreed = this.#trial.heldFor(toolCallId)
    if (!agreed) await this.#makeWay(mapping.readOnly, signal)
    if (this.#isLost() && !mapping.opensPage) return this.#recovery.insteadOfStep()

    const prepared = (await mapping.prepare?.(input)) ?? { ok: true, input }
    if (!prepared.ok) return failure(prepared.message)
    let running: Running = LOOK
    let own: ToolResult
    try {
      const look: Look =
        actsOnPage(mapping) && !agreed
          ? await this.#foreseer.lastLook(mapping, input, ctx.approved, signal)
          : { view: this.#session }
      if (look.refusal) return look.refusal
      running = mapping
      if (mapping.opensPage) this.#session.chain.leave()
      const before = this.#session.reading()
      const hands = this.#hands(mapping, input, look.view, signal)
      const { consequential, reversible } = mapping.classify(input, look.view)
      this.#session.noteEntered(mapping.enters?.(input, look.view) ?? [])
      const tried = ctx.approved ? undefined : mapping.tries(input, look.view)
      if (agreed) {
        // It was judged anew, or the engine would know nothing of what waits.
        own = tried ? this.#gaveUp() : await this.#release(hands)
        // On another page, there is nothing left to do.
        if (own.ok && mapping.hasParts && this.#session.reading()) {
          await hands.look()
          own = await mapping.run(prepared.input, hands)
        }
      } else if (tried) {
        this.#session.noteTried(tried)
        const act: Hands['act'] = code => this.#try(code, toolCallId, look, hands, signal)
        own = await mapping.run(prepared.input, { ...hands, act })
      } else own = await mapping.run(prepared.input, hands)
      if (own.judgeAgain) return own
      if (own.ok && consequential && !reversible) this.#session.noteSent()
      if (actsOnPage(mapping) && this.#session.reading() === before) await this.#readAgain(signal)
    } catch (error) {
      this.#session.forget('A browser step did not finish.')
      // The engine says itself why it ended the step.
      if (signal.aborted) throw error
      const isStuck = isRecord(error) && error.code === REQUEST_TIMEOUT
      return isStuck ? this.#recovery.afterStuckCall(running) : failedCall(error, running.readOnly)
    }
    const news = [...this.#newDownloads(own), ...this.#forgotten(name), ...this.#keptBack.splice(0)]
    const result = { ...own, content: [...own.content, ...news] }
    if (this.#isLost()) await this.#recovery.findPage()
    return isRecord(result.data) && result.data.loadTimedOut === true
      ? this.#recovery.afterSlowLoad(result.data)
      : result
  }

  async foresee(name: string, input: ToolInput, { signal, toolCallId }: ForeseeContext): Promise<Foresight> {
    await this.#staying
    const held = this.#trial.heldFor(toolCallId)
    if (held) return this.#foreseer.tellWanted(held.question, held.wanted)
    const mapping = this.#mappingsByName.get(name)
    await this.#makeWay(mapping?.readOnly === true, signal)
    if (!mapping || !actsOnPage(mapping)) return { possible: true }
    if (this.#showsPage()) return this.#foreseer.foresee(mapping, input, signal)
    // The browser closed since the page was read, and its elements went with it.
    return mapping.refs?.(input).length
      ? { possible: false, result: await this.#recovery.insteadOfStep() }
      : { possible: true }
  }

  /** The user decides about the page that shows now, so the browser doesn't close for being idle. */
  stayReady(): void {
    const isNeeded = this.#session.page().kind === 'page' && this.#server.isHalfIdle()
    if (isNeeded) this.#staying = this.#recovery.findPage()
  }

  /** Does what only a trial can judge. Where the page then wants to send something, the step is judged by that. */
  async #try(
    code: string,
    toolCallId: string,
    { view, ask }: SeenPage,
    hands: Hands,
    signal: AbortSignal,
  ): Promise<ToolResult> {
    await this.#makeWay(false, signal)
    const question = (await ask?.()) ?? { possible: true }
    const { answer, wanted } = await this.#trial.act(code, view.page(), script =>
      hands.call(RUN_SCRIPT, { code: script }),
    )
    if (answer) return hands.resultOf(answer)
    this.#trial.hold({ toolCallId, question, wanted })
    this.#session.noteSending()
    return { ok: false, content: [], sideEffect: 'none', untrusted: false, judgeAgain: true }
  }

  async #release(hands: Hands): Promise<ToolResult> {
    const answer = await this.#trial.release(code => hands.call(RUN_SCRIPT, { code }))
    if (!answer) return this.#gaveUp()
    this.#session.chain.askedAbout()
    return hands.resultOf(answer)
  }

  #gaveUp(): ToolResult {
    return changedPage(this.#session.page(), 'The page has changed', 'nothing was sent')
  }

  /** What a trial put off must not go out while another step is under way. */
  async #makeWay(isReading: boolean, signal: AbortSignal): Promise<void> {
    const run = (code: string) => this.#server.ask(RUN_SCRIPT, { code }, { signal, ...LOOK })
    // A page that doesn't answer sends nothing either, and the step finds out.
    const keptBack = await this.#trial.makeWay(isReading, run).catch(() => undefined)
    if (!keptBack) return
    if (keptBack === 'unasked') this.#session.noteSending()
    this.#keptBack.push({ type: 'text', text: KEPT_BACK[keptBack] })
  }

  #isLost(): boolean {
    return this.#session.page().kind === 'unknown'
  }

  /** Whether the browser still shows the page that the session knows. */
  #showsPage(): boolean {
    return this.#session.page().kind === 'page' && !this.#server.mayHaveClosed()
  }

  #hands(mapping: BrowserMapping, input: ToolInput, view: PageView, signal: AbortSignal): Hands {
    const { timeoutMs } = mapping
    const call: Hands['call'] = (tool, args) => this.#server.call(tool, args, { signal, timeoutMs })
    const resultOf: Hands['resultOf'] = (answer, own = input, facts = undefined) =>
      mapping.fromServerResult(answer, own, facts)
    return {
      view,
      call,
      act: async code => resultOf(await call(RUN_SCRIPT, { code })),
      read: () => this.#server.read([], { signal, timeoutMs }),
      look: async () => {
        await this.#readAgain(signal)
        return this.#session
      },
      resultOf,
      endBrowser: () => this.connection.stop(),
      signInAgain: url => this.userPages.signInAgain(url),
    }
  }

  async #read(named: readonly string[], signal: AbortSignal): Promise<PageReading | null> {
    const { answer, facts } = await this.#server.read(named, { signal, ...LOOK })
    return this.#session.apply('browser_snapshot', answer, {}, facts).reading
  }

  /** The next step is judged by what this one left. Another page has to be read first anyway. */
  async #readAgain(signal: AbortSignal): Promise<void> {
    if (!this.#session.reading() || this.#session.modalState()) return
    // What was done is done, whatever becomes of the look.
    const reading = await this.#read([], signal).catch(() => null)
    if (this.#session.reading()) this.#session.judgeBy(reading)
  }

  /** What the agent has yet to hear of files that came. */
  #newDownloads({ content }: ToolResult): ToolResult['content'] {
    const isSaid = (line: string) => content.some(part => part.type === 'text' && part.text.includes(line))
    const lines = this.#server.takeDownloads().filter(line => !isSaid(line))
    return lines.map(text => ({ type: 'text', text }))
  }

  /** Some sites keep a sign-in nowhere but in the open page. */
  #forgotten(tool: string): ToolResult['content'] {
    if (tool !== 'browser_snapshot' || !this.userPages.takeAnew()) return []
    const elements = [...(this.#session.reading()?.elements.values() ?? [])]
    const asks = elements.some(({ flags, text }) => flags.includes('secret') && text === '')
    return asks ? [{ type: 'text', text: SIGN_IN_FORGOTTEN }] : []
  }

  async #closeBrowser(): Promise<void> {
    if (!this.#session.used) return
    // What waits could still go out while its page closes.
    const run = (code: string) => this.#server.call(RUN_SCRIPT, { code }, { timeoutMs: 5_000 })
    await this.#trial.end(run).catch(() => {})
    await this.#server.closeBrowser()
  }

  async #removeLeftovers(): Promise<void> {
    for (const folder of [this.#stagingDir, this.#registryDir]) {
      await rm(folder, { recursive: true, force: true }).catch(() => {})
    }
  }
}

function actsOnPage({ readOnly, opensPage }: BrowserMapping): boolean {
  return !readOnly && !opensPage
}
