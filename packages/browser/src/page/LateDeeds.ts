import { type LateDeed, summaryAlone, type ToolContext, type ToolInput } from '@velmora/core/tools'
import { labelOf } from '../consequence/fields.ts'
import { undoesLastStep } from '../consequence/undoesLastStep.ts'
import type { Details } from '../foresight/detail.ts'
import { causeOf } from '../foresight/Foreseer.ts'
import { thingsIn } from '../foresight/thingsIn.ts'
import type { ToldStep } from '../session/Entries.ts'
import { RUN_SCRIPT } from '../session/script.ts'
import { type BrowserMapping, judgedDraft } from '../tools/browserTool.ts'
import { putBackScript } from '../tools/tickScript.ts'
import { isReadIn } from '../trial/carriedBy.ts'
import { LAST_PATIENCE_MS, REST_A_MOMENT, TAKE_BACK_MORE, takeBackScript } from '../trial/gateScripts.ts'
import type { HeldStep } from '../trial/HeldStep.ts'
import type { JudgedRequest } from '../trial/SentRequest.ts'
import { isBoxToldBy, isToldBy } from './isToldBy.ts'
import type { PressedPage } from './PressedPage.ts'
import { LOOK, readAgain } from './readPage.ts'

/** What a page wants to send later than the steps that it is for: asked about, let out along with a "yes", or refused. */
export class LateDeeds {
  readonly #page: PressedPage
  /** What the user is asked about. */
  #asked: readonly JudgedRequest[] = []

  constructor(page: PressedPage) {
    this.#page = page
  }

  /** Waits for what the page has put off, and takes it that the user said no to a step that was asked about and isn't made. */
  async await(next: BrowserMapping | undefined, input: ToolInput, signal: AbortSignal): Promise<void> {
    const { door, server, news } = this.#page
    this.#asked = []
    await this.refuseHeld(signal)
    for (const step of door.takeGivenUp()) news.add('gaveUpUnasked', step)
    if (next?.readOnly || this.#isUndoing(next, input)) return
    // A page that doesn't answer sends nothing either, and the step finds out.
    const rest = (code: string) =>
      server.ask(RUN_SCRIPT, { code }, { signal, timeoutMs: LAST_PATIENCE_MS + LOOK.timeoutMs })
    await door.rest(rest, leavesPage(next)).catch(() => {})
  }

  /** Something else comes next than the step that was asked about, to which the user said no. */
  async refuseHeld(signal: AbortSignal): Promise<void> {
    const { held } = this.#page.door
    if (held) await this.#refuse(held.wanted, signal)
  }

  /** The page closes. What nobody has agreed to mustn't stay in the browser, from where it would go out at the next start. */
  async refuseAll(signal: AbortSignal): Promise<void> {
    await this.refuseHeld(signal)
    const { wanted, quiet } = this.#page.door
    const waiting = [...wanted, ...quiet]
    for (const step of new Set(waiting.map(each => each.step)))
      await this.#refuse(
        waiting.filter(each => each.step === step),
        signal,
      )
  }

  /** What the user has to decide about before the next step, or before the end. A question that shows it is enough. */
  find(next: BrowserMapping | undefined, input: ToolInput, shown: Details = []): LateDeed | undefined {
    const { door, session } = this.#page
    if (this.#isUndoing(next, input)) return undefined
    if (!next) door.dropRefused()
    const texts = readFirst(shown)
    const isShown = ({ request, verdict }: JudgedRequest) => {
      const carried = door.unsettledIn(request)
      return !verdict.leaves && carried.length > 0 && carried.every(entry => isReadIn(texts, entry))
    }
    const wanted = door.wanted.filter(each => !isShown(each))
    session.chain.entered.show(entry => isReadIn(texts, entry))
    return this.#ask(leavesPage(next) ? [...wanted, ...door.quiet] : wanted)
  }

  /** The agent waits in vain, perhaps for what waits here. */
  findQuiet(): LateDeed | undefined {
    return this.#ask(this.#page.door.quiet)
  }

  /** What a "yes" to the next step lets out, too. */
  get along(): Details {
    const steps = this.#page.door.quiet.map(({ step }) => this.#nameOf(step))
    return [...new Set(steps)].map(step => ({ label: 'Note', value: `${ALONG}${step} changed` }))
  }

  /** Many a field has no name. What was entered there tells the step, or else what it did. */
  #nameOf(step: ToldStep | undefined): string {
    if (!step) return 'an earlier step'
    const { chain } = this.#page.session
    const field = chain.pressOf({ step })?.element?.ref
    const entry = chain.entered.all.findLast(each => each.step === step || each.ref === field)
    return `"${step.name || entry?.shownAs || entry?.value || summaryAlone(step.action)}"`
  }

  /** The user has read this, and agreed to it. */
  agree({ action, details = [] }: NonNullable<ToolContext['approved']>): void {
    const texts = [action.summary, ...action.targets.map(({ value }) => value), ...readFirst(details)]
    this.#page.session.chain.entered.answer('yes', entry => isReadIn(texts, entry))
  }

  /** Lets out what waits before a step that the user agreed to, so that it finds the page at rest. */
  async clear(signal: AbortSignal): Promise<void> {
    const { door } = this.#page
    if (await door.clear()) await this.#runs(signal)(REST_A_MOMENT).catch(() => {})
  }

