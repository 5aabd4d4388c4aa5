import { isRecord, parseJson, textIn } from '@velmora/ground'
import type { PageState } from '../session/BrowserSession.ts'
import { OPENS_MORE } from '../session/rowText.ts'
import type { SentRequest } from '../trial/SentRequest.ts'
import { meaningOf } from './addressMeaning.ts'
import { arrangesPage } from './arrangesPage.ts'
import { asksDatabase } from './asksDatabase.ts'
import { asksForList } from './asksForList.ts'
import { linksOn } from './classifyActivation.ts'
import { classifyLink, urlsOf } from './classifyLink.ts'
import { deedsOf } from './commands.ts'
import { drawsFormAnew } from './drawsFormAnew.ts'
import { isCounting } from './isCounting.ts'
import { isHarmlessCommand, isSearch, mayWrite } from './isHarmlessCommand.ts'
import { isHarmlessMessage } from './isHarmlessMessage.ts'
import { isHarmlessWork } from './isHarmlessWork.ts'
import { judgeDevice, showsNothing } from './judgeDevice.ts'
import { judgeFetched } from './judgeFetched.ts'
import {
  addressOf,
  DIALOG,
  isActionName,
  isAdded,
  isFile,
  isId,
  isSetOn,
  isSorting,
  type LinkAddress,
  type Parameter,
  TOKEN_NAME,
  wordsOf,
} from './linkAddress.ts'
import { deletes, queriesIn } from './queries.ts'
import { showsAnew } from './showsAnew.ts'
import { takesBack } from './takesBack.ts'
import { buttonWords, isPlace, isPressedButton, type RequestSaying, sayingOf } from './toldCommands.ts'
import { type ConsequenceVerdict, HARMLESS, mostSevere, UNSURE, verdictOf } from './verdict.ts'

/** The step that a page sends something for. */
export interface RequestCause {
  /** It only fills in fields, or leaves them. */
  readonly isFilling: boolean
  /** It writes words, for which a page may look something up. */
  readonly isText?: boolean
  /** What is sent holds something that was typed, and that nobody has agreed to send. */
  readonly isTyped: boolean
  /** All that was entered and stands in what is sent. */
  readonly entered?: readonly string[]
  /** What a site may be told of the part of its page that the step shows or hides. */
  readonly tells?: string | undefined
  /** What it is called that was pressed. */
  readonly pressed?: string | undefined
}

/**
 * What something that a page sends is likely to cause, whether a link, the page itself or its code asks for it. Harmless is
 * what only reads, counts or keeps a draft, and signs of life.
 */
export function judgeRequest(request: SentRequest, page: PageState, cause: RequestCause): ConsequenceVerdict {
  const { method, url, kind, body } = request
  if (isCounting(url, page)) return HARMLESS
  if (request.isWork) return isHarmlessWork(body, cause.pressed) ? HARMLESS : UNSURE
  // Where no connection stays open, the same messages are sent one by one.
  const isMessage = kind === 'message' || (method === 'POST' && /[?&]EIO=.*&transport=polling\b/.test(url))
  if (isMessage) {
    const isKnown = body.split(MESSAGE_END).every(message => isHarmlessMessage(message, cause))
    return isKnown ? HARMLESS : UNSURE
  }
  if (READING_METHODS.test(method)) return judgeAsked(request, page, cause)
  const saying = sayingOf(request)
  const isReading =
    asksOnly(body) ||
    arrangesPage(request) ||
    asksForList(saying) ||
    drawsFormAnew(request, page) ||
    takesBack(request, page, cause.pressed) ||
    asksDatabase(saying, request, page, cause) ||
    (!cause.isTyped && showsAnew(saying, request, page, cause.pressed))
  const isKnown = method !== 'DELETE' && (isReading || isHarmless(saying, request, cause))
  if (isKnown) return HARMLESS
  const isDeleting = !cause.isFilling && queriesIn(body).some(deletes)
  return mostSevere([graveIn(saying, method), ...(isDeleting ? [verdictOf('delete')] : [])])
}

