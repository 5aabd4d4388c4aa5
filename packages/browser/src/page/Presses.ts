import {
  advised,
  failure,
  type Problem,
  type ToolContext,
  type ToolInput,
  type ToolResult,
} from '@velmora/core/tools'
import { isRecord } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { toldByPress } from '../consequence/toldByPress.ts'
import { HARMLESS, ofClass } from '../consequence/verdict.ts'
import { causeOf, type Foreseer, type Question, type SeenPage } from '../foresight/Foreseer.ts'
import { heldBy } from '../foresight/fieldContent.ts'
import { thingsIn } from '../foresight/thingsIn.ts'
import type { BrowserSession, PageState } from '../session/BrowserSession.ts'
import type { KnownEntry, ToldStep } from '../session/Entries.ts'
import { leftAsItWas } from '../session/leftField.ts'
import { isChanged, isOnOrOff } from '../session/SnapshotElement.ts'
import { RUN_SCRIPT } from '../session/script.ts'
import type { ActingHands, ActingTool, BrowserMapping } from '../tools/browserTool.ts'
import { pageData } from '../tools/results.ts'
import { type Door, isDone } from '../trial/Door.ts'
import { NOTHING, pressScript, REST_A_MOMENT } from '../trial/gateScripts.ts'
import type { HeldStep } from '../trial/HeldStep.ts'
import type { Trust } from '../trial/Press.ts'
import type { JudgedRequest, SentRequest } from '../trial/SentRequest.ts'
import { asksToSignIn } from './asksToSignIn.ts'
import { isStillAbout } from './isStillAbout.ts'
import { isBoxToldBy, isToldBy } from './isToldBy.ts'
import type { KeptBackNews } from './KeptBackNews.ts'
import type { PageServer } from './PageServer.ts'
import { LOOK, readAgain } from './readPage.ts'
import { type ShownSince, shownSince } from './shownSince.ts'

export interface Step {
  readonly mapping: BrowserMapping
  readonly input: ToolInput
  readonly ctx: ToolContext
  readonly look: SeenPage
}

/** Shorter entries are words that stand in every text. */
const SHORTEST_TOLD = 12
/** As much as a page may send of a file without a question. */
const LONG_ENTRIES = 96

const SIGNED_IN_ANEW = 'Somebody has signed in or out there'

const ASKED_TO_SIGN_IN = advised(
  'The site answered this step by asking to sign in, so it may not have been done.',
  'Ask the user to sign in: your question offers them the page. Then see how things are before you repeat the step.',
)

const notTaken = (status: number) =>
  advised(
    `The site answered this step with an error (HTTP ${status}), so it may not have been done.`,
    'See what the page says and how things are before you repeat it.',
  )

const SENT_INSTEAD =
  "This went out as the user had agreed. But the page had stopped waiting for them, so it can't show what became of it, and whatever it would have sent after that for the same step did not go out. Open it anew with browser_navigate to see how things are. Do not repeat what is done; if something is missing, do only that."

/** A task's page, and what its steps have yet to cause. */
export interface PressedPage {
  /** Tells its tabs from those of other tasks. */
  readonly name: string
  readonly session: BrowserSession
  readonly server: PageServer
  readonly door: Door
  readonly foreseer: Foreseer
  readonly news: KeptBackNews
  /** What the user would have been asked about each step. */
  readonly questions: WeakMap<ToldStep, Question>
}

/** What is done to a task's page, and what that page then wants to send: agreed to, asked about, or refused. */
export class Presses {
  readonly #page: PressedPage
  readonly #session: BrowserSession
  readonly #server: PageServer
  readonly #door: Door
  readonly #foreseer: Foreseer
  #last: ToldStep | undefined

  constructor(page: PressedPage) {
    this.#page = page
    this.#session = page.session
    this.#server = page.server
    this.#door = page.door
    this.#foreseer = page.foreseer
  }

