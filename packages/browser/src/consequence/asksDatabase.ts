import type { PageState } from '../session/BrowserSession.ts'
import { rowAround } from '../session/rows.ts'
import { isChanged, isOnOrOff } from '../session/SnapshotElement.ts'
import type { SentRequest } from '../trial/SentRequest.ts'
import { linksOn } from './classifyActivation.ts'
import { adds, deedsOf } from './commands.ts'
import { takesText } from './fields.ts'
import { mayWrite } from './isHarmlessCommand.ts'
import type { RequestCause } from './judgeRequest.ts'
import {
  addressOf,
  holdsAction,
  isAboutOne,
  isActionName,
  isAdded,
  isRoute,
  isSetOn,
  type LinkAddress,
  type Parameter,
  PROGRAM,
  type Words,
  wordsOf,
} from './linkAddress.ts'
import { normalizeLabel, phrasesOf } from './phrases.ts'
import { onlyReads, queriesIn, worksOnQuery } from './queries.ts'
import { bringsFile, isPlace, isPressedButton, type RequestSaying } from './toldCommands.ts'
import { LANGUAGES } from './words/index.ts'

/**
 * Whether a page only asks something of its database: a command that only reads, how one is written, a form, or how something there
 * is made.
 */
export function asksDatabase(
  saying: RequestSaying,
  request: SentRequest,
  page: PageState,
  cause: Pick<RequestCause, 'pressed' | 'isTyped' | 'entered'>,
): boolean {
  const { body, rest } = request
  if (worksOnQuery(saying, body)) return true
  const queries = saying.isForm ? queriesIn(body) : []
  const mayAsk = saying.isForm && !rest && !bringsFile(body) && queries.every(onlyReads)
  return mayAsk && (runsQuery(saying, queries, page, cause) || opensForm(saying, queries, page, cause))
}

/** Whether a command is all that a form brings, and nothing else was entered or could be done with it. */
function runsQuery(
  { addresses, parameters, writing }: RequestSaying,
  queries: readonly string[],
  page: PageState,
  { entered = [] }: Pick<RequestCause, 'entered'>,
): boolean {
  // A page that has itself shown anew may bring its command twice.
  const [query = '', ...more] = new Set(queries)
  const [address] = addresses
  const rest = parameters.filter(each => !isAmong(queries, each))
  const isInQuery = (text: string) => query.includes(text.trim())
  // How many rows are shown may be chosen beside the command.
  const isInManner = (text: string) => rest.every(each => each[1] !== text || isManner(each))
  const isRead = entered.length > 0 && entered.every(isInQuery)
  return (
    query !== '' &&
    more.length === 0 &&
    !rest.some(each => isWritten(each, page) && !onlyTellWhere([each], page)) &&
    (isRead || (entered.every(text => isInQuery(text) || isInManner(text)) && onlyTellWhere(rest, page))) &&
    !(address && isAboutOne(address)) &&
    !parameters.some(isPressedButton) &&
    // "save" keeps the command itself, and "import" does what it says.
    writing.every(word => word === 'import')
  )
}

/** Whether a parameter brings the words of another field, such as what a bookmark is to be called. They may stand in its query, too. */
function isWritten([, value = '']: Parameter, page: PageState): boolean {
  const text = value.replaceAll('+', ' ')
  const elements = page.kind === 'page' ? page.reading?.elements.values() : undefined
  return /\p{L}/u.test(text) && [...(elements ?? [])].some(each => takesText(each) && each.text === text)
}

function isAmong(queries: readonly string[], [, value = '']: Parameter): boolean {
  return queries.includes(value.replaceAll('+', ' '))
}

/** Whether parameters say no more than the address of their page and its links do, such as "db=choir". */
function onlyTellWhere(parameters: readonly Parameter[], page: PageState): boolean {
  const places = new Set(page.kind === 'page' ? placesOn(page) : [])
  const isKnown = (each: Parameter) => isPlace(each[0]) || places.has(String(each))
  return parameters.every(each => isManner(each) || (!holdsAction(each) && isKnown(each)))
}

/** Whether a parameter only says how an answer is wanted, or which part of the program gives it: "show_query=1", "max_rows=50". */
function isManner(each: Parameter): boolean {
  const [name, value = ''] = each
  const words = wordsOf(name)
  const isSwitch = words.some(word => SHOWN_HOW.test(word)) && /^(?:true|false|on|off|1|0)$/.test(value)
  const isCount = /^(?:\d+|all)$/.test(value) && words.some(word => /^(?:rows|limit|pos)$/.test(word))
  // "back=index.php?table=guests"
  const isBack = !isActionName(name) && PROGRAM.test(value.replace(/\?.*/s, ''))
  // A button to the next page brings its arrow.
  const isSilent = /^[\s<>]*$/.test(value)
  return isSwitch || isCount || isBack || isSilent || isAdded(each) || isRoute(each)
}

