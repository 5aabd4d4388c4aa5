import { decoded } from '../session/addresses.ts'
import { isTimeOfNow } from '../trial/isSameRequest.ts'
import { isThing, meaningOf, unknownActionIn } from './addressMeaning.ts'
import { classifyLink } from './classifyLink.ts'
import { adds, deedsOf } from './commands.ts'
import { isHarmlessCommand } from './isHarmlessCommand.ts'
import { isNearby } from './isNearby.ts'
import {
  addressOf,
  bringsToken,
  holdsAction,
  isAboutOne,
  isAboutThing,
  isAdded,
  isFile,
  isId,
  type LinkAddress,
  type Parameter,
  PROGRAM,
  ROOT,
  SETTING,
  TOKEN_NAME,
  wordsOf,
} from './linkAddress.ts'
import { CHOOSING, orders, setsValue } from './setsValue.ts'
import { routeIn } from './toldCommands.ts'
import { type ConsequenceVerdict, HARMLESS, mostSevere, UNSURE } from './verdict.ts'

/** What the page shows of an address that its code asks for. */
interface FetchedFrom {
  /** What the code asked for before anybody pressed anything. */
  readonly asked: readonly string[]
  /** A link of the page leads there, too: many a program fetches its next page so. */
  readonly isLink: boolean
  /** A press asks for it that neither types nor shows a part of the page, so that a word may be a value: "/lamp?color=red". */
  readonly maySet: boolean
  /** Somebody only types. */
  readonly isText: boolean
  /** The page wants a part of itself to show, as it does for a form. */
  readonly isForPart: boolean
  /** All that was entered and stands in the address. */
  readonly entered: readonly string[]
  /** It opens a connection, which mostly begins with a proof of who does, and says by numbers what it is for. */
  readonly isConnection: boolean
}

/**
 * What asking for an address does when the page's code does it, and not a link. Of what that asked for before anybody pressed
 * anything, it only reads. So it does where nothing but the numbers are others. A proof that the page is the site's own tells
 * something only where those requests need none.
 */
export function judgeFetched(
  url: string,
  { asked, isLink, maySet, isText, isForPart, entered, isConnection }: FetchedFrom,
): ConsequenceVerdict {
  const known = isConnection ? [...asked, url] : asked
  const proofs = new Set(known.flatMap(parameterNames).filter(name => TOKEN_NAME.test(name)))
  const plain = withoutParameters(url, proofs)
  const told = isConnection ? plain.replace(JOINING, '') : plain
  const address = addressOf(told)
  const verdict = classifyLink({ url: told, labels: [] })
  if (tellsWhatWasDone(address)) return HARMLESS
  const { grave, opens } = meaningOf(address, false)
  if (grave) return verdict
  if (asked.some(other => kindOf(withoutParameters(other, proofs)) === kindOf(told))) return HARMLESS
  const actions = unknownActionIn(address, new Set()).split(',').filter(Boolean)
  const setting = { isSaid: true, isOnlyAsked: true, isAboutOne: isAboutThing(address) }
  const isKnown = isConnection || actions.every(action => isHarmlessCommand(action.split(' '), setting))
  // "Switch.GetStatus" switches nothing.
  const [before = '', end = ''] = ['', ...routeIn(address)].slice(-2)
  const called = wordsOf(end.replace(PROGRAM, '').split('.').at(-1) ?? '')
  const isReading = isHarmlessCommand(called, setting)
  // "get-default-value" and "get/lock_timeout" say so themselves, also where each request has to prove that it is the site's own.
  const isGetting = before === 'get' || (isReading && called[0] === 'get')
  const isAskedElse = asked.some(other => isAskedAlike(addressOf(withoutParameters(other, proofs)), address))
  const mayBeWord = maySet && actions.length === 0 && !isAskedElse
  const isNamedAlone =
    mayBeWord && isNearby(url) && (onlyNames(address, MAX_NAMES) || (!isForPart && setsNumber(address)))
  const isSetting =
    !isLink &&
    !isReading &&
    (SETTING.test(decoded(told)) || (!isConnection && setsValue(address, mayBeWord)) || isNamedAlone)
  // "validate_username=true" asks whether what is typed will do.
  const isLookedUp =
    isText && address.parameters.some(([name]) => isHarmlessCommand(wordsOf(name), { isFilling: true }))
  const isDone =
    (bringsToken(address) && !isLookedUp && !isGetting) ||
    isSetting ||
    (!isLink && !isText && !isForPart && !isConnection && addsTold(address, entered)) ||
    (!opens && !isReading && isCalledForCommand(address, isLink))
  return isKnown && !isDone ? HARMLESS : mostSevere([UNSURE, verdict])
}

/** All that a connection does by itself: "/rooms/7/join". */
const JOINING = /\/(?:connect|join|listen|subscribe|follow)(?=$|[/?])/g

/**
 * Whether an address has something added that it also tells: "type=add&object=7". "/tasks/add" alone leads to a form for that, as
 * does "add_task" beside a word for its kind.
 */
