import { mkdir, rm } from 'node:fs/promises'
import {
  asksBefore,
  type ForeseeContext,
  type Foresight,
  type LateDeed,
  type ProviderStatus,
  type ToolContext,
  type ToolDescriptor,
  type ToolInput,
  type ToolResult,
} from '@velmora/core/tools'
import { defaultRedactor, Queue, textIn } from '@velmora/ground'
import { McpServerConnection, McpToolProvider } from '@velmora/mcp'
import { AutomationServer } from './AutomationServer.ts'
import type { BrowserChannel, BrowserSettings } from './launch/BrowserOptions.ts'
import { prepareProfile } from './launch/prepareProfile.ts'
import { browserRegistryDir, buildServerSpec } from './launch/serverSpec.ts'
import { RECOVERY_TIMEOUT_MS } from './PageRecovery.ts'
import { TaskPage } from './page/TaskPage.ts'
import { TaskPages } from './page/TaskPages.ts'
import { removeConsoleLogs } from './removeConsoleLogs.ts'
import { BrowserSession } from './session/BrowserSession.ts'
import { KnownLinks } from './session/KnownLinks.ts'
import { RUN_SCRIPT } from './session/script.ts'
import { createBrowserMappings } from './tools/createBrowserMappings.ts'
import { addressInData } from './tools/results.ts'
import { Gatekeeper } from './trial/Gatekeeper.ts'
import { RefusedBefore } from './trial/RefusedBefore.ts'
import { stagingDir } from './uploads.ts'
import { BrowserPages } from './window/BrowserPages.ts'

/** Between a step's own time limit and the engine's, there is room to find the page again. */
const RECOVERY_MARGIN_MS = 15_000
const HOUR_MS = 3_600_000
/** How often the pages of ended tasks are looked for. */
const CLOSING_MS = 5_000

const CHANNEL_LABEL: Readonly<Record<BrowserChannel, string>> = {
  msedge: 'Microsoft Edge',
  chrome: 'Google Chrome',
  chromium: 'Chromium',
}

/**
 * The agent's own browser. Its steps are judged by what the tab shows, so no step runs while that isn't known, and a
 * page that never finishes loading is stopped.
 *
 * Where to read on: `TaskPage` takes a step from the first look to its result, `createBrowserMappings` lists the tools,
 * `consequence` judges what a step would do, `Presses` does it, `Door` keeps back what the page wants to send for it,
 * `LateDeeds` settles what comes later, `Foreseer` shows it to the user, `BrowserPages` hands the page over to them, and
 * `AutomationServer` is the outside program that drives the browser.
 */
export class BrowserToolProvider extends McpToolProvider {
  readonly #settings: BrowserSettings
  readonly #stagingDir: string
  readonly #registryDir: string
  readonly #server: AutomationServer
  readonly #refusedBefore: RefusedBefore
  readonly #gatekeeper: Gatekeeper
  readonly #pages: TaskPages<TaskPage>
  readonly userPages: BrowserPages
  /** The tools that work on an open page. */
  readonly #onPage: ReadonlySet<string>
  readonly looksBeside = true
  /** What is done in the browser, one after another: all of it goes to the tab in front. */
  readonly #turns = new Queue()
  #closing: NodeJS.Timeout | undefined
  #listed: { readonly from: readonly ToolDescriptor[]; readonly tools: readonly ToolDescriptor[] } | undefined

  constructor(settings: BrowserSettings) {
    const connection = new McpServerConnection(buildServerSpec(settings), defaultRedactor, state => {
      if (state !== 'ready') this.#loseBrowser()
    })
    const mappings = createBrowserMappings({ ...settings, session: new BrowserSession() })
    super(connection, mappings)
    const needPage = mappings.filter(({ viewing }) => !viewing?.opensPage && !viewing?.runsAnywhere)
    this.#onPage = new Set(needPage.map(({ name }) => name))
    const { navigationTimeoutMs, headless, idleTimeoutMs } = settings
    const server = new AutomationServer(connection, idleTimeoutMs ?? (headless ? HOUR_MS : 0))
    this.#server = server
    this.#refusedBefore = new RefusedBefore(settings.profileDir)
    this.#gatekeeper = new Gatekeeper(this.#refusedBefore)
    const shared = {
      settings,
      server,
      gatekeeper: this.#gatekeeper,
      links: new KnownLinks(),
      asking: new Set<string>(),
      signInAgain: (url: string) => this.userPages.signInAgain(url),
      noteAskedAgain: (url: string) => void this.userPages.noteAskedAgain(url),
    }
    this.#pages = new TaskPages(() => new TaskPage(shared), settings.taskStages)
    const timeoutMs = navigationTimeoutMs + RECOVERY_TIMEOUT_MS
    this.userPages = new BrowserPages(settings, {
      pageOf: taskId => this.#pages.of({ id: taskId, rootId: taskId }),
      pages: () => this.#pages.all,
      unsentBeside: taskId => this.#pages.unsentBeside(taskId),
      inTurn: work => this.#turns.run(work),
      run: code => server.call(RUN_SCRIPT, { code }, { timeoutMs }),
      close: () => this.#closeBrowser(),
      timeoutMs,
    })
    this.#settings = settings
    this.#stagingDir = stagingDir(settings.outputDir)
    this.#registryDir = browserRegistryDir(settings.profileDir)
  }

