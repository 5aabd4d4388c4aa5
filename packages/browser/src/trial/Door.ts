import { pause } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { answerText } from '../session/answerSections.ts'
import type { Entries, KnownEntry, ToldStep } from '../session/Entries.ts'
import { EnteredHere, isUnsettled } from './EnteredHere.ts'
import { GivenUp } from './GivenUp.ts'
import { DONE, LAST_PATIENCE_MS, restScript } from './gateScripts.ts'
import { Habits } from './Habits.ts'
import type { HeldStep, KeptBack } from './HeldStep.ts'
import { isSameRequest } from './isSameRequest.ts'
import { isTriedAgain } from './isTriedAgain.ts'
import { KnownPresses, type Origin } from './KnownPresses.ts'
import type { Press, Trust } from './Press.ts'
import { Refusals } from './Refusals.ts'
import type { JudgedRequest, SentRequest } from './SentRequest.ts'
import { type Decision, type Later, type Outcome, WaitingRequests } from './WaitingRequests.ts'
import type { Caution, Wish } from './Wish.ts'
import { WishJudge } from './WishJudge.ts'

type Run = (code: string) => Promise<McpToolResult>

export const GO: Decision = { decision: 'go' }
export const REFUSE: Decision = { decision: 'refuse' }
/** A page that doesn't answer any more sends nothing either. */
const SENDING_MS = 15_000
/** The step that the user agreed to waits for it. */
const BEFORE_STEP_MS = 10_000
/** Who gives up a request often tries it again after a while. */
const TRIES_AGAIN_MS = 10_000

/**
 * The one way from a task's page to its site. Whatever acts on the page goes through `press`; what the page then wants
 * to send goes out if it is harmless, a habit of the page, or agreed to, and waits for the user otherwise. What comes later
 * is the page's own life, unless it holds something that was entered and that nobody has agreed to. Until somebody acts on
 * it, a page sends what it likes. `WishJudge` knows the rules.
 */
export class Door {
  readonly #entered: EnteredHere
  readonly #judge: WishJudge
  readonly #refusals: Refusals
  readonly #presses = new KnownPresses()
  #waiting = new WaitingRequests()
  #pressedAt = 0
  #openedAt = 0
  /** The user has agreed to the address that a step is about to ask for. */
  #isAddressAgreed = false
  #doing: 'press' | 'open' | undefined
  /** Since the last press, nobody has waited for what pages put off. */
  #mayPutOff = false
  /** The user has agreed to something that the page now does, and when it began. */
  #isAgreed = false
  #agreedAt = 0
  #held: HeldStep | undefined
  /** The user refused what the page wanted to send for it. Until they agree to it, nothing counts as the page's own life. */
  #distrusted: { readonly step: string | undefined } | undefined
  #isCutOff = false
  readonly #givenUp = new GivenUp()
  /** With which status sites answered what the user had agreed to. */
  readonly #answers = new WeakMap<SentRequest, number>()

  constructor(entered: Entries, habits = new Habits(), refusals = new Refusals()) {
    this.#entered = new EnteredHere(entered, habits)
    this.#refusals = refusals
    this.#judge = new WishJudge({ entered: this.#entered, habits, presses: this.#presses, refusals })
  }

  /** What the user is to be asked about. */
  get wanted(): readonly JudgedRequest[] {
    const wanted = this.#waiting.all.filter(({ isQuiet }) => !isQuiet)
    return wanted.filter((each, index) => !wanted.slice(0, index).some(other => isTriedAgain(other, each)))
  }

  /** What waits for a "yes" to something else. */
  get quiet(): readonly JudgedRequest[] {
    return this.#waiting.all.filter(each => each.isQuiet && this.#isSettled(each))
  }

  get isEmpty(): boolean {
    return this.#waiting.all.length === 0
  }

  /** Nothing waits, and the page has done all that it put off. */
  get isAtRest(): boolean {
    return !this.#mayPutOff && this.isEmpty && this.#givenUp.isTold
  }

  /** Something that the user agreed to may yet go out. */
  get isSending(): boolean {
    return this.#mayPutOff && Date.now() - this.#agreedAt < LAST_PATIENCE_MS
  }

