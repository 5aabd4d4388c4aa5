import {
  advised,
  failure,
  type LateDeed,
  summaryAlone,
  type ToolContext,
  type ToolInput,
  type ToolResult,
} from '@velmora/core/tools'
import type { ApprovalDetail } from '@velmora/core/types'
import type { McpToolResult } from '@velmora/mcp'
import { labelOf } from '../consequence/fields.ts'
import { toldByPress } from '../consequence/toldByPress.ts'
import { undoesLastStep } from '../consequence/undoesLastStep.ts'
import { EARLIER, isAmong } from '../foresight/earlierEntries.ts'
import type { Foreseer, Question, SeenPage } from '../foresight/Foreseer.ts'
import type { BrowserSession } from '../session/BrowserSession.ts'
import type { KnownEntry } from '../session/Entries.ts'
import { RUN_SCRIPT } from '../session/script.ts'
import { type ActingHands, type ActingTool, type BrowserMapping, judgedDraft } from '../tools/browserTool.ts'
import { changedPage, pageData } from '../tools/results.ts'
import { type Door, type HeldStep, isDone, type KeptBack, type Trust } from '../trial/Door.ts'
import { LAST_PATIENCE_MS, NOTHING, pressScript, REST_A_MOMENT } from '../trial/gateScripts.ts'
import type { JudgedRequest, SentRequest } from '../trial/SentRequest.ts'
import type { PageServer } from './PageServer.ts'
import { LOOK, readAgain } from './readPage.ts'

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
const KEPT_BACK: Readonly<Record<KeptBack, string>> = {
  refused:
    'Nothing of the step that the user did not agree to was sent, so whatever it was to change or delete is as before. The page may show it as done all the same: open it anew with browser_navigate before you go on.',
  refusedRest:
    'Of the last step, only what the user had agreed to was sent, and not the rest. To see how things are, open the page anew.',
}

export const GAVE_UP =
  'The user agreed to what the page wanted to send for an earlier step, but it had given up by then, so that was not sent. Take a new snapshot, and repeat that step if it is still needed.'

interface Page {
  /** Tells its tabs from those of other tasks. */
  readonly name: string
  readonly session: BrowserSession
  readonly server: PageServer
  readonly door: Door
  readonly foreseer: Foreseer
}

/** What is done to a task's page, and what that page then wants to send: agreed to, asked about, or refused. */
export class Presses {
  readonly #page: Page
  readonly #session: BrowserSession
  readonly #server: PageServer
  readonly #door: Door
  readonly #foreseer: Foreseer
  /** What was done to it last, as a question tells it. */
  #pressed: Omit<LateDeed, 'details'> | undefined
  #question: Question | undefined
  /** What the user was asked about after the step that it belongs to. */
  #late: readonly JudgedRequest[] = []
  /** What the agent has yet to hear of things that never went out. */
  readonly #keptBack: string[] = []
  /** The step that was done last, and the one that the user refused last. */
  #step = ''
  #refused = ''

  constructor(page: Page) {
    this.#page = page
    this.#session = page.session
    this.#server = page.server
    this.#door = page.door
    this.#foreseer = page.foreseer
  }

  /** What the agent has yet to hear of things that never went out. */
  takeNews(): readonly string[] {
    return this.#keptBack.splice(0)
  }

