import { meaningOf, switchesOne } from '../consequence/addressMeaning.ts'
import { tellsOfPart } from '../consequence/arrangesPage.ts'
import { type Deed, deedsOf } from '../consequence/commands.ts'
import { mayWrite } from '../consequence/isHarmlessCommand.ts'
import { showsNothing } from '../consequence/judgeDevice.ts'
import { isCalledForCommand } from '../consequence/judgeFetched.ts'
import { leadsOn } from '../consequence/leadsOn.ts'
import { addressOf, bringsToken, isId, type Parameter, PROGRAM, wordsOf } from '../consequence/linkAddress.ts'
import { saysNew } from '../consequence/makesNew.ts'
import { normalizeLabel } from '../consequence/phrases.ts'
import { saysItDoesLittle } from '../consequence/saysItDoesLittle.ts'
import { addsToList, isStep, saysItWrites } from '../consequence/saysItWrites.ts'
import { sayingOf } from '../consequence/toldCommands.ts'
import { CLOSES } from '../consequence/words/index.ts'
import type { KnownEntry } from '../session/Entries.ts'
import { isUnsettled } from './EnteredHere.ts'
import type { Press, Trust } from './Press.ts'
import type { SentRequest } from './SentRequest.ts'

/** Whoever looks for something, or says what is to be shown, writes a word or two. */
const SEVERAL_WORDS = /\p{L}\S*(?:\s+\S+){2}|[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]{8}/u

/** What may go out unasked while a press is at work, by what of the things entered it holds. */
export function trustAtWork(
  { trust, links, told, hasTicked = false }: Press,
  request: SentRequest,
  carried: readonly KnownEntry[],
): Trust {
  const isUnread = carried.some(isUnsettled)
  // The question showed another text.
  if (trust === 'agreed') return isUnread ? 'open' : trust
  const isSavedOnLeaving = links !== undefined && carried.length > 0 && request.kind !== 'document'
  const isMessage = carried.some(entry => isUnsettled(entry) && SEVERAL_WORDS.test(entry.value))
  // "Write" opens a letter, or writes what stands in its dialog, and "Close" may well send that, or what was ticked there.
  const isSaved = () =>
    ((isUnread || hasTicked) && saysItWrites(request)) || (request.method !== 'GET' && isMessage)
  const name = told?.name ?? ''
  const isElse = () =>
    leadsOn(name) && isUnread
      ? savesStep(request, isMessage)
      : isSaved() || setsChoice(request, name) || isBeyond(request, name)
  return trust === 'harmless' && (isSavedOnLeaving || isElse()) ? 'open' : trust
}

/**
 * Whether a harmless name speaks of something else than what is sent: who closes a part of the page has nothing agreed to by that,
 * and "Show" or "Open" opens no door. "Choose", "Skip" and "Medium" are called the same whatever they change.
 */
export function isBeyond(request: SentRequest, name: string): boolean {
  const { method, kind, url, isInside = false } = request
  if (method === 'GET' && kind === 'document' && !isInside) return false
  if (showsNothing(request)) return true
  if (leadsOn(name) && isStep(request)) return false
  if (CLOSES(name) && (method !== 'GET' || kind === 'image')) return !tellsOfPart(request)
  const address = addressOf(url)
  const isAsked = method === 'GET'
  // The forms of many a program lead from one of its pages to the next.
  const isPage = kind === 'document' && PROGRAM.test(address.path.at(-1) ?? '')
  // A program whose own addresses have to prove that they are is no small device, which a bare "/heater/medium" sets.
  // "New record" in "/views/7" arranges nothing.
  const isArranging = () => kind !== 'message' && tellsOfPart(request) && !saysNew(name)
  const isKnown = () =>
    doesLittle(name) || showsNamed(name, request) || isArranging() || saysItDoesLittle(request)
  if (!isPage && !(isAsked && bringsToken(address))) return !isKnown()
  // "Show" asks for "/show", but "Open" that tells a site to "open_cover" opens it.
  const called = wordsOf(name).filter(word => isAsked || !deedsOf(word).some(isDoneToNamed))
  const isNamed = wordsOf(address.path.findLast(part => !isId(part)) ?? '').some(word =>
    called.includes(word),
  )
  return switchesOne(address.path) || (!isNamed && isCalledForCommand(address, false))
}

/** "Log out", and "Mark all as read". */
function doesLittle(name: string): boolean {
  return meaningOf({ path: [name], parameters: [] }, false).isSmall
}

/** "Display chart" asks for "/table/chart". */
function showsNamed(name: string, request: SentRequest): boolean {
  const [first = '', ...things] = wordsOf(name)
  const { end } = sayingOf(request)
  const isShown = (word: string) => things.includes(word) && !mayWrite(word)
  return SHOWS.test(first) && end.length > 0 && end.every(isShown)
}

const SHOWS = /^(?:show|view|display)$/

function isDoneToNamed({ byCode }: Deed): boolean {
  return byCode === 'does to named'
}

/**
 * Whether "Next" saves what was entered for good, and not only until the last step of its form sends it: as a message, or as
 * one more thing that the site has, such as "/payments".
 */
function savesStep(request: SentRequest, isMessage: boolean): boolean {
  if (request.method === 'GET' || isStep(request)) return false
  return saysItWrites(request) || (request.kind !== 'document' && (isMessage || addsToList(request)))
}

/**
 * Whether a value is set to what was pressed: "Red" and "5" only say what is chosen, and not what that does. "Edit" does, and
 * its "do=edit" only opens an editor.
 */
function setsChoice(request: SentRequest, name: string): boolean {
  const chosen = normalizeLabel(name)
  if (deedsOf(chosen).some(({ asLink }) => asLink === 'opens')) return false
  const isChosen = ([, value = '']: Parameter) => normalizeLabel(value) === chosen
  if (!chosen || !sayingOf(request).parameters.some(isChosen)) return false
  const isAsked = request.method === 'GET' && request.kind !== 'document'
  return isAsked ? /\p{L}/u.test(chosen) : saysItWrites(request)
}

/** What may go out unasked while nobody acts: the page's own life, unless it may still be for a press. */
export function trustLater(
  trust: Trust,
  { isUnread, isDistrusted, isSoon }: Readonly<Record<'isUnread' | 'isDistrusted' | 'isSoon', boolean>>,
): Trust {
  if (isUnread) return 'open'
  if (trust === 'agreed' || isDistrusted) return trust
  return isSoon ? 'open' : 'harmless'
}