const MESSAGE_END = /\u001e(?!$)/

const READING_METHODS = /^(?:GET|HEAD|OPTIONS|PROPFIND|REPORT|SEARCH|QUERY)$/

function judgeAsked(
  request: SentRequest,
  page: PageState,
  { isText = false, isTyped, entered = [], tells, pressed = '' }: RequestCause,
): ConsequenceVerdict {
  const { url, kind, isInside = false, isForPart = false } = request
  const reading = page.kind === 'page' ? page.reading : undefined
  const links = reading && linksOn(reading.root)
  const fetched = () => {
    const leadsThere = (link: string) => page.kind === 'page' && URL.parse(link, page.url)?.href === url
    const isLink = links?.links.some(link => leadsThere(link.url)) === true
    const maySet = !isText && tells === undefined && /^(?:fetch|xhr|eventsource)$/.test(kind)
    const isConnection = kind === 'websocket'
    const asked = reading?.asked ?? []
    const from = { asked, isLink, maySet, isText, isForPart: isForPart && !isTyped, entered, isConnection }
    return judgeFetched(url, from)
  }
  if (kind !== 'document') return showsNothing(request) ? mostSevere([UNSURE, fetched()]) : fetched()
  // The address may hold what was entered on the page.
  const isForm =
    page.kind === 'page' && page.isWrittenOn === true && url.includes('?') && !isFilter(url, page.url)
  const verdict = classifyLink({ url, labels: [] }, links)
  const onDevice = judgeDevice(url, links ? urlsOf(links) : [])
  const whole = mostSevere([...(isForm ? [UNSURE] : []), verdict, onDevice, ...(isInside ? [fetched()] : [])])
  // "New…" shows in a frame what is to be filled in for that: "newtag.html?action=set&id=7".
  const isFilledInFirst =
    isInside && !isTyped && OPENS_MORE.test(pressed) && isFile(addressOf(url).path.at(-1) ?? '')
  return isFilledInFirst && whole.cls === 'communicate' ? HARMLESS : whole
}

/**
 * Whether all that a form brings chooses what a list shows, "action=list&filter_name=camera&filter_set=1", or how much of the one
 * that is open: "list=choir&sortby=name&size=50".
 */
