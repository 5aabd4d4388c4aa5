import { randomUUID } from 'node:crypto'
import {
  advised,
  type ForeseeContext,
  type Foresight,
  failure,
  type LateDeed,
  summaryAlone,
  type ToolContext,
  type ToolInput,
  type ToolResult,
} from '@velmora/core/tools'
import { isRecord } from '@velmora/ground'
import { failedCall, type McpCallOptions, type McpToolResult } from '@velmora/mcp'
import type { AutomationServer } from '../AutomationServer.ts'
import { labelOf } from '../consequence/fields.ts'
import { undoesLastStep } from '../consequence/undoesLastStep.ts'
import { Foreseer, type Look, type Question, type SeenPage } from '../foresight/Foreseer.ts'
import type { BrowserSettings } from '../launch/BrowserOptions.ts'
import { PageRecovery } from '../PageRecovery.ts'
import { BrowserSession } from '../session/BrowserSession.ts'
import type { PageReading } from '../session/PageReading.ts'
import { RUN_SCRIPT } from '../session/script.ts'
import {
  type ActingHands,
  type ActingTool,
  type BrowserMapping,
  judgedDraft,
  type ViewingHands,
  type ViewingTool,
} from '../tools/browserTool.ts'
import { createBrowserMappings } from '../tools/createBrowserMappings.ts'
import { changedPage, pageData } from '../tools/results.ts'
import { type Door, type HeldStep, isDone, type KeptBack, type Trust } from '../trial/Door.ts'
import type { Gatekeeper } from '../trial/Gatekeeper.ts'
import { LAST_PATIENCE_MS, NOTHING, pressScript, REST_A_MOMENT } from '../trial/gateScripts.ts'
import type { JudgedRequest, SentRequest } from '../trial/SentRequest.ts'
import { PageServer } from './PageServer.ts'

/** What the pages of one browser share. */
export interface PageSurroundings {
  readonly settings: BrowserSettings
  readonly server: AutomationServer
  readonly gatekeeper: Gatekeeper
  /** By address what links said that led there, on any page. */
  readonly links: Map<string, readonly string[]>
  /** For a site that asks for a name and password before it shows anything. True once it takes what is known. */
  signInAgain(url: string): Promise<boolean>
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
/** Shorter entries are words that stand in every text. */
const SHORTEST_TOLD = 12
/** As much as a page may send of a file without a question. */
const LONG_ENTRIES = 96
/** The protocol's own code for an answer that didn't come in time. */
const REQUEST_TIMEOUT = -32_001

const SIGN_IN_FORGOTTEN =
  'This page was opened anew. If the user had signed in on it, the site keeps that only while its page stays open, and so asks again. Tell them so when you ask them to sign in once more; a box such as "Remember me" may help.'

const KEPT_BACK: Readonly<Record<KeptBack, string>> = {
  refused:
    'Nothing of the step that the user did not agree to was sent. The page may show it as done all the same: to see how things are, open it anew.',
  refusedRest:
    'Of the last step, only what the user had agreed to was sent, and not the rest. To see how things are, open the page anew.',
}

const GAVE_UP =
  'The user agreed to what the page wanted to send for an earlier step, but it had given up by then, so that was not sent. Take a new snapshot, and repeat that step if it is still needed.'

/**
 * The page that a task works on: its tab, what it shows, what was done to it, and what it wants to send for that. Each step is judged
 * by what it would do there, and nothing of it goes out that nobody has agreed to.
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
  readonly #mappings: ReadonlyMap<string, BrowserMapping>
  /** What was done to it last, as a question tells it. */
  #pressed: Omit<LateDeed, 'details'> | undefined
  #question: Question | undefined
  /** What the user was asked about after the step that it belongs to. */
  #late: readonly JudgedRequest[] = []
  /** What the agent has yet to hear of things that never went out. */
  readonly #keptBack: string[] = []
  /** Where it goes on if the browser closes before the next step. */
  returnsTo: string | undefined
  /** It was opened anew, and nobody has looked at it since: what lived only in the page is gone. */
  #isAnew = false