/** Databases themselves call it so, but for the first two. */
const SHOWN_HOW = /^(?:no|show|reload|distinct|profiling)$/

/**
 * Whether a page on which nothing was entered only asks for a form, or for how something is made: "Edit" and "Copy" say for which row,
 * and not what is to stand there, and a new column, index or view has no name yet.
 */
function opensForm(
  { addresses, parameters, brought, commands, end }: RequestSaying,
  queries: readonly string[],
  page: PageState,
  { pressed = '', isTyped, entered = [] }: Pick<RequestCause, 'pressed' | 'isTyped' | 'entered'>,
): boolean {
  if (page.kind !== 'page' || hasSetBox(page)) return false
  if (!isTyped && asksForOther(addresses[0], brought, page) && !wordsOf(pressed).some(mayWrite)) return true
  if (!isOfDatabase(parameters, page)) return false

  const routes = parameters.filter(isRoute).map(([, value = '']) => value.split('/'))
  const path = addresses[0]?.path.filter(part => !/^index\./.test(part)) ?? []
  const switchedOn = parameters.filter(each => isSetOn(each) && !isManner(each))
  const told = [path, ...routes, ...switchedOn.map(([name]) => [name])].map(parts => parts.map(wordsOf))
  const writing = [...told.flat(), ...commands].flat().filter(mayWrite)

  // An index for a column that is only being written. That of the primary key is never named.
  const isNoName = ([called, value = '']: Parameter) =>
    /name\W*$/i.test(called) && /^(?:primary)?$/i.test(value)
  const isEditor = switchedOn.flatMap(([called]) => wordsOf(called)).some(word => EDITS.has(word))
  if (isEditor && parameters.some(isNoName) && writing.every(word => adds(word) || EDITS.has(word)))
    return true

  const said = [...[path, ...routes].flat().map(wordsOf), ...commands]
  const isShowing = said.some(onlyShows) && said.every(words => onlyShows(words) || !words.some(mayWrite))
  // "Show create" may have been chosen from a list.
  if (isShowing && entered.every(text => !isTyped || onlyShows(wordsOf(text)))) return true
  // So may "Add prefix to table".
  const isTold = (text: string) => [end, ...commands].some(([first]) => first === wordsOf(text)[0])
  const isChosen = !isTyped || entered.every(isTold)
  if (isChosen && asksHowForTables(end, parameters, placesOn(page))) return true
  const places = new Set(placesOn(page))
  const tellsNoName = (each: Parameter) => {
    const [called, value = ''] = each
    const isWhere = SIDE.test(wordsOf(called)[0] ?? '') || SIDE.test(value) || places.has(String(each))
    return isWhere || isAmong(queries, each) || isManner(each) || /^(?:\d*|true|false)$/.test(value)
  }
  const isAdding = writing.every(adds) && told.some(addsNamed)
  // No table can be made without columns, and those are yet to be written.
  const asksForColumns = parameters.some(([called]) => /^num\w*_(?:fields|columns)$/.test(called))
  const isTableName = ([called]: Parameter) => called === 'table'
  if (isAdding && asksForColumns && parameters.every(each => isTableName(each) || tellsNoName(each)))
    return true
  if (isTyped) return false

  // "Full texts" shows the same rows in another way, and "Partition table" leads to "/table/partitioning".
  const isPlace = /ing$/.test(end.at(-1) ?? '') && parameters.every(tellsNoName)
  // So does "Tracking report" for "/table/tracking".
  const mayName = (word: string) => deedsOf(word).some(({ byCode }) => byCode === 'does or names')
  const does = (word: string) => mayWrite(word) && !(isPlace && mayName(word))
  if (!writing.some(does) && (queries.length > 0 || isPlace)) return !wordsOf(pressed).some(does)

  const name = normalizeLabel(pressed)
  // "Rename" says which index, or "Change" which columns are ticked, and has yet to ask for what is to stand there.
  const named = parameters.filter(each => !tellsNoName(each) && !each[0].endsWith('[]'))
  const isUnnamed = isChange(name) && named.length <= 1
  if (isUnnamed || EDITS.has(name) || (COPIES.has(name) && writing.some(isChange)))
    return writing.every(word => isChange(word) || word === name)

  return isAdding && parameters.every(tellsNoName)
}

/**
 * "/table/export", "show-create" and "/maintenance/checksum", whatever the rows or tables are ticked for otherwise:
 * "rows_to_delete[]=7".
 */