  /** Does something to the page, or lets out what it wants to send for what was done already. */
  async act(tool: ActingTool, step: Step, held: HeldStep | undefined): Promise<ToolResult> {
    const { mapping, input, ctx, look } = step
    const { view } = look
    const action = mapping.classify(input, view)
    const { consequential, reversible } = action
    if (!held) this.#session.chain.enter(tool.enters?.(input, view) ?? [], { tool: mapping.name, action })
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
        await readAgain(this.#page, ctx.signal)
        own = await tool.act(input, this.#hands(step, 'agreed'))
      }
    } else {
      own = await tool.act(input, this.#hands(step, isAgreed ? 'agreed' : mapping.trustIn(input, view)))
    }
    if (own.judgeAgain || own.unread) return own
    // Asked once more, they agreed to what they had refused.
    const refused = this.#keptBack.lastIndexOf(KEPT_BACK.refused)
    if (own.ok && isAgreed && refused >= 0 && this.#step === this.#refused) this.#keptBack.splice(refused, 1)
    if (own.ok && consequential && !reversible) this.#session.chain.sent(isToldBy(ctx.approved?.details))
    const { readAt = 0 } = this.#session.reading() ?? {}
    if (readAt <= this.#door.pressedAt) await readAgain(this.#page, ctx.signal)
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
      owner: this.#page.name,
      isTelling: typed.join('').length >= SHORTEST_TOLD,
      isTyping: isFilling && trust !== 'agreed',
    }
    let question: Question | undefined
    // The user decides on this page, whatever the step makes of it.
    const ask = async () => (question ??= (await look.ask?.()) ?? { possible: true })
    const press = async (trust: Trust, act: () => Promise<McpToolResult>): Promise<ToolResult> => {
      const entered = this.#session.chain.entries().reduce((sum, { value }) => sum + value.length, 0)
      // While what was written there waits, a page that gives way to the next can't be looked at.
      if (trust === 'open' || entered >= LONG_ENTRIES) await ask()
      const pressed = {
        step: mapping.stepOf(input, look.view),
        trust,
        page: look.view.page(),
        isFilling,
        ...(target && toldByPress(target, look.view.page())),
        typed,
        agreed,
        ...(ctx.carries && { carries: ctx.carries }),
      }
      this.#step = pressed.step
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
        : resultsOf(mapping, input)(await call(NOTHING))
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

  /** What a press causes only now, the user decides about before the next step. */
  async findLate(
    next: BrowserMapping | undefined,
    input: ToolInput,
    signal: AbortSignal,
  ): Promise<LateDeed | undefined> {
    // They said no to the last step.
    if (this.#door.isHeld) this.#refuse()
    const pressed = next?.acting && this.#session.element(next.refs?.(input).at(-1) ?? '')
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
    this.#session.noteSending()
    const { tool, action } = this.#pressed
    const verdict = this.#foreseer.causeOf(wanted)
    const told = judgedDraft(verdict, summaryAlone(action), action.targets)
    const { details = [] } = this.#foreseer.tellWanted(this.#question ?? { possible: true }, wanted)
    return { tool, action: told, details }
  }

  #refuse(): void {
    const keptBack = this.#door.refuse()
    this.#refused = this.#step
    if (keptBack) this.#keptBack.push(KEPT_BACK[keptBack])
  }

  /** The user has decided about what came late. */
  async settle(isAgreed: boolean): Promise<void> {
    const wanted = this.#late
    this.#late = []
    if (!isAgreed) return this.#refuse()
    const isSent = wanted.length > 0 && (await this.#door.release({ wanted }))
    if (!isSent) return void this.#keptBack.push(GAVE_UP)
    this.#session.chain.askedAbout()
    this.#session.chain.sent(isToldBy(this.#question?.details ?? []))
    const signal = AbortSignal.timeout(LOOK.timeoutMs)
    await this.#server.toFront({ signal, ...LOOK })
    await this.#runs(signal)(REST_A_MOMENT)
    await readAgain(this.#page, signal)
  }

  #runs(signal: AbortSignal): (code: string) => Promise<McpToolResult> {
    return code => this.#server.ask(RUN_SCRIPT, { code }, { signal, ...LOOK })
  }
}

/** What was entered for the very thing that the user agreed to, and not only before it. */
function isToldBy(details: readonly ApprovalDetail[] | undefined): (entry: KnownEntry) => boolean {
  const told = details?.filter(({ label }) => label !== EARLIER).map(({ value }) => value)
  return ({ value }) => !told || isAmong(told, value)
}

/** What the user agreed to, but for messages: where their connection has closed, nothing brings them back. */
function requestsOf(held: HeldStep | undefined): readonly SentRequest[] {
  const requests = held?.wanted.map(({ request }) => request) ?? []
  return requests.filter(({ kind }) => kind !== 'message')
}

export function resultsOf(mapping: BrowserMapping, input: ToolInput): ActingHands['resultOf'] {
  return (answer, own = input, facts = undefined) => mapping.fromServerResult(answer, own, facts)
}
