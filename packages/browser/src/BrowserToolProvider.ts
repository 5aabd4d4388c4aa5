import { mkdir, rm } from 'node:fs/promises'
import {
  advised,
  asksBefore,
  type ForeseeContext,
  type Foresight,
  failure,
  type ProviderStatus,
  type ToolContext,
  type ToolDescriptor,
  type ToolInput,
  type ToolResult,
  whyAsked,
} from '@velmora/core/tools'
import { defaultRedactor, isRecord, textIn } from '@velmora/ground'
import { failedCall, McpServerConnection, McpToolProvider, type McpToolResult } from '@velmora/mcp'
import { AutomationServer } from './AutomationServer.ts'
import { Foreseer, type Look, type Question, type SeenPage } from './foresight/Foreseer.ts'
import type { BrowserChannel, BrowserSettings } from './launch/BrowserOptions.ts'
import { prepareProfile } from './launch/prepareProfile.ts'
import { browserRegistryDir, buildServerSpec } from './launch/serverSpec.ts'
import { PageRecovery, RECOVERY_TIMEOUT_MS } from './PageRecovery.ts'
import { removeConsoleLogs } from './removeConsoleLogs.ts'
import { BrowserSession } from './session/BrowserSession.ts'
import type { PageReading } from './session/PageReading.ts'
import { RUN_SCRIPT } from './session/script.ts'
import type { ActingHands, ActingTool, BrowserMapping, ViewingHands } from './tools/browserTool.ts'
import { createBrowserMappings } from './tools/createBrowserMappings.ts'
import { changedPage, pageData } from './tools/results.ts'
import { Door, type HeldStep, isDone, type KeptBack, type Trust } from './trial/Door.ts'
import { NOTHING, pressScript, REST_A_MOMENT } from './trial/gateScripts.ts'
import type { SentRequest } from './trial/SentRequest.ts'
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
  refusedRest:
    'Of the last step, only what the user had agreed to was sent, and not the rest. To see how things are, open the page anew.',
}

