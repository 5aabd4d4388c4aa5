import { isCounting } from '../consequence/isCounting.ts'
import { isOfNames } from '../consequence/isHarmlessMessage.ts'
import { saysOnlyAgain } from '../consequence/isHarmlessWork.ts'
import { saysItWrites } from '../consequence/saysItWrites.ts'
import { HARMLESS, REASONS, UNSURE } from '../consequence/verdict.ts'
import { siteOf } from '../session/addresses.ts'
import type { KnownEntry } from '../session/Entries.ts'
import { savesIn } from '../session/PageReading.ts'
import { carriesOut } from './carriesOut.ts'
import { type EnteredHere, holdsWhole, isUnsettled } from './EnteredHere.ts'
import { type Habits, placeOf } from './Habits.ts'
import { isMadeUp, isSameRequest } from './isSameRequest.ts'
import { isTriedAgain } from './isTriedAgain.ts'
import { allows, followedBy, judgeSent } from './judgeSent.ts'
import { goesOn, isJustPast, type KnownPress, type KnownPresses } from './KnownPresses.ts'
import type { Refusals } from './Refusals.ts'
import type { JudgedRequest, SentRequest } from './SentRequest.ts'
import { isBeyond, trustAtWork, trustLater } from './trustIn.ts'
import type { Caution, Wish } from './Wish.ts'

interface Known {
  readonly entered: EnteredHere
  readonly habits: Habits
  readonly presses: KnownPresses
  readonly refusals: Refusals
}

/** How things stand when a page wants to send something. */
interface Moment {
  readonly doing: 'press' | 'open' | undefined
  readonly pressedAt: number
  /** The user refused what the page wanted to send. Until they agree to it, nothing counts as the page's own life. */
  readonly isDistrusted: boolean
  /** What the user has yet to decide about, also if its page has given it up by now. */
  readonly undecided: readonly JudgedRequest[]
  /** What of that they are asked about, or will be before the next step. */
  readonly asked: readonly JudgedRequest[]
  readonly others: Caution | undefined
}

/** Whether something may go out. What has to wait for the user is given as they are to be asked about it. */
type Ruling = 'go' | 'refuse' | JudgedRequest

/** Judges what a page wants to send: by what it is for, what the user has said, and what it is likely to cause. */
export class WishJudge {
  readonly #known: Known

  constructor(known: Known) {
    this.#known = known
  }

  /** Whether the user said no to the same, and hasn't agreed since to what was entered there. */
  hasRefused(request: SentRequest): boolean {
    this.#forgetAgreed(request)
    return this.#known.refusals.has(request)
  }

  judge(wish: Wish, moment: Moment): Ruling {
    const { entered, presses } = this.#known
    const { request } = wish
    const press = presses.for(wish)
    const isRest = press !== undefined && goesOn(press, wish.isByClock)
    const carried = isRest ? entered.atWork(request, true) : entered.in(request)
    const unread = carried.filter(isUnsettled)
    // A page may save a text in the very moment of a press that has nothing to do with it.
    const isUnread = unread.length > 0
    const isOwnSaving = wish.isByClock && isUnread && press?.trust === 'harmless'
    // Many a page sends what a field holds only once the next one is filled.
    const isOfField = press?.isFilling === true && isUnread && unread.every(({ step }) => step !== press.told)
    const isAtWork = moment.doing === 'press' && press !== undefined && !isOwnSaving && !isOfField
    // What was entered belongs to the step that entered it, whatever was pressed since.
    const cause = isAtWork ? press : (presses.ofStep(unread) ?? press)
    if (!cause) return this.#judgeFree(request, moment)
    if (moment.doing === 'open' && request.kind === 'document' && request.method === 'GET')
      return this.#letGo(request, moment)
    const isAsItWas = request.isWork === true && keepsAsItWas(cause, request)
    if (isAsItWas) this.#known.habits.looks.noteAsItWas(request)
    if (isAsItWas || (request.isWork && this.#isOwnWork(cause, request, isAtWork)))
      return this.#letGo(request, moment, onlyOpens(cause))
    const mayAct = isAtWork && press.trust !== 'harmless'
    return this.#isTriedInVain(wish, moment, mayAct)
      ? 'refuse'
      : this.#judgeFor(
          cause,
          isAtWork,
          wish,
          moment,
          isAgreedTo(request, press) ||
            isPassedOn(cause, request, carried) ||
            this.#isSavedAgain(request, carried),
        )
  }

  /** Whether what a page says to its worker changes nothing that is kept there, or is no matter of the press. */
  #isOwnWork(cause: KnownPress, request: SentRequest, isAtWork: boolean): boolean {
    const reading = cause.page.kind === 'page' ? cause.page.reading : undefined
    if (!reading || !savesIn(reading)) return true
    return onlyOpens(cause) || this.#known.habits.isFree(request) || !(isAtWork || saysItWrites(request))
  }