function onlyShows(words: Words): boolean {
  const [first = ''] = words
  return /^(?:show|export)$/.test(first) || /^(?:check|checksum|analyze)$/.test(words.join(' '))
}

/**
 * Whether "/structure/add-prefix" or "/structure/copy-form" only tells for which tables, all of which the page has links to: which
 * prefix, or where to, is yet to be asked.
 */
function asksHowForTables(end: Words, parameters: readonly Parameter[], places: readonly string[]): boolean {
  const tables = new Set(
    places.filter(place => /^(?:table|view),./.test(place)).map(place => place.slice(place.indexOf(',') + 1)),
  )
  const isTable = ([called, value = '']: Parameter) => /\[\d*\]$/.test(called) && tables.has(value)
  const asksHow = (word: string) => adds(word) || COPIES.has(word) || isChange(word) || !mayWrite(word)
  const isCommand = ([called, value = '']: Parameter) => isActionName(called) && wordsOf(value).every(asksHow)
  const isKnown = (each: Parameter) =>
    isRoute(each) || isAdded(each) || isTable(each) || isCommand(each) || places.includes(String(each))
  return (
    /^(?:prefix|form)$/.test(end.at(-1) ?? '') &&
    end.slice(0, -1).every(asksHow) &&
    parameters.some(isTable) &&
    parameters.every(isKnown)
  )
}

const EDITS = spoken('edit', 'edits')
const COPIES = spoken('copy, clone', 'copies')

function spoken(english: string, command: 'edits' | 'copies'): ReadonlySet<string> {
  const own = Object.values(LANGUAGES).map(({ commands }) => commands?.[command] ?? '')
  return new Set(phrasesOf([english, ...own].join().replaceAll('…', '')))
}

/** It has to be told what is to stand there. "New" may make something at once. */
function isChange(word: string): boolean {
  return EDITS.has(word) || deedsOf(word).some(({ needsValue, asLink }) => needsValue && asLink !== 'opens')
}

/** "/table/add-field", "/view/create" and "create_index", but not "/table/add-row". */
function addsNamed(parts: readonly Words[]): boolean {
  return parts.some((words, at) => {
    const thing = words.findLast(word => !adds(word)) ?? parts[at - 1]?.at(-1) ?? ''
    return words.some(adds) && NAMED.test(thing)
  })
}

/** Of what stands there already: "where=after&after_field=note". */
const SIDE = /^(?:before|after)$/

/** What a database can't have without a name. */
const NAMED = /^(?:tables?|views?|columns?|fields?|index(?:es)?)$/

type Shown = Extract<PageState, { readonly kind: 'page' }>

/** Whether one can go on from a page to write commands for the same table or database. */
function isOfDatabase(parameters: readonly Parameter[], { reading }: Shown): boolean {
  const links = reading ? linksOn(reading.root).links : []
  const told = new Set(parameters.filter(each => each[1] && !isRoute(each)).map(String))
  return links.some(({ labels, whole }) => {
    const isForCommands = labels.some(label => wordsOf(label).includes('sql'))
    return isForCommands && whole.parameters.some(each => told.has(String(each)))
  })
}

/**
 * Whether a page of a database only asks itself for another thing that it has links to: "database[]=choir", chosen from a list. Whatever
 * is to be done with that would have to be told, too.
 */
function asksForOther(address: LinkAddress | undefined, brought: readonly Parameter[], page: Shown): boolean {
  const links = page.reading ? linksOn(page.reading.root).links : []
  const isForCommands = links.some(({ labels }) => labels.some(label => wordsOf(label).includes('sql')))
  const [route] = address?.parameters.filter(isRoute) ?? []
  const values = new Set(placesOn(page).map(place => place.slice(place.indexOf(',') + 1)))
  const told = brought.filter(each => each[1] && !isAdded(each))
  const isThere = ([called, value = '']: Parameter) =>
    isPlace(called) || (values.has(value) && /\p{L}/u.test(value) && !wordsOf(called).some(mayWrite))
  return (
    isForCommands &&
    route !== undefined &&
    addressOf(page.url).parameters.map(String).includes(String(route)) &&
    told.some(([called]) => called.endsWith('[]')) &&
    told.every(isThere)
  )
}

/** Whether a box was ticked that doesn't only choose its row. */
function hasSetBox({ reading }: Shown): boolean {
  return [...(reading?.elements.values() ?? [])].some(
    each => isOnOrOff(each) && isChanged(each) && !rowAround(each),
  )
}

/** What the addresses of a page and its links say of where they are, such as "db=choir". */
function placesOn({ url, reading }: Shown): readonly string[] {
  const links = reading ? linksOn(reading.root).links.map(({ whole }) => whole) : []
  return [addressOf(url), ...links].flatMap(({ parameters }) => parameters.map(String))
}