function isFilter(url: string, shown: string): boolean {
  const filled = addressOf(url).parameters.filter(([, value]) => value)
  const isOfFilter = ([name]: Parameter) => wordsOf(name)[0] === 'filter'
  const parts = new Set(shown.split(/[/?&=#]/))
  const isOfList = ([name, value = '']: Parameter) =>
    parts.has(value) || (/^(?:size|limit|per_?page|page_?size)$/.test(name) && /^\d+$/.test(value))
  const isKnown = filled.some(isOfFilter)
    ? isOfFilter
    : (each: Parameter) => isSorting(each) || isOfList(each)
  return (
    filled.some(each => isOfFilter(each) || isSorting(each)) &&
    filled.every(each => isKnown(each) || isActionName(each[0]))
  )
}

function graveIn({ addresses, route }: RequestSaying, method: string): ConsequenceVerdict {
  // "/rows/change" with "rows_to_delete[]=7" only tells which ones.
  const deeds = route.slice(-2).flatMap(part => deedsOf(wordsOf(part)[0] ?? ''))
  const isSaid = deeds.some(({ cls }) => cls)
  // "on_delete=" tells what else is to happen then, "original_publish=" what a button said before, and "delete_priv=" what one may.
  const isMeant = ([name]: Parameter) =>
    !/^(?:on|original|previous|can|may)_|_priv$/i.test(name) && !(isSaid && /_to_\w+\[\d*\]$/.test(name))
  const graves = addresses.map(({ path, parameters }) => {
    return meaningOf(withoutEmpty({ path, parameters: parameters.filter(isMeant) }), false).grave
  })
  const isDeleting = method === 'DELETE' || deeds.some(({ cls }) => cls === 'delete')
  return mostSevere([
    UNSURE,
    ...(isDeleting ? [verdictOf('delete')] : []),
    ...graves.filter(grave => grave !== undefined),
  ])
}

const MIN_EMPTY = 3

/** "DeleteCc=" is one of several fields of a form that nobody has filled in. A button alone may be sent so, too. */
function withoutEmpty({ path, parameters }: LinkAddress): LinkAddress {
  const filled = parameters.filter(([, value]) => value !== '')
  return { path, parameters: parameters.length - filled.length < MIN_EMPTY ? parameters : filled }
}

/** Whether a request names what it is for, and that is harmless. */
function isHarmless(
  saying: RequestSaying,
  { kind }: SentRequest,
  { isFilling, isTyped, tells = '', pressed = '' }: RequestCause,
): boolean {
  const { addresses, parameters, end, commands, isAboutOne, isBare } = saying
  const known = [keepsDraft, marksRead, setsLanguage, onlySearches, asksForForm, worksAside]
  if (known.some(isSo => isSo(saying)) || (isFilling && getsChoices(saying))) return true
  if (!isTyped && showsWays(saying)) return true
  // "remove-post-lock": others may write there again, once the page is left.
  if (kind === 'ping' && commands.some(words => words.length > 1 && words.at(-1) === 'lock')) return true
  // The button that sends a form brings its own name, such as "save".
  if (addresses.some(address => meaningOf(address, false).grave) || parameters.some(isPressedButton))
    return false
  const isKnown = (words: readonly string[], isTold: boolean) => {
    // Forms that open a page search, or lead on to another site. Nearly all others save something.
    if (kind === 'document') return isSearch(words) || (isTold && words.join() === 'redirect')
    if (words.includes(tells)) return true
    const isUnanswered = kind === 'ping'
    const setting = { isAboutOne, isFilling, isUnanswered, isBare, isTyped }
    return isHarmlessCommand(words, { isSaid: isTold, ...setting })
  }
  // "search=Search"
  const isButton = ([, value]: Parameter) => kind === 'document' && pressed !== '' && value === pressed
  const buttons = parameters.filter(isButton).map(([name]) => buttonWords(name))
  const told = [[end, false] as const, ...[...commands, ...buttons].map(words => [words, true] as const)]
  return (
    told.some(([words, isTold]) => isKnown(words, isTold)) &&
    told.every(([words, isTold]) => isKnown(words, isTold) || !words.some(mayWrite))
  )
}

/** Whether a request brings nothing but words to look for: "call=linkwiz&q=leeks". */
function onlySearches({ parameters, writing, isAboutOne }: RequestSaying): boolean {
  const told = parameters.filter(([name]) => !isPlace(name))
  return !isAboutOne && writing.length === 0 && told.length > 0 && told.every(([name]) => SEARCHED.test(name))
}

const SEARCHED = /^(?:q|term|search|prefix|keywords?)$/i

/** Whether a page only has the links beside it drawn anew: "route=/navigation&reload=true". */
function showsWays({ parameters, end, isAboutOne, isForm }: RequestSaying): boolean {
  const isKnown = (word: string) => /^(?:reload|request)$/.test(word) || !mayWrite(word)
  const told = parameters.flat().flatMap((text = '') => wordsOf(text))
  return isForm && !isAboutOne && end.join() === 'navigation' && told.every(isKnown)
}

/** Whether a page asks what can be chosen next, once something is chosen: "getDropdownValues=true&table=guests". */
function getsChoices({ parameters, writing }: RequestSaying): boolean {
  return writing.length === 0 && parameters.some(each => /^get[A-Z_]/.test(each[0]) && isSetOn(each))
}

/** As mail programs do for a message that is opened: "action=mark&flag=read". */
function marksRead({ parameters, commands, writing }: RequestSaying): boolean {
  return (
    commands.some(words => words.join() === 'mark') &&
    writing.every(word => word === 'mark') &&
    parameters.some(([, value = '']) => /^(?:un)?(?:read|seen)$/.test(value))
  )
}

/** Whether a form says no more than in which language the page is to be read. "/posts/7/publish" may do that in one language. */
function setsLanguage({ addresses, brought, writing, isForm }: RequestSaying): boolean {
  const isForPage = isForm && writing.length === 0 && !addresses[0]?.path.some(isId)
  const [[name, value = ''] = [''], ...more] = brought.filter(each => !TOKEN_NAME.test(each[0]))
  return isForPage && more.length === 0 && /^lang(?:uage)?$|^locale$/i.test(name) && value.length <= MAX_CODE
}

/** "pt-BR" */
const MAX_CODE = 8

/**
 * Whether a request names a dialog, or a form and at most the thing that it is for, but brings nothing to be saved: "op=dialog",
 * "action=host.edit&hostid=7".
 */
function asksForForm({ addresses, parameters, brought, commands, writing, isForm }: RequestSaying): boolean {
  const isSwitch = ([, value = '']: Parameter) => /^(?:0|1|true|false)$/.test(value)
  const isForDialog = (each: Parameter) => isSwitch(each) && DIALOG.test(wordsOf(each[0]).at(-1) ?? '')
  // "/routines?execute_dialog=1&name=close"
  if (
    writing.length === 0 &&
    addresses[0]?.parameters.some(isForDialog) &&
    brought.every(each => isSwitch(each) || isAdded(each))
  )
    return true
  if (!commands.flat().some(word => FORM.test(word)) || !writing.every(word => FORM.test(word))) return false
  if (commands.some(words => DIALOG.test(words.join()))) return true
  const told = parameters.filter(([name]) => !isPlace(name))
  const isWhich = ([name, value = '']: Parameter) => /(?:id|param)$/i.test(name) && isId(value)
  // Several may be brought together: "userid=7&roleid=3".
  return isForm && !addresses[0]?.path.some(isId) && told.length <= 1 && told.every(isWhich)
}

const FORM = /^(?:edit\w*|form|dialog|dlg|popup|modal)$/

/**
 * Whether a request only asks a kind of record what follows from an entry, before it is saved, or clears away the steps of a dialog
 * that is over: "model.order.line.on_change_price", "/order.line/onchange" or "wizard.order.change_header.delete".
 */
function worksAside({ addresses: [address, ...calls] }: RequestSaying): boolean {
  const isAside = ({ parameters }: LinkAddress) =>
    parameters.some(([name, text = '']) => isActionName(name) && ASIDE.test(text))
  // Among several calls, another may save or delete.
  return ASIDE.test(address?.path.join('/') ?? '') || (calls.length > 0 && calls.every(isAside))
}

const ASIDE = /(?:^|\/)(?:[a-z_]+\.)+[a-z_]+[./]on_?change(?:_\w+)?$|^wizard(?:\.[a-z_]+){2,}\.delete$/

/** Whether a request keeps what is being written until it is sent or saved, or keeps others from writing there. */
function keepsDraft({ parameters, end, commands, isForm }: RequestSaying): boolean {
  // "send_invoice" sends what was a draft until then.
  const isOnlyKept = [end, ...commands].every(
    words => /^(?:send|save|lock)$/.test(words.join()) || !words.some(mayWrite),
  )
  const isLock = commands.some(words => words.join() === 'lock')
  const isKept = (each: Parameter) => {
    const called = wordsOf(each[0]).at(-1) ?? ''
    return called === 'draft' ? isSetOn(each) : isLock && called.endsWith('text')
  }
  return isForm && isOnlyKept && parameters.some(isKept)
}

/** Whether a message only asks for something, in one of the ways in which many programs name what they want. */
function asksOnly(body: string): boolean {
  const value = parseJson(body)
  const calls = Array.isArray(value) ? value : [value]
  return calls.length > 0 && calls.every(call => isRecord(call) && isQuery(call))
}

/** In GraphQL, only a "mutation" changes something. */
function isQuery(call: Readonly<Record<string, unknown>>): boolean {
  const query = textIn(call, 'query')
  return /^\s*(?:query\b|subscription\b|fragment\b|\{)/.test(query) && !/\bmutation\b/i.test(query)
}
