import { addressSent, type ToolContext, whyAsked } from '@velmora/core/tools'
import { pause } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { judgeRequest } from '../consequence/judgeRequest.ts'
import type { ToldByPress } from '../consequence/toldByPress.ts'
import { type ConsequenceVerdict, HARMLESS, REASONS } from '../consequence/verdict.ts'
import type { Question } from '../foresight/Foreseer.ts'
import { hostnameOf, isSameOwner, siteOf } from '../session/addresses.ts'
import { answerText } from '../session/answerSections.ts'
import type { PageState } from '../session/BrowserSession.ts'
import type { Entries } from '../session/Entries.ts'
import { EnteredHere } from './EnteredHere.ts'
import { DONE, LAST_PATIENCE_MS, restScript } from './gateScripts.ts'
import { Habits } from './Habits.ts'
import { isSameRequest } from './isSameRequest.ts'
import type { JudgedRequest, SentRequest } from './SentRequest.ts'
import { type Decision, WaitingRequests } from './WaitingRequests.ts'

type Run = (code: string) => Promise<McpToolResult>

/** What may go out for a press without a question. */
export type Trust =
  /** The user agreed to it before: everything. */
  | 'agreed'
  /** Its name is harmless: everything but what is known to have a consequence. */
  | 'harmless'
  /** Nobody knows what it does, or it types something: only what is known to be harmless. */
  | 'open'

export interface Press extends ToldByPress {
  /** What tells the step from others. */
  readonly step?: string
  readonly trust: Trust
  readonly page: PageState
  /** It only fills in fields, or leaves them. */
  readonly isFilling?: boolean
  /** What it writes. A page that sends that does so for this press. */
  readonly typed?: readonly string[]
  /** What the user has agreed to already, though the page gave up sending it. */
  readonly agreed?: readonly SentRequest[]
  /** What of the user's files something would tell whoever gets it, unless the user has let that go. */
  readonly carries?: ToolContext['carries']
}

interface Refused {
  readonly request: SentRequest
  readonly step: string | undefined
  readonly since: number
  /** When the page last tried it again by itself. */
  triedAt: number
}

interface KnownPress extends Press {
  /** Its page has given way to another. */
  isOver: boolean
  /** Something went out that the user had agreed to before. */
  hasSentAgreed: boolean
}

/** The user didn't agree to it, or agreed to what went out before but not to the rest. */
export type KeptBack = 'refused' | 'refusedRest'

/** What a step did, and what the page now wants to send for it. */
export interface HeldStep {
  readonly toolCallId: string
  /** As it would have been asked before the step. */
  readonly question: Question
  readonly wanted: readonly JudgedRequest[]
  /** Something else went out for it, which the user had agreed to. */
  readonly hasSent?: boolean
}

const MAX_REMEMBERED = 200
export const GO: Decision = { decision: 'go' }
export const REFUSE: Decision = { decision: 'refuse' }
/** Within this time, a page that tries something again does so once more. */
const TRIED_AGAIN_MS = 40_000
/** A page that doesn't answer any more sends nothing either. */
const SENDING_MS = 15_000

/** Something that a page wants to send, and where it comes from. */
export interface Wish {
  readonly request: SentRequest
  /** The page, and those that opened it as a window; empty where nobody knows. */
  readonly pages: readonly string[]
  /** It is sent by a page that has given way to another. */
  readonly isLeaving: boolean
}

/**
 * The one way from a task's page to its site. Whatever acts on the page goes through `press`; what the page then wants
 * to send goes out if it is harmless, a habit of the page, or agreed to, and waits for the user otherwise. Meanwhile the
 * page lives on. This lasts as long as the page. Until somebody acts on it, a page sends what it likes.
 */
export class Door {
  readonly #entered: EnteredHere
  readonly #habits: Habits
  #waiting = new WaitingRequests()
  /** By site. */
  readonly #presses = new Map<string, KnownPress>()
  #refused: readonly Refused[] = []
  /** The last press, and when it was. */
  #step: string | undefined
  #pressedAt = 0
  #doing: 'press' | 'open' | undefined
  /** Since the last press, nobody has waited for what pages put off. */
  #mayPutOff = false
  /** The user has agreed to something that the page now does, and when it began. */
  #isAgreed = false
  #agreedAt = 0
  /** What waits for the user's decision. */
  #held: HeldStep | undefined

  constructor(entered: Entries, habits = new Habits()) {
    this.#entered = new EnteredHere(entered, habits)
    this.#habits = habits
  }

  /** What waits for the user. */
  get wanted(): readonly JudgedRequest[] {
    return this.#waiting.all
  }

  /** Nothing waits, and the page has done all that it put off. */
  get isAtRest(): boolean {
    return !this.#mayPutOff && this.wanted.length === 0
  }

