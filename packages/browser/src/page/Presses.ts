import type { ToolResult } from '@velmora/core/tools'
import { HARMLESS, ofClass } from '../consequence/verdict.ts'
import { causeOf, type Foreseer } from '../foresight/Foreseer.ts'
import { heldBy } from '../foresight/fieldContent.ts'
import { thingsIn } from '../foresight/thingsIn.ts'
import type { BrowserSession } from '../session/BrowserSession.ts'
import type { KnownEntry, ToldStep } from '../session/Entries.ts'
import { RUN_SCRIPT } from '../session/script.ts'
import type { ActingHands, ActingTool } from '../tools/browserTool.ts'
import type { Door } from '../trial/Door.ts'
import { NOTHING, REST_A_MOMENT } from '../trial/gateScripts.ts'
import { type HeldStep, requestsOf } from '../trial/HeldStep.ts'
import type { Trust } from '../trial/Press.ts'
import { asksToSignIn } from './asksToSignIn.ts'
import { handsFor, resultsOf, wantedFor } from './handsFor.ts'
import { isStillAbout } from './isStillAbout.ts'
import { isBoxToldBy, isToldBy } from './isToldBy.ts'
import type { PageServer } from './PageServer.ts'
import type { PressedPage, Step } from './PressedPage.ts'
import { readAgain } from './readPage.ts'
import { sendInstead } from './sendInstead.ts'
import { shownSince } from './shownSince.ts'
import {
  ASKED_TO_SIGN_IN,
  gaveUp,
  notDone,
  notTaken,
  SIGNED_IN_ANEW,
  sentInstead,
  withShown,
} from './stepResults.ts'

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
    const told = this.#last ?? this.#toldAnyway(step)
    return handsFor(this.#page, step, {
      told,
      trust,
      held,
      ask: (trust, asked) => this.#ask(step, trust, asked),
    })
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
      const wanted = this.#last ? wantedFor(this.#door, this.#last) : []
      if (wanted.length > 0)
        return this.#ask(step, 'agreed', { question: held.question, wanted, hasSent: true })
      const result = resultsOf(mapping, input)(await call(NOTHING))
      return this.#door.isUnheard(held.wanted) ? sentInstead(result) : result
    }
    if (this.#door.takeOutlived(held.wanted)) return gaveUp(SIGNED_IN_ANEW, this.#session.page(), held)
    if (requestsOf(held).length === 0) return gaveUp('The connection was closed', this.#session.page(), held)
    const look = await this.#foreseer.lastLook(mapping, input, undefined, signal)
    // By a dialog, a page may say that nobody answered.
    if (look.refusal || this.#session.modalState()) return await sendInstead(this.#page, held, step)
    // What is entered is there already.
    const now = tool.isFilling?.(input) ? undefined : await look.ask?.()
    if (now && !isStillAbout(held.question, now)) return await sendInstead(this.#page, held, step)
    return await tool.act(input, this.#hands({ ...step, look }, 'open', held))
  }
}