function addsTold({ path, parameters }: LinkAddress, entered: readonly string[]): boolean {
  const isCommand = (text: string) => {
    const words = wordsOf(text.replace(PROGRAM, ''))
    return words.some(adds) && words.length <= MAX_WORDS && /^[\w.-]+$/.test(text)
  }
  const isTold = ([name, value = '']: Parameter) =>
    !entered.includes(value) && isCommand(value) && !wordsOf(name).some(word => SORTS.test(word))
  const commands = parameters.filter(isTold)
  if (commands.length === 0 && !isCommand(path.findLast(part => !isId(part)) ?? '')) return false
  const rest = parameters.filter(each => !commands.includes(each) && !isAdded(each))
  return isAboutThing({ path, parameters: rest }) || rest.some(([, value = '']) => /[^a-z_.-]/.test(value))
}

/** "order=create_time" */
const SORTS = /^(?:sort|order|by)$/

/** "/recent-documents?action=publish" lists what was published. */
function tellsWhatWasDone(address: LinkAddress): boolean {
  const [first = ''] = wordsOf(routeIn(address).at(-1) ?? '')
  return /^(?:recent|latest)$/.test(first) && !meaningOf({ ...address, parameters: [] }, false).grave
}

/**
 * "/save.php?price=5", "/vote/7" and "/reboot". A link that is called so may lead to a form, but code has no use for that, unless
 * it follows the link.
 */
export function isCalledForCommand(address: LinkAddress, isLink: boolean): boolean {
  const { path, parameters } = address
  const end = path.findLast(part => !isId(part)) ?? ''
  const words = wordsOf(end.replace(PROGRAM, ''))
  const hasParameter = parameters.length > 0 && end === path.at(-1)
  const before = path[path.indexOf(end) - 1] ?? ''
  const needs = {
    does: isAboutOne(address) || (!isLink && !isFile(end) && words.length <= MAX_WORDS),
    'does to one': isAboutOne(address),
    'does to named': isAboutOne(address) || (before !== '' && !isThing(before)),
    'does or names': false,
    reads: false,
    unknown: false,
  }
  const does = (word = '') =>
    !isThing(word) &&
    deedsOf(word).some(
      ({ cls, byCode }) =>
        cls && byCode.startsWith('does') && ((hasParameter && byCode !== 'does to named') || needs[byCode]),
    )
  // "/projects/office-move" is called so.
  const isName = isLink || (words.length > 1 && isThing(before))
  return does(words[0]) || (!isName && does(words.at(-1))) || (!isLink && beginsWithCommand(address))
}

/** "/toggle/lamp" and "/run/goodnight". Other programs begin with what they have several of: "/lamps/7". */
function beginsWithCommand(address: LinkAddress): boolean {
  const [first = '', ...more] = withoutRoot(address)
  const [command = '', ...others] = wordsOf(first)
  return (
    orders(command) &&
    others.length === 0 &&
    more.length === 1 &&
    !more.some(part => isId(part) || isFile(part))
  )
}

/**
 * "/pump" is all that a small device in one's own network has to be told to do something, or "/heater/eco". Programs ask for one
 * of several things, or for a page that is known.
 */
export function onlyNames(address: LinkAddress, maxParts: number): boolean {
  const parts = withoutRoot(address)
  const mayAct = (word: string) =>
    !isThing(word) && !CHOOSING.has(word) && deedsOf(word).every(({ byCode }) => byCode === 'does to named')
  const isName = (part: string) => {
    const words = wordsOf(part)
    return words.length > 0 && words.every(mayAct) && !isFile(part) && !isId(part)
  }
  const isShort = parts.length > 0 && parts.length <= maxParts && address.parameters.length === 0
  return isShort && parts.every(isName)
}

/** "/tv/channel/5", where programs ask for "/api/customer/5" or "/customers/5". */
function setsNumber({ path, parameters }: LinkAddress): boolean {
  const isNumbered = /^[\d.]+$/.test(path.at(-1) ?? '') && !ROOT.test(path[0] ?? '')
  return isNumbered && onlyNames({ path: path.slice(0, -1), parameters }, MAX_NAMES - 1)
}

/** What stands behind "/api/v1". */
function withoutRoot({ path }: LinkAddress): readonly string[] {
  const begin = path.findIndex(part => !ROOT.test(part))
  return begin < 0 ? [] : path.slice(begin)
}

/** Of so many, a small device has to be told. Longer addresses lead into a program. */
export const MAX_NAMES = 3

/** Longer ones are titles. */
const MAX_WORDS = 3

/** Whether an address only asks for other things than one before it, and doesn't tell to do anything else. */
function isAskedAlike(before: LinkAddress, now: LinkAddress): boolean {
  const formOf = ({ path, parameters }: LinkAddress) =>
    [
      ...path.map(part => (isId(part) ? '' : part)),
      ...parameters.map(each => (holdsAction(each) ? each : each[0])),
    ].join('/')
  return formOf(before) === formOf(now)
}

/** Without its numbers, and without the time by which a page gets past what the browser keeps. */
function kindOf(url: string): string {
  return url
    .replace(/[?&]([\da-z]{8})(?=&|$)/g, (parameter, name: string) => (isTimeOfNow(name) ? '' : parameter))
    .replace(/\d+/g, '0')
}

function parameterNames(url: string): readonly string[] {
  return URL.canParse(url) ? [...new URL(url).searchParams.keys()] : []
}

function withoutParameters(url: string, names: ReadonlySet<string>): string {
  const address = URL.parse(url)
  for (const name of names) address?.searchParams.delete(name)
  return address?.href ?? url
}