  /** With which error the site answered the last step that the user agreed to, if it took nothing that was sent for that. */
  get error(): number | undefined {
    const statuses = (this.#presses.last?.sentAgreed ?? []).flatMap(each => this.#answers.get(each) ?? [])
    const best = Math.min(...statuses)
    return statuses.length > 0 && best >= 400 ? best : undefined
  }

  get isActing(): boolean {
    return this.#doing !== undefined
  }

  get openedAt(): number {
    return this.#openedAt
  }

  get pressedAt(): number {
    return this.#pressedAt
  }

  /** A message was refused, so that the site may not understand what the page says next over the same connection. */
  get isCutOff(): boolean {
    return this.#isCutOff
  }

  /** The page has been opened anew since, and tried that message again. */
  get isCutOffAgain(): boolean {
    return this.#isCutOff && this.#pressedAt <= this.#openedAt
  }

  /** The user said no to something, which the page may show as done. */
  get isDistrusted(): boolean {
    return this.#isCutOff || this.#distrusted !== undefined
  }

  /** What the user was asked about after a call had done it. */
  get held(): HeldStep | undefined {
    return this.#held
  }

  /** Whether something went out, and its page never heard what came of it. */
  isUnheard(wanted: readonly JudgedRequest[]): boolean {
    return wanted.some(({ request }) => this.#refusals.hasGone(request))
  }

  /** Whether a "yes" still sends what the page has given up. */
  canSendInstead(wanted: readonly JudgedRequest[]): boolean {
    return this.#waiting.hasLeft(wanted) && this.#presses.last?.isElsewhere !== true
  }

  /** Whether somebody has signed in or out since a page wanted to send this. */
  isOutlived(wanted: readonly JudgedRequest[]): boolean {
    return this.#waiting.isOutlived(wanted)
  }

  /** Says so once: from then on, a question is for whoever is signed in now. */
  takeOutlived(wanted: readonly JudgedRequest[]): boolean {
    const isOutlived = this.isOutlived(wanted)
    this.#waiting.forgetOutlived(wanted)
    return isOutlived
  }

  /** What a call has done already, if the page now wants to send something for it. */
  heldFor(toolCallId: string): HeldStep | undefined {
    return this.#held?.toolCallId === toolCallId ? this.#held : undefined
  }

  hold(step: HeldStep): void {
    this.#held = step
  }

  /** Whether the page that was pressed last has given way to another. */
  get isPageOver(): boolean {
    return this.#presses.last?.isOver === true
  }

  /** The question was taken back, since the page had given it up. The agent knows. */
  noteTakenBack(wanted: readonly JudgedRequest[]): void {
    this.#held = undefined
    this.#waiting.forget(each => wanted.includes(each))
    for (const { step } of wanted) this.#givenUp.noteTold(step)
  }

  /** Whether the page no longer wants to send any of this, and isn't about to try it again either. */
  hasGivenUp(wanted: readonly JudgedRequest[], isPageGone = false): boolean {
    return !this.#waiting.has(wanted) && (isPageGone || Date.now() - this.#givenUp.lastAt > TRIES_AGAIN_MS)
  }

  /** The steps for which pages have given up something that mattered, before the user was asked about it. */
  takeGivenUp(): readonly (ToldStep | undefined)[] {
    const isSettled = (each: JudgedRequest) => each.isForEntry === true && this.#isSettled(each)
    return this.#givenUp.takeUntold(this.#waiting.all, isSettled)
  }

  /** What something holds that was entered, and that nobody has agreed to. */
  unsettledIn(request: SentRequest): readonly KnownEntry[] {
    return this.#entered.in(request).filter(isUnsettled)
  }

  /** Whether the user said no to the same, and hasn't agreed since to what was entered there. */
  hasRefused(request: SentRequest): boolean {
    return this.#judge.hasRefused(request)
  }

  get refusedPlaces(): readonly string[] {
    return this.#refusals.places
  }

  /** What the user refused is no longer kept back once they did it themselves. Gives the steps that it was for. */
  noteDoneByUser(requests: readonly SentRequest[]): readonly string[] {
    const steps = this.#refusals.stepsOf(requests)
    const done = requests.filter(each => this.#refusals.has(each))
    this.#refusals.forget(done)
    for (const request of done) this.#entered.noteSent(request)
    return steps
  }

  /** Lets a step open another page, perhaps by an address that the user agreed to. */
  async open<Result>(step: () => Promise<Result>, isAgreed = false): Promise<Result> {
    this.#doing = 'open'
    this.#isAddressAgreed = isAgreed
    this.#openedAt = Date.now()
    this.#trustAgain()
    try {
      return await step()
    } finally {
      this.#doing = undefined
    }
  }

  /** Acts on the page. Gives the answer to it, and whether something went out that was agreed to. */
  async press(press: Press, act: () => Promise<McpToolResult>) {
    const { trust, step } = press
    const known = this.#presses.begin(press)
    this.#entered.learnUsual()
    this.#pressedAt = Date.now()
    this.#isAgreed = trust === 'agreed'
    if (this.#isAgreed) {
      // With a "yes" to an earlier step, even a followed link may change something.
      press.takesEffect?.()
      this.#agreedAt = Date.now()
      this.#givenUp.settle(press.told)
    }
    if (this.#isAgreed && step === this.#distrusted?.step) this.#distrusted = undefined
    this.#doing = 'press'
    try {
      const answer = await act()
      this.#mayPutOff = true
      if (known.problem !== undefined) throw known.problem
      return { answer, hasSentAgreed: known.sentAgreed.length > 0 }
    } finally {
      known.endedAt = Date.now()
      this.#doing = undefined
    }
  }

  notePutOff(inMs: readonly number[]): void {
    this.#presses.notePutOff(inMs)
  }

  /** The last press has changed nothing. A page that saves the field left by it saves what it has already. */
  async noteIdle(): Promise<void> {
    const last = this.#presses.last?.told
    // What waits may be for an earlier press.
    if (!this.#presses.noteIdle() || !last) return
    const own = this.quiet.filter(({ step }) => step === last)
    if (own.length > 0) await this.#letOut(own, BEFORE_STEP_MS)
  }

  /**
   * Lets out what the user agreed to, and what the page wanted to send with it while they were asked, unless that is known to
   * have a consequence of its own. Gives whether the page still wanted to send any of what they agreed to.
   */
  async release({ wanted }: Pick<HeldStep, 'wanted'>): Promise<boolean> {
    if (!this.#waiting.has(wanted)) await this.#untilTriedAgain(wanted)
    this.#noteDecided(wanted)
    this.#isAgreed = true
    this.#agreedAt = Date.now()
    this.#mayPutOff = true
    if (this.#stepOf(wanted) === this.#distrusted?.step) this.#distrusted = undefined
    this.#presses.settle()
    this.#refusals.forget(wanted.map(({ request }) => request))
    this.#doing = 'press'
    const isSame = ({ verdict: { reason, leaves } }: JudgedRequest) =>
      leaves !== undefined && wanted.some(({ verdict }) => verdict.reason === reason)
    const isAlong = (each: JudgedRequest) => !wanted.includes(each) && (isSame(each) || this.#goesAlong(each))
    const meanwhile = this.#waiting.all.filter(isAlong)
    const isAwaited = !this.isOutlived(wanted) && this.#waiting.has(wanted)
    const isSent = isAwaited && (await this.#letOut(wanted, SENDING_MS)) !== undefined
    if (isSent) {
      await this.#letOut(meanwhile, SENDING_MS)
      for (const { request } of [...wanted, ...meanwhile]) this.#entered.noteSent(request)
      this.#presses.last?.sentAgreed.push(...wanted.map(({ request }) => request))
    } else {
      // The step is done once more, and the page sends it anew.
      this.#waiting.refuse([...wanted, ...meanwhile])
    }
    this.#doing = undefined
    return isSent
  }

  /**
   * Sends what the user agreed to in place of its page, which has given that up. Whatever the page wants for the same step
   * meanwhile is dropped. Gives with which status the site answered, if it went out: 0 where that takes long.
   */
  async sendInstead({ wanted }: Pick<HeldStep, 'wanted'>): Promise<number | undefined> {
    const isForSame = ({ step }: JudgedRequest) =>
      step !== undefined && wanted.some(each => each.step === step)
    this.#waiting.refuse(this.#waiting.all.filter(isForSame))
    const status = await this.#letOut(wanted, SENDING_MS)
    if (status === undefined) return undefined
    for (const { request } of wanted) this.#entered.noteSent(request)
    return status
  }

  /**
   * The user has agreed to a step that is yet to be done. Before it, all goes out that waits, but for what they have yet to
   * read; what they refused is dropped. Gives whether anything went out.
   */
  async clear(): Promise<boolean> {
    this.dropRefused()
    const settled = this.#waiting.all.filter(each => this.#goesAlong(each))
    this.#presses.forgetUnsure()
    return settled.length > 0 && (await this.#letOut(settled, BEFORE_STEP_MS)) !== undefined
  }

  /** What was refused, or holds something that was, waits no longer for a "yes" to that. */
  dropRefused(): void {
    const isTriedAgain = ({ request, isForEntry }: JudgedRequest) =>
      !isForEntry && this.#refusals.has(request)
    const isRefused = (each: JudgedRequest) => isTriedAgain(each) || (each.isQuiet && !this.#isSettled(each))
    this.#drop(this.#waiting.all.filter(isRefused))
  }

  /**
   * Waits until the page has done what it put off since the last press. Before it may be left, that takes longer where
   * the user has agreed to something: a mail can often be taken back for a while.
   */
  async rest(run: Run, mayLeave: boolean): Promise<void> {
    const mayPutOff = this.#mayPutOff
    this.#mayPutOff = !mayLeave && mayPutOff && this.#isAgreed
    if (mayPutOff) await run(restScript(mayLeave && this.#isAgreed))
  }

  /** The user didn't agree to this, and so to nothing else that waits for the same step. Gives whether there was anything. */
  refuse(wanted: readonly JudgedRequest[] = this.#held?.wanted ?? this.wanted): KeptBack | undefined {
    if (wanted.length === 0) return undefined
    const held = this.#held
    this.#noteDecided(wanted)
    const isOfSame = ({ step }: JudgedRequest) =>
      step !== undefined && wanted.some(other => other.step === step)
    const isRefused = (each: JudgedRequest) => wanted.includes(each) || isOfSame(each)
    this.#waiting.forget(isRefused)
    const dropped = this.#drop(this.#waiting.all.filter(isRefused))
    // The page may have given it up, and try it again later.
    const refused = [...wanted.filter(each => !dropped.includes(each)), ...dropped]
    const step = this.#stepOf(refused)
    this.#refusals.addForGood(refused, step)
    this.#entered.noteRefused(refused)
    this.#distrusted = { step }
    this.#presses.noteRefused(this.#presses.ofStep(refused))
    return held?.hasSent ? 'refusedRest' : 'refused'
  }

  /** The browser ends, and takes along what waits. Nobody has agreed to that, should its page try it again. */
  end(): void {
    this.#refusals.noteUnanswered([...(this.#held?.wanted ?? []), ...this.wanted])
    this.#waiting.refuse()
    this.#waiting.forget(() => true)
    this.#held = undefined
  }

  /** Another browser has begun. */
  beginAnew(): void {
    this.end()
    this.#waiting = new WaitingRequests()
    this.#presses.forget()
    this.#trustAgain()
  }

  /** Whether nobody has acted on what something comes from. */
  isFree(from: Origin): boolean {
    return this.#presses.for(from) === undefined
  }

  /** What may go out without a question for the press that something comes from. */
  trustFor(from: Origin): Trust | undefined {
    return this.#presses.for(from)?.trust
  }

  /** Whether something may still be for a press of which nobody knows what it does. */
  isSoon(from: Origin): boolean {
    return this.#presses.isSoon(from)
  }

  /** A page that was pressed has given way to another. */
  noteEnd(url: string, next = url): void {
    this.#presses.noteEnd(url, next)
    this.#trustAgain()
  }

  /** Whoever wanted to send something no longer waits for an answer, perhaps after it went out. */
  noteGivenUp(id: number): void {
    const left = this.#waiting.giveUp(id)
    if (left) this.#givenUp.add(left)
    const gone = this.#waiting.goneAs(id)
    // Nobody waits for an answer to a message.
    if (gone && gone.request.kind !== 'message') this.#refusals.addGone([gone], this.#stepOf([gone]))
  }

  /** What a page wanted to send would now go out with another sign-in. */
  noteOutlived(id: number): void {
    this.#waiting.noteOutlived(id)
  }

  noteAnswer(request: SentRequest, status: number): void {
    const sent = this.#presses.last?.sentAgreed.find(each => isSameRequest(each, request))
    // A page may have tried the same again.
    if (sent) this.#answers.set(sent, Math.min(status, this.#answers.get(sent) ?? status))
  }

  noteOutcome(id: number, outcome: Outcome): void {
    this.#waiting.noteOutcome(id, outcome)
  }

  decide(id: number, wish: Wish, others?: Caution): Decision | Later {
    const wanted = [...this.#waiting.all, ...(this.#held?.wanted ?? [])]
    const { request } = wish
    const isAddress = request.kind === 'document' && request.method === 'GET' && !request.isInside
    if (isAddress && this.#doing === 'open' && this.#isAddressAgreed) {
      this.#isAddressAgreed = false
      this.#refusals.forget([request])
    }
    const ruling = this.#judge.judge(wish, {
      doing: this.#doing,
      pressedAt: this.#pressedAt,
      isDistrusted: this.#distrusted !== undefined,
      undecided: [...wanted, ...this.#givenUp.all],
      asked: [...wanted, ...this.#givenUp.untold].filter(({ isQuiet }) => !isQuiet),
      others,
    })
    if (ruling === 'refuse') return this.refuseAtOnce(wish.request)
    if (ruling !== 'go') {
      const later = this.#waiting.add(id, ruling)
      this.#stayForMessage(wish)
      return later
    }
    // Its page has sent it after all.
    this.#waiting.forget(({ request }) => isSameRequest(request, wish.request))
    return GO
  }

  /** The user has said no to it already. */
  refuseAtOnce(request: SentRequest): Decision {
    this.#isCutOff ||= isOverConnection(request)
    return REFUSE
  }

  /**
   * Many a field has its page tell something by Enter, and its form, which has nothing to send, then opens the page anew. That
   * would take the message along before the user has decided.
   */
  #stayForMessage({ pages }: Wish): void {
    const { all } = this.#waiting
    const hasMessage = (step: JudgedRequest['step']) =>
      all.some(each => each.request.kind === 'message' && each.step === step)
    const opensAnew = ({ request: { kind, method, url }, step }: JudgedRequest) =>
      kind === 'document' &&
      method === 'GET' &&
      pages.some(page => url === page.replace(/[?#].*|$/s, '?')) &&
      hasMessage(step)
    this.#waiting.refuse(all.filter(opensAnew))
  }

  /** The user has been asked about it. */
  #noteDecided(wanted: readonly JudgedRequest[]): void {
    this.#held = undefined
    for (const { step } of wanted) this.#givenUp.settle(step)
  }

  #isSettled({ request }: JudgedRequest): boolean {
    return this.unsettledIn(request).length === 0
  }

  /** Whether a "yes" to something else is enough. What the page tries after a "no" has a question of its own. */
  #goesAlong(each: JudgedRequest): boolean {
    return (each.isQuiet || each.isForEntry) === true && this.#isSettled(each)
  }

  #drop(requests: readonly JudgedRequest[]): readonly JudgedRequest[] {
    const dropped = requests.length > 0 ? this.#waiting.refuse(requests) : []
    this.#isCutOff ||= dropped.some(({ request }) => isOverConnection(request))
    return dropped
  }

  /** Between two tries of the page, nothing waits. If the step were done once more then, both would go out. */
  async #untilTriedAgain(wanted: readonly JudgedRequest[]): Promise<void> {
    while (!this.#waiting.has(wanted) && !this.hasGivenUp(wanted, this.isPageOver)) await pause(200)
  }

  /** Gives the gravest status of what went out in place of a page, 0 for all else, and nothing where nothing went out. */
  async #letOut(requests: readonly JudgedRequest[], patienceMs: number): Promise<number | undefined> {
    let gravest: number | undefined
    const noteSent = ({ status }: Outcome, as: JudgedRequest) => {
      gravest = Math.max(gravest ?? 0, status ?? 0)
      const tries = requests.filter(each => isTriedAgain(each, as))
      if (status !== undefined) this.#refusals.addGone([...tries, as], this.#stepOf(tries))
    }
    // A page that has given way to another doesn't say what became of its messages.
    await Promise.race([this.#waiting.letOut(requests, noteSent), pause(patienceMs)])
    return gravest
  }

  #trustAgain(): void {
    this.#isCutOff = false
    this.#distrusted = undefined
  }

  #stepOf(requests: readonly JudgedRequest[]): string | undefined {
    return (this.#presses.ofStep(requests) ?? this.#presses.last)?.step
  }
}

/** A worker answers each thing that it is told by itself. */
function isOverConnection({ kind, isWork = false }: SentRequest): boolean {
  return kind === 'message' && !isWork
}

/** Whether a script did what it was to do. */
export function isDone({ content, isError }: McpToolResult): boolean {
  return isError && answerText(content).includes(DONE)
}