  /** Whether a page that hasn't heard yet that a text was saved as it was written saves it once more, by Enter. */
  #isSavedAgain(request: SentRequest, carried: readonly KnownEntry[]): boolean {
    const writing = carried.some(isUnsettled) ? undefined : this.#known.presses.ofStep(carried)
    return (
      writing?.isFilling === true &&
      isJustPast(writing) &&
      writing.sentAgreed.some(each => isSameRequest(each, request, isMadeUp))
    )
  }

  /**
   * A page that nobody has acted on sends what it likes, but tries in vain what the user refused, what went out in its place,
   * and what they have yet to decide about where that is known to be grave. Else, that waits for them: the page may have been
   * opened anew to try it again.
   */
  #judgeFree(request: SentRequest, moment: Moment): Ruling {
    const isGrave = (each: JudgedRequest) =>
      each.verdict.reason !== REASONS.unsure && isSameRequest(each.request, request)
    const isDecided = this.hasRefused(request) || this.#known.refusals.hasGone(request)
    const isKeptBack = isDecided || moment.undecided.some(isGrave)
    const isSame = (each: JudgedRequest) => isSameRequest(each.request, request)
    const asked = request.kind === 'message' ? undefined : moment.asked.find(isSame)
    // What it needs to begin may be among that.
    if (this.#known.habits.isFree(request)) return this.#letGo(request, moment, true)
    if (isKeptBack) return 'refuse'
    return asked ? { ...asked, request, lateAt: Date.now() } : this.#letGo(request, moment, true)
  }

  /** Judges what is sent for a press, while that is at work or later. */
  #judgeFor(cause: KnownPress, isAtWork: boolean, wish: Wish, moment: Moment, isAgreed: boolean): Ruling {
    const { entered, habits, presses, refusals } = this.#known
    const { request } = wish
    const { isDistrusted, undecided, others } = moment
    const isFirst = isAtWork && !cause.isSettled
    const isRest = goesOn(cause, wish.isByClock)
    const carried = isFirst || isRest ? entered.atWork(request, isRest) : entered.in(request)
    const unread = carried.filter(isUnsettled)

    const own = isFirst ? trustAtWork(cause, request, carried) : cause.trust
    const allowed = own === 'open' ? own : (others?.trust ?? own)
    const isFollowing = !cause.isSettled && isJustPast(cause) && isBeyond(request, cause.told?.name ?? '')
    const isSoon = isFollowing || (others?.isSoon ?? presses.isSoon(wish))
    const isUnread = unread.length > 0
    const trust = isFirst ? allowed : trustLater(allowed, { isUnread, isDistrusted, isSoon })
    const isGet = request.method === 'GET'
    const isFree = () =>
      cause.trust === 'harmless'
        ? habits.isFreeOfOthers(request)
        : (isGet || onlyOpens(cause)) && habits.isFree(request)
    const isUsual = !isUnread && (habits.has(request) || habits.looks.areAllIn(request) || isFree())
    const isAsked = trust === 'open' && !isUsual
    // A command that the user agreed to earlier has a table's name in common with the next.
    const isStill = (entry: KnownEntry) => isUnsettled(entry) || holdsWhole(request, entry)
    const texts = carried.filter(isStill).map(({ value }) => value)
    const likely = judgeSent(cause, request, { isTyped: isUnread, entered: texts, isAsked })
    // Whoever leaves a text behind may not want it to be kept as a draft, unless the site has it already.
    const isKept = (entry: KnownEntry) =>
      habits.placesOf(entry).includes(placeOf(request)) || isOfNames(request.body, entry.value)
    const isLeft = wish.isLeaving || moment.doing === 'open'
    const isDraft = isLeft && !unread.every(isKept) && !isCounting(request.url, cause.page)
    const verdict = likely === HARMLESS && isDraft ? UNSURE : likely
    const step = cause.told && { step: cause.told }
    const judged: JudgedRequest = { request, verdict, ...step, ...(!isAtWork && { lateAt: Date.now() }) }

    if (trust === 'agreed' || isRest) refusals.settle(request, cause.step)
    const isUndecided = () =>
      refusals.hasLike(request, isRest ? cause.step : undefined) ||
      undecided.some(each => isTriedAgain(each, judged))
    const isOpen = verdict !== HARMLESS && (refusals.has(request) || (!isAtWork && isUndecided()))
    // By code, a link may bring a page that sends this whenever it is opened.
    const isByOpened = cause.hasFollowed === true && !isUnread
    const isOfOpened = isByOpened && verdict.reason === REASONS.unsure
    if (onlyOpens(cause) && followedBy(request, cause.links)) cause.hasFollowed = true
    const isHabit = (isUsual || isOfOpened) && !verdict.leaves
    const isTold = isAgreed || (isAtWork && !isUnread && carriesOut(judged, cause, presses.before))
    const isRefused =
      presses.goesOnRefused(wish, wish.isByClock) && unread.every(({ answer }) => answer === 'no')
    if (isRefused && verdict !== HARMLESS && !isHabit && !isTold) return 'refuse'
    if (isHabit || isTold || (!isOpen && allows(trust, verdict, cause))) {
      if (request.isWork && habits.looks.note(request, cause.told?.name)) cause.keepsLook?.()
      if (!isHabit && verdict !== HARMLESS) {
        if (!mayTakeEffect(cause, request)) return 'refuse'
        if (trust === 'agreed') cause.sentAgreed.push(request)
      }
      if (isAtWork && trust === 'agreed') entered.noteSent(request)
      else if (isAtWork && trust === 'harmless') entered.noteGiven(request)
      // Who agrees to delete two mails, which can be undone for a while, has yet to agree to the third.
      const isAgreedLate = trust === 'agreed' && isJustPast(cause)
      return this.#letGo(request, isAgreedLate ? { doing: 'press' } : moment, isByOpened && isGet)
    }
    // What the user has read once isn't asked about again.
    const isKnown = isUnread ? unread.every(({ isShown }) => isShown) : !isOpen && !isDistrusted
    const isUnsure = verdict.reason === REASONS.unsure
    return {
      ...judged,
      isQuiet: isUnsure && !isAtWork && isKnown,
      isForEntry: isUnsure && (!isAtWork || cause.isFilling === true) && isUnread,
    }
  }

  /** Whether the page tries again what was refused, though nobody has pressed for it since. */
  #isTriedInVain({ request, isByClock }: Wish, { pressedAt }: Moment, mayAct: boolean): boolean {
    const { presses, refusals } = this.#known
    this.#forgetAgreed(request)
    return refusals.holdsBack(request, { step: presses.last?.step, at: pressedAt, isByClock, mayAct })
  }

  /** The user may have agreed to a text on another card than the one that they refused. */
  #forgetAgreed(request: SentRequest): void {
    const { entered, refusals } = this.#known
    const carried = entered.in(request)
    if (carried.length > 0 && !carried.some(isUnsettled)) refusals.forgetEntered(request)
  }

  #letGo(request: SentRequest, { doing }: Pick<Moment, 'doing'>, isFree = false): Ruling {
    if (!request.isPlain) this.#known.habits.note(request, doing === 'press', isFree)
    return 'go'
  }
}

