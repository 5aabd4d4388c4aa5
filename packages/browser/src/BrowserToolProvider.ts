import { existsSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import {
  type ForeseeContext,
  type Foresight,
  failure,
  type ProviderStatus,
  type ToolContext,
  type ToolDescriptor,
  type ToolInput,
  type ToolResult,
} from '@velmora/core/tools'
import { defaultRedactor, isRecord, type JsonRecord, textIn } from '@velmora/ground'
import {
  failedCall,
  type McpCallOptions,
  McpServerConnection,
  McpToolProvider,
  type McpToolResult,
} from '@velmora/mcp'
import { dependsOnFocus } from './consequence/classifyKey.ts'
import { Foreseer } from './foresight/Foreseer.ts'
import { isSameMeanwhile } from './foresight/isSameMeanwhile.ts'
import type { BrowserChannel, BrowserSettings } from './launch/BrowserOptions.ts'
import { browserRegistryDir, buildServerSpec } from './launch/serverSpec.ts'
import { removeConsoleLogs } from './removeConsoleLogs.ts'
import { normalizeNavigationUrl, siteOf } from './session/addresses.ts'
import { answerText, splitSections } from './session/answerSections.ts'
import { BrowserSession } from './session/BrowserSession.ts'
import { fieldKindsScript, withFieldKinds } from './session/fieldKinds.ts'
import { RUN_SCRIPT } from './session/script.ts'
import type { BrowserMapping } from './tools/browserTool.ts'
import { createBrowserMappings } from './tools/createBrowserMappings.ts'
import { changedPage, downloadsIn, pageData, wholeSeconds } from './tools/results.ts'
import { stageUploads, uploadPaths } from './uploads.ts'
import { BrowserPages } from './window/BrowserPages.ts'

/** Between a step's own time limit and the engine's, there is room to find the page again. */
const RECOVERY_MARGIN_MS = 15_000
const RECOVERY_TIMEOUT_MS = 10_000
const CLOSE_TIMEOUT_MS = 5_000
/** A step may not begin while the browser is about to close. */
const IDLE_MARGIN_MS = 5_000
const HOUR_MS = 3_600_000
/** The protocol's own code for an answer that didn't come in time. */
const REQUEST_TIMEOUT = -32_001

type Running = Pick<BrowserMapping, 'readOnly' | 'timeoutMs'>

/** What comes before a step changes nothing, whatever becomes of it. */
const LOOK: Running = { readOnly: true, timeoutMs: 20_000 }

/** Where inputs name elements. */
const REFERRING = ['ref', 'startRef', 'fields']

/** The tools that work without knowing what the tab shows. */
const ADDRESS_TOOLS = ['browser_navigate', 'browser_tabs']

const CHANNEL_LABEL: Readonly<Record<BrowserChannel, string>> = {
  msedge: 'Microsoft Edge',
  chrome: 'Google Chrome',
  chromium: 'Chromium',
}

/**
 * The agent's own browser. Its steps are judged by what the tab shows, so no step runs while that isn't known, and a
 * page that never finishes loading is stopped.
 *
 * Where to read on: `createBrowserMappings` lists the tools, `consequence` judges what a step would do, `Foreseer` shows
 * it to the user, `BrowserPages` hands the page over to them, `BrowserSession` knows what the tab shows, and
 * `launch/serverSpec` starts the outside program that drives the browser.
 */
export class BrowserToolProvider extends McpToolProvider {
  readonly #settings: BrowserSettings
  readonly #session: BrowserSession
  readonly #mappingsByName: ReadonlyMap<string, BrowserMapping>
  readonly #stagingDir: string
  readonly #registryDir: string
  /** After how long without a call the browser closes by itself; 0 for never. */
  readonly #idleCloseMs: number
  readonly #foreseer: Foreseer
  readonly userPages: BrowserPages
  #lastCallStarted = 0
  /** The server knows only the elements of its last snapshot, and that was of one. */
  #isNarrow = false
  /** Told by answers that the agent didn't get. */
  #downloads: string[] = []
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
    this.#foreseer = new Foreseer(session, (name, args, signal) => this.#ask(name, args, { signal, ...LOOK }))
    const timeoutMs = settings.navigationTimeoutMs + RECOVERY_TIMEOUT_MS
    this.userPages = new BrowserPages(settings, session, {
      run: code => this.#call(RUN_SCRIPT, { code }, { timeoutMs }),
      isOpen: () => session.page().kind === 'page' && !this.#mayHaveClosed(),
      close: () => this.#closeBrowser(),
      find: () => this.#resync(),
    })
    this.#settings = settings
    this.#session = session
    this.#mappingsByName = new Map(mappings.map(mapping => [mapping.name, mapping]))
    this.#stagingDir = join(settings.outputDir, 'uploads')
    this.#registryDir = browserRegistryDir(settings.profileDir)
    this.#idleCloseMs = settings.idleTimeoutMs ?? (settings.headless ? HOUR_MS : 0)
  }

  override async start(): Promise<void> {
    const { profileDir, outputDir } = this.#settings
    if (this.connection.state === 'stopped' || this.connection.state === 'failed') {
      await mkdir(profileDir, { recursive: true })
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
      const tools = from.map(tool => ({ ...tool, timeoutMs: tool.timeoutMs + RECOVERY_MARGIN_MS }))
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
    if (this.#mayHaveClosed()) this.#session.forget('The browser may have closed after being idle.')
    await this.userPages.goOn(ctx.task.id)
    if (this.#isLost() && !ADDRESS_TOOLS.includes(name)) return this.#findPageAgain()

    const prepared = await this.#prepare(name, input)
    if (!prepared.ok) return failure(prepared.message)
    const { signal } = ctx
    let running: Running = LOOK
    let raw: McpToolResult
    try {
      if (this.#isNarrow && REFERRING.some(key => input[key] !== undefined)) {
        await this.#ask('browser_snapshot', {}, { signal, ...LOOK })
      }
      const approved = actsOnPage(mapping) ? ctx.approved : undefined
      if (approved && !(await this.#foreseer.isAsApproved(mapping, input, approved, signal))) {
        return changedPage(
          this.#session.page(),
          'What the user agreed to has changed',
          'the step was not run',
        )
      }
      const refusal = await this.#lookAgain(mapping, input, signal)
      if (refusal) return refusal
      running = mapping
      raw = await this.#call(name, mapping.toServerArgs(prepared.input), {
        signal,
        timeoutMs: mapping.timeoutMs,
      })
    } catch (error) {
      this.#session.forget('A browser step did not finish.')
      // The engine says itself why it ended the step.
      if (signal.aborted) throw error
      const isStuck = isRecord(error) && error.code === REQUEST_TIMEOUT
      return isStuck ? this.#afterStuckCall(running) : failedCall(error, running.readOnly)
    }
    const downloads = this.#downloads.splice(0).map(text => ({ type: 'text', text }) as const)
    const own = mapping.fromServerResult(raw, input)
    const result = { ...own, content: [...own.content, ...downloads] }
    if (this.#isLost()) await this.#resync()
    // Where it went, the next key will count.
    else if (name === 'browser_press_key' && !dependsOnFocus(textIn(input, 'key'))) {
      await this.#lookForFocus(signal).catch(() => {})
    }
    return isRecord(result.data) && result.data.loadTimedOut === true
      ? this.#afterSlowLoad(result.data)
      : result
  }

  async foresee(name: string, input: ToolInput, { signal }: ForeseeContext): Promise<Foresight> {
    await this.#staying
    const mapping = this.#mappingsByName.get(name)
    if (!mapping || !actsOnPage(mapping)) return { possible: true }
    if (this.#session.page().kind === 'page' && !this.#mayHaveClosed())
      return this.#foreseer.foresee(mapping, input, signal)
    // The browser closed since the page was read, and its elements went with it.
    const isOfPage = REFERRING.some(key => input[key] !== undefined)
    return isOfPage ? { possible: false, result: await this.#findPageAgain() } : { possible: true }
  }

  /** The user decides about the page that shows now, so the browser doesn't close for being idle. */
  stayReady(): void {
    const isNeeded = this.#session.page().kind === 'page' && this.#isIdleFor(this.#idleCloseMs / 2)
    if (isNeeded) this.#staying = this.#resync()
  }

  #isLost(): boolean {
    return this.#session.page().kind === 'unknown'
  }

  #mayHaveClosed(): boolean {
    return this.#isIdleFor(this.#idleCloseMs - IDLE_MARGIN_MS)
  }

  #isIdleFor(ms: number): boolean {
    if (this.#idleCloseMs === 0 || this.#lastCallStarted === 0) return false
    return Date.now() - this.#lastCallStarted >= ms
  }

  /** The browser counts its idle time from here. */
  async #call(name: string, args: ToolInput, options: McpCallOptions): Promise<McpToolResult> {
    this.#lastCallStarted = Date.now()
    const answer = await this.connection.callTool(name, args, options)
    if (name !== 'browser_snapshot' || answer.isError) return answer
    this.#isNarrow = args.target !== undefined
    return this.#withFieldKinds(answer, options)
  }

  async #withFieldKinds(snapshot: McpToolResult, options: McpCallOptions): Promise<McpToolResult> {
    const code = fieldKindsScript(answerText(snapshot.content))
    if (code === undefined) return snapshot
    const found = await this.#ask(RUN_SCRIPT, { code }, options)
    const kinds = answerText(found.content)
    const content = snapshot.content.map(part =>
      part.type === 'text' ? { ...part, text: withFieldKinds(textIn(part, 'text'), kinds) } : part,
    )
    return { ...snapshot, content }
  }

  /** For Velmora's own use. What the answer says of downloads, the server says only once. */
  async #ask(name: string, args: ToolInput, options: McpCallOptions): Promise<McpToolResult> {
    const answer = await this.#call(name, args, options)
    this.#downloads.push(...downloadsIn(splitSections(answerText(answer.content))))
    return answer
  }

  /**
   * A page may put another button into the place of the one that was judged, or the focus elsewhere, by itself or
   * because of the step before. The refusal to press it, if so.
   */
  async #lookAgain(
    mapping: BrowserMapping,
    input: ToolInput,
    signal: AbortSignal,
  ): Promise<ToolResult | undefined> {
    const judged = mapping.classify(input)
    const elapsed = Date.now() - this.#session.readAt
    if (mapping.name === 'browser_press_key' && dependsOnFocus(textIn(input, 'key'))) {
      await this.#lookForFocus(signal)
      const now = mapping.classify(input)
      const isFine =
        !now.consequential || isSameMeanwhile(JSON.stringify(judged), JSON.stringify(now), elapsed)
      return isFine
        ? undefined
        : changedPage(this.#session.page(), 'The focus has moved', 'no key was pressed')
    }
    const ref = textIn(input, 'ref')
    const element = mapping.name === 'browser_click' ? this.#session.element(ref) : undefined
    if (!element) return undefined
    const alone = { target: element.ref, boxes: true }
    const answer = await this.#ask('browser_snapshot', alone, { signal, ...LOOK })
    if (answer.isError) return mapping.fromServerResult(answer, input)
    const isThere = this.#session.renew(ref, answer)
    const now = mapping.classify(input)
    const isHarmless = !judged.consequential && !now.consequential
    if (isThere && (isHarmless || isSameMeanwhile(JSON.stringify(judged), JSON.stringify(now), elapsed)))
      return undefined
    return changedPage(this.#session.page(), 'The element has changed', 'it was not clicked')
  }

  async #lookForFocus(signal: AbortSignal): Promise<void> {
    const answer = await this.#ask('browser_snapshot', { boxes: true }, { signal, ...LOOK })
    this.#session.apply('browser_snapshot', answer, {})
  }

  /** What must hold before an approved step runs. */
  async #prepare(name: string, input: ToolInput): Promise<Prepared> {
    const url = textIn(input, 'url')
    if (name === 'browser_navigate' || (name === 'browser_tabs' && input.action === 'new' && url)) {
      const address = normalizeNavigationUrl(url)
      if (!address.ok) return { ok: false, message: address.reason }
    }
    const pdf = name === 'browser_pdf_save' ? textIn(input, 'filename') : ''
    if (pdf && existsSync(join(this.#settings.outputDir, pdf))) {
      return {
        ok: false,
        message: `The browser's folder already holds a file named ${pdf}. Choose another name.`,
      }
    }
    const paths = name === 'browser_file_upload' ? uploadPaths(input) : []
    if (paths.length === 0) return { ok: true, input }
    const staged = await stageUploads(paths, this.#stagingDir, [this.#settings.profileDir])
    return staged.ok ? { ok: true, input: { ...input, paths: staged.copies } } : staged
  }

  async #findPageAgain(): Promise<ToolResult> {
    const isFound = await this.#resync()
    const page = this.#session.page()
    const now = page.kind === 'page' ? `the tab shows ${siteOf(page.url)}` : 'the tab is blank'
    return {
      ...failure(
        isFound
          ? `Velmora had lost track of the browser page, so this step was not run. It has found the page again (${now}): take a new snapshot, then repeat the step if it still applies.`
          : 'Velmora has lost track of the browser page, so this step was not run. Open an address with browser_navigate to continue.',
      ),
      data: pageData(page),
    }
  }

  /** Asks only for the tabs, which tells the page's address without its content. */
  async #resync(): Promise<boolean> {
    const input = { action: 'list' }
    try {
      const answer = await this.#ask('browser_tabs', input, { timeoutMs: RECOVERY_TIMEOUT_MS })
      this.#session.apply('browser_tabs', answer, input)
    } catch {
      // The page stays unknown, which the caller says.
    }
    return !this.#isLost()
  }

  async #afterStuckCall({ readOnly, timeoutMs }: Running): Promise<ToolResult> {
    const isStopped = await this.#stopLoading()
    const next = isStopped
      ? 'Velmora stopped it, and the tab now shows a blank page.'
      : 'Open another address to continue.'
    return {
      ...failure(
        `The browser did not answer within ${wholeSeconds(timeoutMs)} seconds; the page may still be loading. ${next}`,
        readOnly ? 'none' : 'unknown',
      ),
      data: pageData(this.#session.page()),
    }
  }

  async #afterSlowLoad({ requestedUrl }: JsonRecord): Promise<ToolResult> {
    const stoppedLoading = await this.#stopLoading()
    const next = stoppedLoading
      ? 'so Velmora stopped it. The tab now shows a blank page; open another address, or try this one again later.'
      : 'and Velmora could not stop it. Open another address to continue.'
    return {
      ...failure(
        `The page did not finish loading within ${wholeSeconds(this.#settings.navigationTimeoutMs)} seconds, ${next}`,
      ),
      data: {
        ...pageData(this.#session.page()),
        ...(requestedUrl !== undefined && { requestedUrl }),
        loadTimedOut: true,
        stoppedLoading,
      },
    }
  }

  async #stopLoading(): Promise<boolean> {
    const input = { url: 'about:blank' }
    try {
      const answer = await this.#call('browser_navigate', input, { timeoutMs: RECOVERY_TIMEOUT_MS })
      if (!this.#session.apply('browser_navigate', answer, input).isError) return true
    } catch {
      // As if it had refused.
    }
    // It would block every later step too, so the browser ends with it and the next step starts another.
    await this.connection.stop()
    this.#session.forget('Velmora could not stop a page that kept loading.')
    return false
  }

  /** In order, so that it keeps what sites stored. */
  async #closeBrowser(): Promise<void> {
    if (this.connection.state !== 'ready' || !this.#session.used) return
    await this.connection.callTool('browser_close', {}, { timeoutMs: CLOSE_TIMEOUT_MS }).catch(() => {})
  }

  async #removeLeftovers(): Promise<void> {
    for (const folder of [this.#stagingDir, this.#registryDir]) {
      await rm(folder, { recursive: true, force: true }).catch(() => {})
    }
  }
}

type Prepared =
  { readonly ok: true; readonly input: ToolInput } | { readonly ok: false; readonly message: string }

function actsOnPage({ name, readOnly }: BrowserMapping): boolean {
  return !readOnly && !ADDRESS_TOOLS.includes(name)
}