interface Step {
  readonly mapping: BrowserMapping
  readonly input: ToolInput
  readonly ctx: ToolContext
  readonly look: SeenPage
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
 * Where to read on: `createBrowserMappings` lists the tools, `consequence` judges what a step would do, `Door` keeps
 * back what pages want to send for it, `Foreseer` shows it to the user, `BrowserPages` hands the page over to them, `BrowserSession`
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
  readonly #door = new Door()
  #lastTaskId = ''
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
      run: async code => {
        const run = (script: string) => server.call(RUN_SCRIPT, { code: script }, { timeoutMs })
        await this.#door.openGate(run)
        return await this.#door.open(() => run(code))
      },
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
    await this.#door.close()
    this.#session.reset()
    await this.#removeLeftovers()
  }

  override list(): readonly ToolDescriptor[] {
    const from = super.list()
    if (this.#listed?.from !== from) {
      const tools = from.map(tool => {
        const timeoutMs = tool.timeoutMs + RECOVERY_MARGIN_MS
        const mapping = this.#mappingsByName.get(tool.name)
        if (!mapping?.viewing?.opensPage) return { ...tool, timeoutMs }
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
    this.#lastTaskId = ctx.task.id
    const { acting, viewing } = mapping
    const { signal, toolCallId } = ctx
    const held = this.#door.heldFor(toolCallId)
    if (!held) await this.#makeWay(mapping.readOnly, signal)
    if (this.#isLost() && !viewing?.runsAnywhere) return this.#recovery.insteadOfStep()

    const prepared = (await mapping.prepare?.(input)) ?? { ok: true, input }
    if (!prepared.ok) return failure(prepared.message)
    let running: Running = LOOK
    let own: ToolResult
    try {
      const look: Look =
        acting && !held
          ? await this.#foreseer.lastLook(mapping, input, ctx.approved, signal)
          : { view: this.#session }
      if (look.refusal) return look.refusal
      running = mapping
      const step = { mapping, input: prepared.input, ctx, look }
      own = acting ? await this.#act(acting, step, held) : await this.#view(step)
      if (own.judgeAgain || own.unread) return own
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
    const held = this.#door.heldFor(toolCallId)
    if (held) return this.#foreseer.tellWanted(held.question, held.wanted)
    const mapping = this.#mappingsByName.get(name)
    await this.#makeWay(mapping?.readOnly === true, signal)
    if (!mapping?.acting) return { possible: true }
    if (this.#showsPage()) return this.#foreseer.foresee(mapping, input, signal)
    // The browser closed since the page was read. Its elements went with it, and so did what it asked.
    const isAnswered = mapping.acting.isAnswer && !this.#session.modalState()
    return isAnswered || mapping.refs?.(input).length
      ? { possible: false, result: await this.#recovery.insteadOfStep() }
      : { possible: true }
  }

  async finish(taskId: string, signal: AbortSignal): Promise<string | undefined> {
    if (this.#lastTaskId !== taskId) return undefined
    const keptBack = await this.#makeWay(false, signal)
    this.#keptBack.splice(0)
    return keptBack === 'unasked' ? KEPT_BACK.unasked : undefined
  }

  /** The user decides about the page that shows now, so the browser doesn't close for being idle. */
  stayReady(): void {
    const isNeeded = this.#session.page().kind === 'page' && this.#server.isHalfIdle()
    if (isNeeded) this.#staying = this.#recovery.findPage()
  }

  /** Looks at the page, or opens another. */
  async #view({ mapping, input, ctx }: Step): Promise<ToolResult> {
    const { viewing, timeoutMs, name } = mapping
    const { signal } = ctx
    const call: ViewingHands['call'] = (tool, args) => this.#server.call(tool, args, { signal, timeoutMs })
    const resultOf = this.#resultOf(mapping, input)
    const run = async () =>
      viewing?.run
        ? await viewing.run(input, {
            view: this.#session,
            call,
            resultOf,
            read: () => this.#server.read([], { signal, timeoutMs }),
            endBrowser: async () => {
              await this.connection.stop()
              await this.#door.openGate(this.#runs(signal))
            },
            signInAgain: url => this.userPages.signInAgain(url),
          })
        : resultOf(await call(name, mapping.toServerArgs(input)))
    if (!viewing?.opensPage) return await run()
    this.#session.chain.leave()
    await this.#door.openGate(this.#runs(signal))
    return await this.#door.open(run)
  }

  /** Does something to the page, or lets out what it wants to send for what was done already. */
  async #act(tool: ActingTool, step: Step, held: HeldStep | undefined): Promise<ToolResult> {
    const { mapping, input, ctx, look } = step
    const { view } = look
    const before = this.#session.reading()
    const { consequential, reversible } = mapping.classify(input, view)
    this.#session.noteEntered(tool.enters?.(input, view) ?? [])
    this.#session.noteTried(mapping.stepOf(input, view))
    // By an answer to this step, or to all of its kind.
    const isAgreed = ctx.approved !== undefined || consequential
    let own: ToolResult
    if (held) {
      own = isAgreed
        ? await this.#release(tool, held, step)
        : this.#ask(step, 'agreed', held.question, held.hasSent)
      // On another page, there is nothing left to do.
      if (own.ok && tool.hasParts && this.#session.reading()) {
        await this.#readAgain(ctx.signal)
        own = await tool.act(input, this.#hands(step, 'agreed'))
      }
    } else {
      own = await tool.act(input, this.#hands(step, isAgreed ? 'agreed' : mapping.trustIn(input, view)))
    }
    if (own.judgeAgain || own.unread) return own
    if (own.ok && consequential && !reversible) this.#session.noteSent()
    if (this.#session.reading() === before) await this.#readAgain(ctx.signal)
    return own
  }

  /** With a held step, the user has agreed to what its page gave up sending. */
  #hands(step: Step, trust: Trust, held?: HeldStep): ActingHands {
    const { mapping, input, ctx, look } = step
    const { signal } = ctx
    const { timeoutMs } = mapping
    const resultOf = this.#resultOf(mapping, input)
    const call = (name: string, args: ToolInput) => this.#server.call(name, args, { signal, timeoutMs })
    const agreed = requestsOf(held)
    let question: Question | undefined
    // The user decides on this page, whatever the step makes of it.
    const ask = async () => (question ??= (await look.ask?.()) ?? { possible: true })
    const press = async (trust: Trust, act: () => Promise<McpToolResult>): Promise<ToolResult> => {
      if (trust === 'open') await ask()
      const typed = mapping.acting?.enters?.(input, look.view).map(({ value }) => value) ?? []
      const carries = (address: string) => {
        const carried = ctx.carries?.(address)
        return carried && whyAsked(carried).words
      }
      const pressed = {
        step: mapping.stepOf(input, look.view),
        trust,
        page: look.view.page(),
        isFilling: mapping.acting?.isFilling?.(input) === true,
        typed,
        agreed,
        carries,
      }
      const { answer, hasSentAgreed } = await this.#door.press(pressed, act)
      if (this.#door.wanted.length > 0) {
        return this.#ask(step, trust, await ask(), held?.hasSent || hasSentAgreed)
      }
      if (agreed.length > 0 && !hasSentAgreed) return this.#gaveUp('The page has changed', held)
      // What the page shows now, the server only tells with another answer.
      return resultOf(isDone(answer) ? await call(RUN_SCRIPT, { code: NOTHING }) : answer)
    }
    return {
      view: look.view,
      resultOf,
      act: code => press(trust, () => call(RUN_SCRIPT, { code: pressScript(code) })),
      // It goes on with what opened the dialog.
      answer: (tool, args) => press(trust === 'agreed' ? trust : 'open', () => call(tool, args)),
      look: async () => {
        await this.#readAgain(signal)
        return this.#session
      },
    }
  }

  /** Has the user asked about what the page now wants to send. */
  #ask({ ctx }: Step, trust: Trust, question: Question, hasSent = false): ToolResult {
    const { wanted } = this.#door
    this.#door.hold({ toolCallId: ctx.toolCallId, question, wanted, hasSent })
    this.#session.noteSending()
    const held = { ok: false, content: [], sideEffect: 'none', untrusted: false } as const
    // Whoever has agreed to the step already has yet to read this.
    return trust === 'agreed' || ctx.approved
      ? { ...held, unread: this.#foreseer.tellWanted(question, wanted).details ?? [] }
      : { ...held, judgeAgain: true }
  }

  async #release(tool: ActingTool, held: HeldStep, step: Step): Promise<ToolResult> {
    const { mapping, input, ctx } = step
    const { signal } = ctx
    const call = (code: string) =>
      this.#server.call(RUN_SCRIPT, { code }, { signal, timeoutMs: mapping.timeoutMs })
    if (await this.#door.release(held)) {
      this.#session.chain.askedAbout()
      await call(REST_A_MOMENT)
      return this.#door.wanted.length > 0
        ? this.#ask(step, 'agreed', held.question, true)
        : this.#resultOf(mapping, input)(await call(NOTHING))
    }
    if (requestsOf(held).length === 0) return this.#gaveUp('The connection was closed', held)
    const look = await this.#foreseer.lastLook(mapping, input, undefined, signal)
    if (look.refusal) return this.#gaveUp('The page has changed', held)
    return await tool.act(input, this.#hands({ ...step, look }, 'open', held))
  }

  #gaveUp(change: string, held?: HeldStep): ToolResult {
    const page = this.#session.page()
    if (!held?.hasSent) return changedPage(page, change, 'nothing was sent')
    const fact = `${change} since the page was last read, so only what the user had agreed to before was sent.`
    const next = 'Take a new snapshot to see how things are. Do not repeat the step.'
    return { ...failure(advised(fact, next), 'applied'), data: pageData(page) }
  }

  #resultOf(mapping: BrowserMapping, input: ToolInput): ActingHands['resultOf'] {
    return (answer, own = input, facts = undefined) => mapping.fromServerResult(answer, own, facts)
  }

  #runs(signal: AbortSignal): (code: string) => Promise<McpToolResult> {
    return code => this.#server.ask(RUN_SCRIPT, { code }, { signal, ...LOOK })
  }

  /** What the last step put off must not go out while another one is under way. */
  async #makeWay(isReading: boolean, signal: AbortSignal): Promise<KeptBack | undefined> {
    // A page that doesn't answer sends nothing either, and the step finds out.
    const keptBack = await this.#door.makeWay(isReading, this.#runs(signal)).catch(() => undefined)
    if (keptBack === 'unasked') this.#session.noteSending()
    if (keptBack) this.#keptBack.push({ type: 'text', text: KEPT_BACK[keptBack] })
    return keptBack
  }

  #isLost(): boolean {
    return this.#session.page().kind === 'unknown'
  }

  /** Whether the browser still shows the page that the session knows. */
  #showsPage(): boolean {
    return this.#session.page().kind === 'page' && !this.#server.mayHaveClosed()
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
    this.#door.end()
    await this.#server.closeBrowser()
  }

  async #removeLeftovers(): Promise<void> {
    for (const folder of [this.#stagingDir, this.#registryDir]) {
      await rm(folder, { recursive: true, force: true }).catch(() => {})
    }
  }
}

/** What the user agreed to, but for messages: where their connection has closed, nothing brings them back. */
function requestsOf(held: HeldStep | undefined): readonly SentRequest[] {
  const requests = held?.wanted.map(({ request }) => request) ?? []
  return requests.filter(({ kind }) => kind !== 'message')
}
