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
import { defaultRedactor, isRecord, textIn } from '@velmora/ground'
import { failedCall, McpServerConnection, McpToolProvider, type McpToolResult } from '@velmora/mcp'
import { AutomationServer } from './AutomationServer.ts'
import { dependsOnFocus } from './consequence/classifyKey.ts'
import { fillFields } from './fillFields.ts'
import { Foreseer } from './foresight/Foreseer.ts'
import type { BrowserChannel, BrowserSettings } from './launch/BrowserOptions.ts'
import { prepareProfile } from './launch/prepareProfile.ts'
import { browserRegistryDir, buildServerSpec } from './launch/serverSpec.ts'
import { PageRecovery, RECOVERY_TIMEOUT_MS } from './PageRecovery.ts'
import { removeConsoleLogs } from './removeConsoleLogs.ts'
import { normalizeNavigationUrl } from './session/addresses.ts'
import { answerText } from './session/answerSections.ts'
import { BrowserSession } from './session/BrowserSession.ts'
import { RUN_SCRIPT } from './session/script.ts'
import type { BrowserMapping } from './tools/browserTool.ts'
import { createBrowserMappings } from './tools/createBrowserMappings.ts'
import { stageUploads, uploadPaths } from './uploads.ts'
import { BrowserPages } from './window/BrowserPages.ts'

/** Between a step's own time limit and the engine's, there is room to find the page again. */
const RECOVERY_MARGIN_MS = 15_000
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
 * `AutomationServer` is the outside program that drives the browser.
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
    this.#foreseer = new Foreseer(session, (name, args, signal) =>
      server.ask(name, args, { signal, ...LOOK }),
    )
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
    this.#stagingDir = join(settings.outputDir, 'uploads')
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
    if (this.#server.mayHaveClosed()) this.#session.forget('The browser may have closed after being idle.')
    await this.userPages.goOn(ctx.task.id)
    if (this.#isLost() && !ADDRESS_TOOLS.includes(name)) return this.#recovery.insteadOfStep()

    const prepared = await this.#prepare(name, input)
    if (!prepared.ok) return failure(prepared.message)
    const { signal } = ctx
    let running: Running = LOOK
    let own: ToolResult
    try {
      if (refersToPage(input)) await this.#server.widen({ signal, ...LOOK })
      const approved = actsOnPage(mapping) ? ctx.approved : undefined
      const refusal = await this.#foreseer.refusal(mapping, input, approved, signal)
      if (refusal) return refusal
      running = mapping
      const { timeoutMs } = mapping
      const call = (tool: string, args: ToolInput) => this.#server.call(tool, args, { signal, timeoutMs })
      if (name === 'browser_fill_form') own = await fillFields(mapping, input, call)
      else {
        const args = mapping.toServerArgs(prepared.input)
        let raw = await call(name, args)
        if (asksForLogin(raw) && (await this.userPages.signInAgain(textIn(args, 'url')))) {
          raw = await call(name, args)
        }
        own = mapping.fromServerResult(raw, input)
      }
    } catch (error) {
      this.#session.forget('A browser step did not finish.')
      // The engine says itself why it ended the step.
      if (signal.aborted) throw error
      const isStuck = isRecord(error) && error.code === REQUEST_TIMEOUT
      return isStuck ? this.#recovery.afterStuckCall(running) : failedCall(error, running.readOnly)
    }
    const downloads = this.#server.takeDownloads().map(text => ({ type: 'text', text }) as const)
    const result = { ...own, content: [...own.content, ...downloads] }
    if (this.#isLost()) await this.#recovery.findPage()
    // Where it went, the next key will count.
    else if (name === 'browser_press_key' && !dependsOnFocus(textIn(input, 'key'))) {
      await this.#foreseer.findFocus(signal).catch(() => {})
    }
    return isRecord(result.data) && result.data.loadTimedOut === true
      ? this.#recovery.afterSlowLoad(result.data)
      : result
  }

  async foresee(name: string, input: ToolInput, { signal }: ForeseeContext): Promise<Foresight> {
    await this.#staying
    const mapping = this.#mappingsByName.get(name)
    if (!mapping || !actsOnPage(mapping)) return { possible: true }
    if (this.#showsPage()) return this.#foreseer.foresee(mapping, input, signal)
    // The browser closed since the page was read, and its elements went with it.
    return refersToPage(input)
      ? { possible: false, result: await this.#recovery.insteadOfStep() }
      : { possible: true }
  }

  /** The user decides about the page that shows now, so the browser doesn't close for being idle. */
  stayReady(): void {
    const isNeeded = this.#session.page().kind === 'page' && this.#server.isHalfIdle()
    if (isNeeded) this.#staying = this.#recovery.findPage()
  }

  #isLost(): boolean {
    return this.#session.page().kind === 'unknown'
  }

  /** Whether the browser still shows the page that the session knows. */
  #showsPage(): boolean {
    return this.#session.page().kind === 'page' && !this.#server.mayHaveClosed()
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

  async #closeBrowser(): Promise<void> {
    if (this.#session.used) await this.#server.closeBrowser()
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

/** As the browser does before it shows anything. */
function asksForLogin({ isError, content }: McpToolResult): boolean {
  return isError === true && answerText(content).includes('net::ERR_INVALID_AUTH_CREDENTIALS')
}

function refersToPage(input: ToolInput): boolean {
  return REFERRING.some(key => input[key] !== undefined)
}