  /** Does something to the page, or lets out what it wants to send for what was done already. */
  async act(tool: ActingTool, step: Step, held: HeldStep | undefined): Promise<ToolResult> {
    const { mapping, input, ctx, look } = step
    const { view } = look
    // The press itself, which is noted by now, must not change how it was judged.
    const { consequential, reversible } = look.step?.action ?? mapping.classify(input, view)
    const told = (held && this.#last) ?? look.step ?? this.#toldAnyway(step)
    this.#last = told
    const { chain } = this.#session
    if (!held) this.#session.forgetTried(told.id)
    const entered = tool.enters?.(input, view) ?? []
    if (!held) chain.enter(entered, told)
    // By an answer to this step, or to all of its kind.
    const isAgreed = ctx.approved !== undefined || consequential
    const before = this.#session.page()
    const trust = isAgreed ? 'agreed' : mapping.trustIn(input, view)
    // A question would have shown what the step enters, and all else that goes with it.
    if (isAgreed) chain.entered.answer('yes', entry => !ctx.approved || entry.step === told)
    let own: ToolResult
    if (held) {
      own = isAgreed ? await this.#release(tool, held, step) : this.#ask(step, 'agreed', held)
      // On another page, there is nothing left to do.
      if (own.ok && tool.hasParts && this.#session.reading()) {
        await readAgain(this.#page, ctx.signal)
        own = await tool.act(input, this.#hands(step, 'agreed'))
      }
    } else {
      own = await tool.act(input, this.#hands(step, trust))
    }
    // The page only asked once more for what was told with the step before.
    const isAskedAgain = !isAgreed && trust === 'agreed'
    if (isAskedAgain) chain.endAgreement()
    if (own.judgeAgain || own.unread) return own
    if (!own.ok && own.sideEffect === 'none' && !held) chain.takeBack(told)
    if (own.ok && isAgreed) this.#page.news.withdraw(told, entered)
    // Pressed once more, "Start/stop" does the opposite.
    if (own.ok && isAgreed) this.#session.forgetTried()
    // What a page says of a choice is rarely what it calls it.
    if (own.ok && (held || ctx.approved))
      chain.entered.noteSent(({ isChoice, step }) => isChoice === true && step === told)
    const files = tool.uploads?.(input) ?? []
    // What else was entered goes out only with a later press.
    if (own.ok && files.length > 0) chain.upload(files)
    else if (own.ok && consequential && !reversible)
      chain.sent(isToldBy(ctx.approved?.details), isBoxToldBy(ctx.approved?.details))
    else if (own.ok && isAskedAgain) chain.sent(isToldBy([]), isBoxToldBy([]))
    const last = this.#session.reading()
    const isOld = held !== undefined || (last?.readAt ?? 0) <= this.#door.pressedAt
    const now = isOld ? await readAgain(this.#page, ctx.signal) : last
    if (own.ok && isAgreed && now && asksToSignIn(before, now)) return notDone(own, ASKED_TO_SIGN_IN)
    const error = own.ok && isAgreed ? this.#door.error : undefined
    if (error !== undefined) return notDone(own, notTaken(error))
    if (!own.ok) this.#forgetUnwritten(told, own.sideEffect === 'none')
    else if (!isAgreed && chain.last()?.step === told && chain.isIdle) await this.#door.noteIdle()
    if (!own.ok || !now) return own
    const isOther = this.#session.reading() !== now
    const known = before.kind === 'page' ? before.reading : null
    const shown = shownSince(known, now, { written: entered, isOther })
    // Steps on another page have to wait until the agent has read it.
    if (isOther) this.#session.show(now)
    return withShown(own, shown, isAgreed)
  }

  /** A field may not have let itself be written in. What its page never got, it can't send either. */
  #forgetUnwritten(step: ToldStep, isUnfelt: boolean): void {
    const fields = this.#session.reading()?.elements
    const { entered } = this.#session.chain
    const isUnwritten = (entry: KnownEntry) => {
      const field = fields?.get(entry.ref)
      return entry.step === step && field !== undefined && heldBy(field) === (entry.before ?? '')
    }
    if (isUnfelt) entered.forget(isUnwritten)
    else entered.leave(isUnwritten)
  }

  /** While a dialog hides the page, a step goes on with what opened that. */
  #toldAnyway({ mapping, input, look: { view } }: Step): ToldStep {
    const id = mapping.stepOf(input, view)
    const { name = '', announced = HARMLESS } = this.#last ?? {}
    return { id, tool: mapping.name, action: mapping.classify(input, view), name, announced }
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
    const target = mapping.acting?.usesFocus?.(input, look.view)
      ? look.view.focused()
      : look.view.element(mapping.refs?.(input).at(-1) ?? '')
    const isFilling = mapping.acting?.isFilling?.(input) === true
    const told = this.#last ?? this.#toldAnyway(step)
    const pressing = {
      step: told.id,
      owner: this.#page.name,
      isTelling: typed.join('').length >= SHORTEST_TOLD,
      isTyping: isFilling && trust !== 'agreed',
    }
    // What the page sends later may have to be asked about, too.
    const { tell } = look
    if (tell && !this.#page.questions.has(told))
      this.#page.questions.set(told, {
        possible: true,
        get details() {
          return tell()
        },
      })
    let question: Question | undefined
    // The user decides on this page, whatever the step makes of it.
    const ask = async () => {
      question ??= (await look.ask?.()) ?? { possible: true }
      this.#page.questions.set(told, question)
      return question
    }
    const press = async (trust: Trust, act: () => Promise<McpToolResult>): Promise<ToolResult> => {
      const entered = this.#session.chain.entries().reduce((sum, { value }) => sum + value.length, 0)
      // While what was written there waits, a page that gives way to the next can't be looked at.
      if (trust === 'open' || entered >= LONG_ENTRIES) await ask()
      const pressed = {
        step: told.id,
        told,
        trust,
        page: look.view.page(),
        isFilling,
        ...(target && toldByPress(target, look.view.page())),
        typed,
        isText: isFilling && mapping.name !== 'browser_select_option' && typed.every(isWords),
        hasTicked: hasTicked(look.view.page()),
        leaves: this.#session.chain.last()?.leaves === true,
        leftAsItWas: leftAsItWas(this.#session.chain.presses, trust === 'harmless'),
        agreed,
        ...(ctx.carries && { carries: ctx.carries }),
        ...(ctx.takesEffect && { takesEffect: ctx.takesEffect }),
        goesOut: (request: SentRequest) => this.#session.chain.goesOut(request),
        keepsLook: () => this.#session.chain.settleBox(),
      }
      const { answer, hasSentAgreed } = await this.#door.press(pressed, act)
      if (held && agreed.length > 0 && !hasSentAgreed) return await this.#sendInstead(held, step)
      const wanted = this.#wantedFor(told)
      if (wanted.length > 0) {
        return this.#ask(step, trust, {
          question: await ask(),
          wanted,
          hasSent: held?.hasSent || hasSentAgreed,
        })
      }
      // What the page shows now, the server only tells with another answer.
      return resultOf(isDone(answer) ? await call(RUN_SCRIPT, { code: NOTHING }) : answer)
    }
    return {
      isAgain: held !== undefined,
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
        await readAgain(this.#page, signal)
        return this.#session
      },
    }
  }

  #wantedFor(told: ToldStep): readonly JudgedRequest[] {
    return this.#door.wanted.filter(({ step }) => step === told)
  }