  /** Something that the user agreed to may yet go out. */
  get isSending(): boolean {
    return this.#mayPutOff && Date.now() - this.#agreedAt < LAST_PATIENCE_MS
  }

  get pressedAt(): number {
    return this.#pressedAt
  }

  /** What a call has done already, if the page now wants to send something for it. */
  heldFor(toolCallId: string): HeldStep | undefined {
    return this.#held?.toolCallId === toolCallId ? this.#held : undefined
  }

  /** Whether the user was asked about something that a call has done. */
  get isHeld(): boolean {
    return this.#held !== undefined
  }

  hold(step: HeldStep): void {
    this.#held = step
  }

  /** Lets a step open another page. */
  async open<Result>(step: () => Promise<Result>): Promise<Result> {
    this.#doing = 'open'
    try {
      return await step()
    } finally {
      this.#doing = undefined
    }
  }

  /** Acts on the page. Gives the answer to it, and whether something went out that was agreed to. */
  async press(press: Press, act: () => Promise<McpToolResult>) {
    const { page } = press
    const known = { ...press, isOver: false, hasSentAgreed: false }
    if (page.kind === 'page') this.#presses.set(siteOf(page.url), known)
    this.#entered.learnUsual()
    this.#step = press.step
    this.#pressedAt = Date.now()
    this.#isAgreed = press.trust === 'agreed'
    if (this.#isAgreed) this.#agreedAt = Date.now()
    this.#doing = 'press'
    try {
      const answer = await act()
      this.#mayPutOff = true
      return { answer, hasSentAgreed: known.hasSentAgreed }
    } finally {
      this.#doing = undefined
    }
  }

  /**
   * Lets out what the user agreed to, and what the page wanted to send with it while they were asked, unless that is known to
   * have a consequence of its own. Gives whether the page still wanted to send any of what they agreed to.
   */
  async release({ wanted }: Pick<HeldStep, 'wanted'>): Promise<boolean> {
    this.#held = undefined
    this.#isAgreed = true
    this.#agreedAt = Date.now()
    this.#mayPutOff = true
    for (const [site, press] of this.#presses) this.#presses.set(site, { ...press, trust: 'harmless' })
    this.#doing = 'press'
    const isAgreed = ({ verdict: { reason, leaves } }: JudgedRequest) =>
      reason === REASONS.unsure || (leaves && wanted.some(({ verdict }) => verdict.reason === reason))
    const meanwhile = this.#waiting.all.filter(isAgreed)
    const letOut = (requests: readonly JudgedRequest[]) =>
      Promise.race([this.#waiting.letOut(requests), pause(SENDING_MS).then(() => false)])
    const isSent = await letOut(wanted)
    if (isSent) {
      await letOut(meanwhile)
      for (const { request } of [...wanted, ...meanwhile]) this.#entered.noteSent(request)
    } else {
      // The step is done once more, and the page sends it anew.
      this.#waiting.refuse()
    }
    this.#doing = undefined
    return isSent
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

  /** The user didn't agree to what waits. Gives whether there was anything. */
  refuse(): KeptBack | undefined {
    const held = this.#held
    this.#held = undefined
    const since = Date.now()
    const refused = this.#waiting
      .refuse()
      .map(({ request }) => ({ request, step: this.#step, since, triedAt: 0 }))
    this.#refused = [...refused, ...this.#refused].slice(0, MAX_REMEMBERED)
    if (refused.length === 0) return undefined
    return held?.hasSent ? 'refusedRest' : 'refused'
  }

  /** The browser ends, and takes along what waits. */
  end(): void {
    this.#waiting.refuse()
    this.#held = undefined
  }

  /** Another browser has begun. */
  beginAnew(): void {
    this.end()
    this.#waiting = new WaitingRequests()
    this.#presses.clear()
  }

  /** Whether nobody has acted on what something comes from. */
  isFree(from: Pick<Wish, 'pages' | 'isLeaving'>): boolean {
    return this.#pressFor(from) === undefined
  }

  /** What may go out without a question for the press that something comes from. */
  trustFor(from: Pick<Wish, 'pages' | 'isLeaving'>): Trust | undefined {
    return this.#pressFor(from)?.trust
  }

  /** A page that was pressed has given way to another. */
  noteEnd(url: string): void {
    const press = this.#presses.get(siteOf(url))
    if (press) press.isOver = true
  }

  noteOutcome(id: number, isSent: boolean): void {
    this.#waiting.noteOutcome(id, isSent)
  }

  /** What can't be traced to a page is judged by the strictest press of all. */
  decide(id: number, wish: Wish, strictest?: Trust): Decision | Promise<Decision> {
    const { request } = wish
    const press = this.#pressFor(wish)
    const isTyped = this.#entered.in(request).length > 0
    const isSavedOnLeaving = press?.link !== undefined && isTyped && request.kind !== 'document'
    const trust =
      press?.trust === 'harmless' && isSavedOnLeaving ? 'open' : press && (strictest ?? press.trust)
    const isActing = this.#doing === 'press'
    const refused = this.#refused.filter(each => isSameRequest(each.request, request))
    if (refused.length > 0 && !refused.some(each => this.#isPressedFor(each))) {
      for (const each of refused) each.triedAt = Date.now()
      return REFUSE
    }
    const isOpening = this.#doing === 'open' && request.kind === 'document'
    const isUsual = this.#habits.has(request) && !isTyped
    const isAsked = trust === 'open' && !isUsual
    const verdict = press && !isOpening ? judge(press, request, { isTyped, isAsked }) : HARMLESS
    // Who is asked about the same step once more, and agrees, means what they refused before.
    const isMeant = press?.trust === 'agreed' && refused.some(({ step }) => step === press.step)
    const isRefused = refused.length > 0 && !isMeant
    const isHabit = isUsual && !verdict.leaves
    const isAgreed = press?.agreed?.some(each => isSameRequest(each, request)) === true
    if (press && isAgreed) press.hasSentAgreed = true
    if (isMeant) this.#refused = this.#refused.filter(each => !refused.includes(each))
    if (isHabit || isAgreed || (!isRefused && (!trust || !press || allows(trust, verdict, press.page)))) {
      if (!request.isPlain) this.#habits.note(request, isActing)
      if (isActing && trust === 'agreed') this.#entered.noteSent(request)
      return GO
    }
    return this.#waiting.add(id, { request, verdict })
  }

  /** Not every press means what a page tries again by itself. */
  #isPressedFor({ step, since, triedAt }: Refused): boolean {
    return this.#pressedAt >= since && (step === this.#step || Date.now() - triedAt > TRIED_AGAIN_MS)
  }

  /** The press that may have caused something, by the page that it comes from. */
  #pressFor({ pages, isLeaving }: Pick<Wish, 'pages' | 'isLeaving'>) {
    const presses = pages.flatMap(page => this.#presses.get(siteOf(page)) ?? [])
    // Nobody knows where it comes from.
    const possible = pages.length > 0 ? presses : [...this.#presses.values()]
    return possible.find(({ isOver }) => !isOver || isLeaving)
  }
}

function judge(
  { page, carries, link, tells, isFilling = false, typed = [] }: Press,
  request: SentRequest,
  { isTyped, isAsked }: { readonly isTyped: boolean; readonly isAsked: boolean },
): ConsequenceVerdict {
  const { kind, url, to = '', body, rest = '', isPlain } = request
  const own = page.kind === 'page' ? page.url : ''
  const isElsewhere = kind === 'document' && own !== '' && siteOf(own) !== siteOf(url)
  // A link was judged with its text before it was pressed.
  const isOwnLink = request.method === 'GET' && url === link
  const isKnown = isPlain || isOwnLink
  const verdict = isKnown ? HARMLESS : judgeRequest(request, page, { isFilling, isTyped, tells })
  const isOnlyWritten = isFilling && verdict.reason === REASONS.unsure
  const sending = {
    to: hostnameOf(url || to || own) ?? '',
    text: `${url}\n${body}${rest}`,
    by: 'page',
    ...(isOnlyWritten && isAsked && { written: typed }),
  } as const
  const madeOn = hostnameOf(own) ?? undefined
  const address = isElsewhere ? carries?.({ ...addressSent(url), madeOn }) : undefined
  const leaves = address && !address.isAgreed ? address : carries?.(sending)
  if (leaves && !leaves.isAgreed) return { cls: 'communicate', reason: whyAsked(leaves).words, leaves }
  // Who wants a text to be written there isn't asked about each part of it.
  return leaves && isOnlyWritten ? HARMLESS : verdict
}

/** Who agrees to a step has read what it sends to the site of its page, but nothing of others that get it as well. */
function allows(trust: Trust, verdict: ConsequenceVerdict, page: PageState): boolean {
  if (verdict.leaves) {
    const own = page.kind === 'page' ? hostnameOf(page.url) : null
    return trust === 'agreed' && own !== null && isSameOwner(own, verdict.leaves.to)
  }
  if (trust === 'agreed' || verdict === HARMLESS) return true
  return trust === 'harmless' && verdict.reason === REASONS.unsure
}

/** Whether a script did what it was to do. */
export function isDone({ content, isError }: McpToolResult): boolean {
  return isError && answerText(content).includes(DONE)
}