  override async start(): Promise<void> {
    const { profileDir, outputDir } = this.#settings
    if (this.connection.state === 'stopped' || this.connection.state === 'failed') {
      await prepareProfile(profileDir)
      await this.#refusedBefore.read()
      await mkdir(outputDir, { recursive: true })
      await this.#removeLeftovers()
      await removeConsoleLogs(outputDir)
    }
    await super.start()
    this.#closing ??= setInterval(() => this.#closeOutdated(), CLOSING_MS).unref()
  }

  override async stop(): Promise<void> {
    clearInterval(this.#closing)
    this.#closing = undefined
    await this.userPages.stop()
    await this.#closeBrowser()
    await super.stop()
    await this.#gatekeeper.close()
    await this.#refusedBefore.saved
    await this.#removeLeftovers()
  }

  override list(): readonly ToolDescriptor[] {
    const from = super.list()
    if (this.#listed?.from !== from) this.#listed = { from, tools: from.map(tool => this.#offered(tool)) }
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
    const page = this.#pages.of(ctx.task)
    const mapping = page.mappings.get(name)
    if (!mapping) return super.execute(name, input, ctx)
    return await this.#turns.run(async () => {
      // The engine has given up waiting for its turn.
      ctx.signal.throwIfAborted()
      if (this.#server.mayHaveClosed()) this.#loseBrowser()
      await this.userPages.goOn(page)
      const result = await this.#asTheirs(page, await page.execute(mapping, input, ctx))
      for (const each of this.#pages.outdated()) await each.close()
      return result
    })
  }

  async foresee(name: string, input: ToolInput, ctx: ForeseeContext): Promise<Foresight> {
    const page = this.#pages.of(ctx.task)
    return await this.#turns.run(async () => {
      ctx.signal.throwIfAborted()
      return await page.foresee(page.mappings.get(name), input, ctx)
    })
  }

  async finish(taskId: string, signal: AbortSignal): Promise<string | LateDeed | undefined> {
    const page = this.#pages.find(taskId)
    // Another task's step may take long.
    return page && !page.isAtRest ? await this.#turns.run(() => page.finish(signal)) : undefined
  }

  settleLate(taskId: string, isAgreed: boolean): void {
    // After a restart, nothing of it is there any more, which the page says.
    const page = this.#pages.of({ id: taskId, rootId: taskId })
    this.#turns.run(() => page.settle(isAgreed)).catch(() => {})
  }

  /** The user decides about a page that shows now, so the browser doesn't close for being idle. */
  stayReady(): void {
    const isNeeded = this.#pages.all.some(page => page.isShown()) && this.#server.isHalfIdle()
    const call = () =>
      this.#server.call('browser_tabs', { action: 'list' }, { timeoutMs: RECOVERY_TIMEOUT_MS })
    if (isNeeded) this.#turns.run(call).catch(() => {})
  }

  takeBack(taskId: string, toolCallId: string): boolean {
    return this.#pages.find(taskId)?.takeBack(toolCallId) === true
  }

  /** What a step would do depends on what its page shows. */
  #offered(tool: ToolDescriptor): ToolDescriptor {
    const classify: ToolDescriptor['classify'] = (input, { task, toolCallId, carries }) => {
      const page = this.#pages.of(task)
      const mapping = page.mappings.get(tool.name)
      if (!mapping) throw new Error(`There is no tool ${tool.name}.`)
      const draft = mapping.classify(input, page.viewFor(toolCallId))
      const address = mapping.viewing?.opensPage ? textIn(mapping.toServerArgs(input), 'url') : ''
      return address ? asksBefore(draft, carries?.(address)) : draft
    }
    const timeoutMs = tool.timeoutMs + RECOVERY_MARGIN_MS
    const isOnPage = this.#onPage.has(tool.name)
    return { ...tool, timeoutMs, classify, ...(isOnPage && { lapses: true }), triesFirst: true }
  }

  /** What a page shows that the user has signed in to is theirs. */
  async #asTheirs(page: TaskPage, result: ToolResult): Promise<ToolResult> {
    const url = addressInData(result.data ?? null)
    const signedInOn = url && (await this.userPages.signedInOn(url, page))
    return signedInOn ? { ...result, signedInOn } : result
  }

  #closeOutdated(): void {
    if (this.#server.mayHaveClosed() || this.#pages.outdated().length === 0) return
    const close = async () => {
      for (const each of this.#pages.outdated()) await each.close()
    }
    this.#turns.run(close).catch(() => {})
  }

  async #closeBrowser(): Promise<void> {
    if (this.#gatekeeper.tabs.isEmpty) return
    for (const page of this.#pages.all) await page.refuseAll()
    // What waits could still go out while its page closes.
    this.#gatekeeper.end()
    await this.#server.closeBrowser()
    this.#gatekeeper.tabs.forget()
  }

  /** No page is there any more, as far as anybody knows. */
  #loseBrowser(): void {
    this.#gatekeeper.tabs.forget()
    for (const { session } of this.#pages.all) session.lose()
  }

  async #removeLeftovers(): Promise<void> {
    for (const folder of [this.#stagingDir, this.#registryDir]) {
      await rm(folder, { recursive: true, force: true }).catch(() => {})
    }
  }
}