  /** Has the user asked about what the page now wants to send. */
  #ask({ ctx }: Step, trust: Trust, asked: Omit<HeldStep, 'toolCallId'>): ToolResult {
    this.#door.hold({ toolCallId: ctx.toolCallId, ...asked })
    this.#session.chain.asksAbout(this.#last)
    // Whoever has agreed to the step already has yet to read this.
    const isUnread = trust === 'agreed' || ctx.approved !== undefined
    // The policy judges it by what it does.
    const cause = isUnread ? undefined : ofClass(causeOf(asked.wanted))
    if (this.#last) this.#session.noteFound(this.#last.id, cause)
    const sideEffect = asked.hasSent ? 'applied' : 'none'
    const held = { ok: false, content: [], sideEffect, untrusted: false } as const
    return isUnread
      ? { ...held, unread: this.#foreseer.tellWanted(asked.question, asked.wanted).details ?? [] }
      : { ...held, judgeAgain: true }
  }

  async #release(tool: ActingTool, held: HeldStep, step: Step): Promise<ToolResult> {
    const { mapping, input, ctx } = step
    const { signal } = ctx
    const call = (code: string) =>
      this.#server.call(RUN_SCRIPT, { code }, { signal, timeoutMs: mapping.timeoutMs })
    if (await this.#door.release(held)) {
      this.#session.chain.askedAbout({
        things: thingsIn(ctx.approved?.details ?? []),
        sent: requestsOf(held),
      })
      await call(REST_A_MOMENT)
      const wanted = this.#last ? this.#wantedFor(this.#last) : []
      if (wanted.length > 0)
        return this.#ask(step, 'agreed', { question: held.question, wanted, hasSent: true })
      const result = resultsOf(mapping, input)(await call(NOTHING))
      return this.#door.isUnheard(held.wanted) ? sentInstead(result) : result
    }
    if (this.#door.takeOutlived(held.wanted)) return this.#gaveUp(SIGNED_IN_ANEW, held)
    if (requestsOf(held).length === 0) return this.#gaveUp('The connection was closed', held)
    const look = await this.#foreseer.lastLook(mapping, input, undefined, signal)
    // By a dialog, a page may say that nobody answered.
    if (look.refusal || this.#session.modalState()) return await this.#sendInstead(held, step)
    // What is entered is there already.
    const now = tool.isFilling?.(input) ? undefined : await look.ask?.()
    if (now && !isStillAbout(held.question, now)) return await this.#sendInstead(held, step)
    return await tool.act(input, this.#hands({ ...step, look }, 'open', held))
  }

  /** Sends what the user agreed to as it was, where the page no longer shows what it was for, or now wants something else. */
  async #sendInstead(held: HeldStep, { mapping, input, ctx: { signal } }: Step): Promise<ToolResult> {
    const call = (code: string) =>
      this.#server.call(RUN_SCRIPT, { code }, { signal, timeoutMs: mapping.timeoutMs })
    // While it is open, its page sends nothing.
    if (this.#session.modalState()?.dialog)
      await this.#server.ask('browser_handle_dialog', { accept: false }, { signal, ...LOOK })
    const status = await this.#door.sendInstead(held)
    if (status === undefined) {
      const isOther = this.#door.takeOutlived(held.wanted)
      return this.#gaveUp(isOther ? SIGNED_IN_ANEW : 'The page has changed', held)
    }
    this.#session.chain.askedAbout()
    await call(REST_A_MOMENT)
    if (status >= 400) {
      const fact = `The page gave this up before the user had decided. It was sent all the same, but its site did not accept it any more (HTTP ${status}).`
      const next = 'Open the page anew with browser_navigate to see how things are.'
      return {
        ...failure(advised(fact, next), status < 500 ? 'none' : 'unknown'),
        data: pageData(this.#session.page()),
      }
    }
    return sentInstead(resultsOf(mapping, input)(await call(NOTHING)))
  }

  #gaveUp(change: string, held?: HeldStep): ToolResult {
    const page = this.#session.page()
    if (held?.hasSent) {
      const fact = `${change} since the page was last read, so only what the user had agreed to before was sent.`
      const next = 'Take a new snapshot to see how things are. Do not repeat the step.'
      return { ...failure(advised(fact, next), 'applied'), data: pageData(page) }
    }
    const fact = `${change} since the page was last read, so nothing was sent, though the page may show it as done.`
    const next = 'Open it anew with browser_navigate, then repeat the step if it still applies.'
    return { ...failure(advised(fact, next)), data: pageData(page) }
  }
}

/** Told in Velmora's own words alone: beside the page's, the agent would have to take its advice for theirs. */
function notDone({ data }: ToolResult, problem: Problem): ToolResult {
  return { ...failure(problem, 'unknown'), ...(data !== undefined && { data }) }
}

/** The agent can go on with it at once. The user reads its words below what they agreed to. */
function withShown(result: ToolResult, { outline, words }: ShownSince, isAgreed: boolean): ToolResult {
  const shown = `### The page now shows this, with refs to use at once\n\`\`\`yaml\n${outline}\n\`\`\``
  const data = isAgreed && words && isRecord(result.data) ? { ...result.data, said: words } : result.data
  const content = outline ? [...result.content, { type: 'text' as const, text: shown }] : result.content
  return { ...result, content, ...(data && { data }) }
}

function sentInstead(result: ToolResult): ToolResult {
  return { ...result, content: [{ type: 'text', text: SENT_INSTEAD }, ...result.content] }
}

/** Other things that are entered, pages write down in many ways. */
function isWords(text: string): boolean {
  return /\p{L}{3}/u.test(text)
}

/** What the user agreed to, but for messages: where their connection has closed, nothing brings them back. */
function requestsOf(held: HeldStep | undefined): readonly SentRequest[] {
  const requests = held?.wanted.map(({ request }) => request) ?? []
  return requests.filter(({ kind }) => kind !== 'message')
}

export function resultsOf(mapping: BrowserMapping, input: ToolInput): ActingHands['resultOf'] {
  return (answer, own = input, facts = undefined) => mapping.fromServerResult(answer, own, facts)
}

/** Whether boxes or switches were changed on a page, and nobody has agreed to that. */
function hasTicked(page: PageState): boolean {
  const elements = page.kind === 'page' ? page.reading?.elements.values() : undefined
  return [...(elements ?? [])].some(each => isOnOrOff(each) && isChanged(each))
}