/** Whether the user has agreed to it already, though the page gave up sending it before. */
function isAgreedTo(request: SentRequest, press: KnownPress | undefined): boolean {
  const isAgreed = press?.agreed?.some(each => isSameRequest(each, request)) === true
  if (isAgreed) press?.sentAgreed.push(request)
  return isAgreed
}

/** Whether a worker passes on to the site of its page what the user has agreed to tell that worker. */
function isPassedOn(
  { page, sentAgreed }: KnownPress,
  { isWork, url }: SentRequest,
  carried: readonly KnownEntry[],
): boolean {
  const isOwn = page.kind === 'page' && !isWork && siteOf(page.url) === siteOf(url)
  return isOwn && carried.length > 0 && !carried.some(isUnsettled) && sentAgreed.some(each => each.isWork)
}

/** Whether a page has a text kept again that nobody has changed. */
function keepsAsItWas({ leftAsItWas }: KnownPress, { body }: SentRequest): boolean {
  return leftAsItWas !== undefined && saysOnlyAgain(body, leftAsItWas)
}

/** Whether a press only follows a link. Its page then does what pages do that are opened by their address. */
function onlyOpens({ links }: KnownPress): boolean {
  return links !== undefined && [...links.values()].every(verdict => verdict === HARMLESS)
}

/** Nothing goes out of which a later start wouldn't know. */
function mayTakeEffect(press: KnownPress, request: SentRequest): boolean {
  try {
    press.takesEffect?.()
    press.goesOut?.(request)
    return true
  } catch (error) {
    press.problem = error
    return false
  }
}