  constructor(shared: PageSurroundings) {
    const { settings, gatekeeper, links } = shared
    const session = new BrowserSession(links)
    const server = new PageServer(shared.server, gatekeeper, this.#name)
    this.session = session
    this.#shared = shared
    this.#server = server
    this.#door = gatekeeper.doorFor(this.#name)
    const { navigationTimeoutMs } = settings
    const stopServer = () => shared.server.stop()
    this.#recovery = new PageRecovery({ server, session, navigationTimeoutMs, stopServer })
    this.#foreseer = new Foreseer(session, {
      read: (named, signal) => this.#read(named, signal),
      run: (code, signal) => server.ask(RUN_SCRIPT, { code }, { signal, ...LOOK }),
    })
    const mappings = createBrowserMappings({ ...settings, session })
    this.#mappings = new Map(mappings.map(mapping => [mapping.name, mapping]))
  }

  /** The browser's tools as this page has them: what they would do depends on what it shows. */
  get mappings(): ReadonlyMap<string, BrowserMapping> {
    return this.#mappings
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
    return this.#door.wanted.length > 0 || this.session.chain.entries().length > 0
  }

  /** Runs a script of Velmora's own on the page, which may open another there. */
  async run(code: string, timeoutMs: number): Promise<McpToolResult> {
    await this.#server.openGate({ timeoutMs })
    await this.#comeToFront({ timeoutMs })
    return await this.#door.open(() => this.#server.call(RUN_SCRIPT, { code }, { timeoutMs }))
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
    await this.#recovery.findPage()
  }

  /** Closes its tabs. What is left is the address. */
  async close(): Promise<void> {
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
    let running: Running = LOOK
    let own: ToolResult
    try {
      if (this.hasTab || !this.#isLost()) await this.#comeToFront({ signal, ...LOOK })
      const late = held ? undefined : await this.#findLate(mapping, input, signal)
      if (late) return { ...failure('Something has yet to happen.'), late }
      if (this.#isLost() && !viewing?.runsAnywhere) return await this.#recovery.insteadOfStep()
      const prepared = (await mapping.prepare?.(input)) ?? { ok: true, input }
      if (!prepared.ok) return failure(prepared.message)
      const look: Look =
        acting && !held
          ? await this.#foreseer.lastLook(mapping, input, ctx.approved, signal)
          : { view: this.session }
      if (look.refusal) return look.refusal
      running = mapping
      const step = { mapping, input: prepared.input, ctx, look }
      own = viewing ? await this.#view(viewing, step) : await this.#act(acting, step, held)
      if (own.judgeAgain || own.unread) return own
    } catch (error) {
      this.session.forget('A browser step did not finish.')
      // The engine says itself why it ended the step.
      if (signal.aborted) throw error
      const isStuck = isRecord(error) && error.code === REQUEST_TIMEOUT
      return isStuck ? this.#recovery.afterStuckCall(running) : failedCall(error, running.readOnly)
    }
    const news = [...this.#newDownloads(own), ...this.#forgotten(mapping.name), ...this.#keptBack.splice(0)]
    const result = {
      ...own,
      content: [...own.content, ...news.map(text => ({ type: 'text' as const, text }))],
    }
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
    const late = await this.#findLate(mapping, input, signal)
    if (late) return { possible: true, late }
    if (!mapping?.acting) return { possible: true }
    if (this.isShown()) return this.#foreseer.foresee(mapping, input, signal)
    // The browser closed since the page was read. Its elements went with it, and so did what it asked.
    const isAnswered = mapping.acting.isAnswer && !this.session.modalState()
    return isAnswered || mapping.refs?.(input).length
      ? { possible: false, result: await this.#recovery.insteadOfStep() }
      : { possible: true }
  }

  /** Waits for what the page has put off. Gives what the user is to be asked about, or what they agreed to in vain. */
  async finish(signal: AbortSignal): Promise<string | LateDeed | undefined> {
    const inVain = this.#keptBack.splice(0).find(text => text === GAVE_UP)
    if (inVain || !this.isShown()) return inVain
    await this.#comeToFront({ signal, ...LOOK })
    return await this.#findLate(undefined, {}, signal)
  }

  /** The user has decided about what came late. */
  async settle(isAgreed: boolean): Promise<void> {
    const wanted = this.#late
    this.#late = []
    if (!isAgreed) return this.#refuse()
    const isSent = wanted.length > 0 && (await this.#door.release({ wanted }))
    if (!isSent) return void this.#keptBack.push(GAVE_UP)
    this.session.chain.askedAbout()
    this.session.noteSent()
    const signal = AbortSignal.timeout(LOOK.timeoutMs)
    await this.#comeToFront({ signal, ...LOOK })
    await this.#runs(signal)(REST_A_MOMENT)
    await this.#readAgain(signal)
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
    return await this.#door.open(run)
  }

  /** Does something to the page, or lets out what it wants to send for what was done already. */
  async #act(tool: ActingTool, step: Step, held: HeldStep | undefined): Promise<ToolResult> {
    const { mapping, input, ctx, look } = step
    const { view } = look
    const before = this.session.reading()
    const { consequential, reversible } = mapping.classify(input, view)
    this.session.noteEntered(tool.enters?.(input, view) ?? [])
    this.session.noteTried(mapping.stepOf(input, view))
    // By an answer to this step, or to all of its kind.
    const isAgreed = ctx.approved !== undefined || consequential
    let own: ToolResult
    if (held) {
      own = isAgreed
        ? await this.#release(tool, held, step)
        : this.#ask(step, 'agreed', held.question, held.hasSent)
      // On another page, there is nothing left to do.
      if (own.ok && tool.hasParts && this.session.reading()) {
        await this.#readAgain(ctx.signal)
        own = await tool.act(input, this.#hands(step, 'agreed'))
      }
    } else {
      own = await tool.act(input, this.#hands(step, isAgreed ? 'agreed' : mapping.trustIn(input, view)))
    }
    if (own.judgeAgain || own.unread) return own
    if (own.ok && consequential && !reversible) this.session.noteSent()
    if (this.session.reading() === before) await this.#readAgain(ctx.signal)
    return own
  }

  /** With a held step, the user has agreed to what its page gave up sending. */
  #hands(step: Step, trust: Trust, held?: HeldStep): ActingHands {
    const { mapping, input, ctx, look } = step
    const { signal } = ctx
    const { timeoutMs } = mapping
    const resultOf = resultsOf(mapping, input)
    const call = (name: string, args: ToolInput) => this.#server.call(name, args, { signal, timeoutMs })
    const agreed = requestsOf(held)
    const typed = mapping.acting?.enters?.(input, look.view).map(({ value }) => value) ?? []
    const target = look.view.element(mapping.refs?.(input).at(-1) ?? '')
    const isFilling = mapping.acting?.isFilling?.(input) === true
    const pressing = {
      owner: this.#name,
      isTelling: typed.join('').length >= SHORTEST_TOLD,
      isTyping: isFilling && trust !== 'agreed',
    }
    let question: Question | undefined
    // The user decides on this page, whatever the step makes of it.
    const ask = async () => (question ??= (await look.ask?.()) ?? { possible: true })
    const press = async (trust: Trust, act: () => Promise<McpToolResult>): Promise<ToolResult> => {
      const entered = this.session.chain.entries().reduce((sum, { value }) => sum + value.length, 0)
      // While what was written there waits, a page that gives way to the next can't be looked at.
      if (trust === 'open' || entered >= LONG_ENTRIES) await ask()
      const pressed = {
        step: mapping.stepOf(input, look.view),
        trust,
        page: look.view.page(),
        isFilling,
        isLink: target?.role === 'link' && /^(?!#|javascript:)./i.test(target.url ?? ''),
        typed,
        agreed,
        ...(ctx.carries && { carries: ctx.carries }),
      }
      this.#pressed = { tool: mapping.name, action: mapping.classify(input, look.view) }
      this.#question = question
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
      act: code => press(trust, () => call(RUN_SCRIPT, { code: pressScript(code, pressing) })),
      // It goes on with what opened the dialog.
      answer: (tool, args) =>
        press(trust === 'agreed' ? trust : 'open', async () => {
          const answer = await call(tool, args)
          // Behind another dialog, no script runs.
          const rest = answer.isError ? answer : await call(RUN_SCRIPT, { code: REST_A_MOMENT })
          return isDone(rest) ? rest : answer
        }),
      look: async () => {
        await this.#readAgain(signal)
        return this.session
      },
    }
  }

  /** Has the user asked about what the page now wants to send. */
  #ask({ ctx }: Step, trust: Trust, question: Question, hasSent = false): ToolResult {
    const { wanted } = this.#door
    this.#door.hold({ toolCallId: ctx.toolCallId, question, wanted, hasSent })
    this.session.noteSending()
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
      this.session.chain.askedAbout()
      await call(REST_A_MOMENT)
      return this.#door.wanted.length > 0
        ? this.#ask(step, 'agreed', held.question, true)
        : resultsOf(mapping, input)(await call(NOTHING))
    }
    if (requestsOf(held).length === 0) return this.#gaveUp('The connection was closed', held)
    const look = await this.#foreseer.lastLook(mapping, input, undefined, signal)
    if (look.refusal) return this.#gaveUp('The page has changed', held)
    return await tool.act(input, this.#hands({ ...step, look }, 'open', held))
  }

  #gaveUp(change: string, held?: HeldStep): ToolResult {
    const page = this.session.page()
    if (!held?.hasSent) return changedPage(page, change, 'nothing was sent')
    const fact = `${change} since the page was last read, so only what the user had agreed to before was sent.`
    const next = 'Take a new snapshot to see how things are. Do not repeat the step.'
    return { ...failure(advised(fact, next), 'applied'), data: pageData(page) }
  }

  async #comeToFront(options: McpCallOptions): Promise<void> {
    const tabs = await this.#server.toFront(options)
    if (!tabs || this.#isLost()) return
    const before = this.session.page()
    this.session.apply('browser_tabs', tabs, { action: 'list' })
    const isClosed = before.kind === 'page' && this.session.page().kind === 'blank'
    if (isClosed) this.session.forget('The tab was closed.')
  }

  #runs(signal: AbortSignal): (code: string) => Promise<McpToolResult> {
    return code => this.#server.ask(RUN_SCRIPT, { code }, { signal, ...LOOK })
  }

  /** What a press causes only now, the user decides about before the next step. */
  async #findLate(
    next: BrowserMapping | undefined,
    input: ToolInput,
    signal: AbortSignal,
  ): Promise<LateDeed | undefined> {
    // They said no to the last step.
    if (this.#door.isHeld) this.#refuse()
    const pressed = next?.acting && this.session.element(next.refs?.(input).at(-1) ?? '')
    // Its button is there only until what it takes back has gone out.
    if (pressed && undoesLastStep(labelOf(pressed))) return undefined
    // A page that doesn't answer sends nothing either, and the step finds out.
    const mayLeave = !next || next.viewing?.opensPage === true
    const rest = (code: string) =>
      this.#server.ask(RUN_SCRIPT, { code }, { signal, timeoutMs: LAST_PATIENCE_MS + LOOK.timeoutMs })
    if (!next?.readOnly) await this.#door.rest(rest, mayLeave).catch(() => {})
    const { wanted } = this.#door
    if (wanted.length === 0 || !this.#pressed) return undefined
    this.#late = wanted
    this.session.noteSending()
    const { tool, action } = this.#pressed
    const verdict = this.#foreseer.causeOf(wanted)
    const told = judgedDraft(verdict, summaryAlone(action), action.targets)
    const { details = [] } = this.#foreseer.tellWanted(this.#question ?? { possible: true }, wanted)
    return { tool, action: told, details }
  }

  #refuse(): void {
    const keptBack = this.#door.refuse()
    if (keptBack) this.#keptBack.push(KEPT_BACK[keptBack])
  }

  #isLost(): boolean {
    return this.session.page().kind === 'unknown'
  }

  async #read(named: readonly string[], signal: AbortSignal): Promise<PageReading | null> {
    const { answer, facts } = await this.#server.read(named, { signal, ...LOOK })
    return this.session.apply('browser_snapshot', answer, {}, facts).reading
  }

  /** The next step is judged by what this one left. Another page has to be read first anyway. */
  async #readAgain(signal: AbortSignal): Promise<void> {
    if (!this.session.reading() || this.session.modalState()) return
    // What was done is done, whatever becomes of the look.
    const reading = await this.#read([], signal).catch(() => null)
    if (this.session.reading()) this.session.judgeBy(reading)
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
    return asks ? [SIGN_IN_FORGOTTEN] : []
  }
}

function resultsOf(mapping: BrowserMapping, input: ToolInput): ActingHands['resultOf'] {
  return (answer, own = input, facts = undefined) => mapping.fromServerResult(answer, own, facts)
}

/** What the user agreed to, but for messages: where their connection has closed, nothing brings them back. */
function requestsOf(held: HeldStep | undefined): readonly SentRequest[] {
  const requests = held?.wanted.map(({ request }) => request) ?? []
  return requests.filter(({ kind }) => kind !== 'message')
}