  /** The user has decided about what they were asked. */
  async settle(isAgreed: boolean): Promise<void> {
    const { door, server, session, news, questions } = this.#page
    const wanted = this.#asked
    const step = wanted[0]?.step
    this.#asked = []
    const signal = AbortSignal.timeout(LAST_PATIENCE_MS)
    await server.toFront({ signal, ...LOOK }).catch(() => {})
    if (!isAgreed) return await this.#refuse(wanted, signal)
    const isAwaited = wanted.length > 0 && (await door.release({ wanted }))
    const isSent = isAwaited || (await door.sendInstead({ wanted })) !== undefined
    const isOther = door.takeOutlived(wanted)
    if (!isAwaited) news.add(isSent ? 'sentInstead' : isOther ? 'gaveUpSignedInAnew' : 'gaveUp', step)
    if (!isSent) return
    const told = (step && questions.get(step)?.details) ?? []
    // The page may ask once more for the same.
    session.chain.askedAbout({ things: thingsIn(told), sent: wanted.map(({ request }) => request) })
    session.chain.sent(isToldBy(told), isBoxToldBy(told))
    await this.#runs(signal)(REST_A_MOMENT)
    await readAgain(this.#page, signal)
  }

  /**
   * Whether the page has given up what the user is asked about, and a "yes" would lead nowhere. Then the question is taken
   * back, and what the page tries later has one of its own.
   */
  takeBack(toolCallId: string): boolean {
    const { door, server } = this.#page
    const held = door.heldFor(toolCallId)
    const wanted = held?.wanted ?? this.#asked
    const isGivenUp = held ? this.#isLost(held) : wanted.length > 0 && door.hasGivenUp(wanted)
    // The agent is to hear why.
    if (!isGivenUp || door.isOutlived(wanted)) return false
    if (!server.hasLostTab && door.canSendInstead(wanted)) return false
    door.noteTakenBack(wanted)
    this.#asked = []
    return true
  }

  /** As long as its page is there, the step can be done once more, unless it said something over a connection. */
  #isLost({ wanted }: HeldStep): boolean {
    const { door, server } = this.#page
    const isPageGone = door.isPageOver || server.hasLostTab
    const isOnlySaid = wanted.every(({ request }) => request.kind === 'message')
    return (isPageGone || isOnlySaid) && door.hasGivenUp(wanted, isPageGone)
  }

  #ask(wanted: readonly JudgedRequest[]): LateDeed | undefined {
    const { foreseer, session, questions } = this.#page
    const step = wanted.find(each => each.step)?.step
    if (!step) return undefined
    // Each step has a question of its own.
    this.#asked = wanted.filter(each => each.step === step)
    session.noteFound(step.id, undefined, true)
    session.chain.asksAbout(step)
    const { tool, action } = step
    const told = judgedDraft(causeOf(this.#asked), summaryAlone(action), action.targets)
    const question = questions.get(step) ?? { possible: true }
    return { tool, action: told, details: foreseer.tellWanted(question, this.#asked).details ?? [] }
  }

  async #refuse(wanted: readonly JudgedRequest[], signal: AbortSignal): Promise<void> {
    const { door, news, session } = this.#page
    const step = wanted.find(each => each.step)?.step
    const entered = session.chain.entries().filter(({ box, isClosed }) => !box && !isClosed)
    const run = (code: string) => this.#runs(signal)(code).catch(() => {})
    if (step) session.chain.refuse(step)
    // The page may have emptied its form all the same, and what the same press sends next is another thing.
    session.forgetTried()
    if (step) await run(takeBackScript(step.id))
    const keptBack = door.refuse(wanted)
    // A box that sends its form by itself would go along with whatever the form sends next.
    const box = step && session.chain.pressOf({ step })?.element
    if (box?.role === 'checkbox' && wanted.some(({ request }) => request.kind === 'document'))
      await run(putBackScript(box.ref, box.flags.includes('checked')))
    if (!keptBack) return
    news.add(keptBack, step, entered)
    await run(TAKE_BACK_MORE)
  }

  /** Its button is there only until what it takes back has gone out. */
  #isUndoing(next: BrowserMapping | undefined, input: ToolInput): boolean {
    const pressed = next?.acting && this.#page.session.element(next.refs?.(input).at(-1) ?? '')
    return pressed ? undoesLastStep(labelOf(pressed)) : false
  }

  #runs(signal: AbortSignal) {
    return (code: string) => this.#page.server.ask(RUN_SCRIPT, { code }, { signal, ...LOOK })
  }
}

/** What only few need to know is folded, so that a "yes" doesn't mean it. */
function readFirst(details: Details): readonly string[] {
  return details.filter(({ folds }) => !folds).map(({ value }) => value)
}

const ALONG = 'Also lets out what '

/** What a question said of the step itself. */
export function withoutAlong(details: Details): Details {
  return details.filter(({ value }) => !value.startsWith(ALONG))
}

/** What waits would be lost with it. */
function leavesPage(next: BrowserMapping | undefined): boolean {
  return !next || next.viewing?.opensPage === true
}
