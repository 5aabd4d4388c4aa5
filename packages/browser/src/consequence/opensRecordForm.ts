import { isChanged, isOnOrOff } from '../session/ariaSnapshot.ts'
import type { PageState } from '../session/BrowserSession.ts'
import { rowAround } from '../session/rows.ts'
import type { SentRequest } from '../trial/SentRequest.ts'
import { onlyReads, queriesIn } from './asksDatabase.ts'
import { linksOn } from './classifyActivation.ts'
import { deedsOf } from './commands.ts'
import { mayWrite } from './isHarmlessCommand.ts'
import type { RequestCause } from './judgeRequest.ts'
import {
  addressOf,
  isActionName,
  isAdded,
  isRoute,
  type Parameter,
  PROGRAM,
  type Words,
  wordsOf,
} from './linkAddress.ts'
import { normalizeLabel, phrasesOf } from './phrases.ts'
import type { RequestSaying } from './toldCommands.ts'
import { LANGUAGES } from './words/index.ts'

/**
 * Whether a page about a database, on which nothing was entered, only asks for a form, or for how something there is made: "Edit"
 * and "Copy" say for which row, and not what is to stand there, and a new column, index or view has no name yet.
 */
export function opensRecordForm(
  { addresses, commands, end, isForm }: RequestSaying,
  { body, rest }: SentRequest,
  page: PageState,
  { pressed = '', isTyped, entered = [] }: Pick<RequestCause, 'pressed' | 'isTyped' | 'entered'>,
): boolean {
  const queries = isForm ? queriesIn(body) : []
  const mayOpen = isForm && !rest && !/; filename="[^"]/.test(body) && queries.every(onlyReads)
  const parameters = addresses.flatMap(address => address.parameters)
  if (!mayOpen || page.kind !== 'page' || !isOfDatabase(parameters, page) || hasSetBox(page)) return false

  const routes = parameters.filter(isRoute).map(([, value = '']) => value.split('/'))
  const path = addresses[0]?.path.filter(part => !/^index\./.test(part)) ?? []
  const switchedOn = parameters.filter(each => /^(?:1|true|on)$/.test(each[1] ?? '') && !isAdded(each))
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
  if (isTyped) return false

  const places = new Set(placesOn(page))
  const tellsNoName = (each: Parameter) => {
    const [called, value = ''] = each
    const isWhere = SIDE.test(wordsOf(called)[0] ?? '') || SIDE.test(value) || places.has(String(each))
    const isQuery = queries.includes(value.replaceAll('+', ' '))
    // "back=index.php?route=/table/tracking"
    const isBack = !isActionName(called) && PROGRAM.test(value.replace(/\?.*/s, ''))
    return (
      isWhere || isQuery || isBack || isRoute(each) || isAdded(each) || /^(?:\d*|true|false)$/.test(value)
    )
  }
  // "Full texts" shows the same rows in another way, and "Partition table" leads to "/table/partitioning".
  const isPlace = /ing$/.test(end.at(-1) ?? '') && parameters.every(tellsNoName)
  if (writing.length === 0 && (queries.length > 0 || isPlace)) return !wordsOf(pressed).some(mayWrite)

  const name = normalizeLabel(pressed)
  // "Rename" says which index, or "Change" which columns are ticked, and has yet to ask for what is to stand there.
  const named = parameters.filter(each => !tellsNoName(each) && !each[0].endsWith('[]'))
  const isUnnamed = isChange(name) && named.length <= 1
  if (isUnnamed || EDITS.has(name) || (COPIES.has(name) && writing.some(isChange)))
    return writing.every(word => isChange(word) || word === name)

  return writing.every(adds) && told.some(addsNamed) && parameters.every(tellsNoName)
}

/** "/table/export" and "show-create", whatever the rows or tables are ticked for otherwise: "rows_to_delete[]=7". */
function onlyShows([first = '']: Words): boolean {
  return /^(?:show|export)$/.test(first)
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

function adds(word: string): boolean {
  return deedsOf(word).some(({ asLink }) => asLink === 'adds')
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

/** Whether a box was ticked that doesn't only choose its row. */
function hasSetBox({ reading }: Shown): boolean {
  return [...(reading?.elements.values() ?? [])].some(
    each => isOnOrOff(each) && isChanged(each) && !rowAround(each),
  )
}

/** What the addresses of a page and its links say of where they are, such as "db=choir". */
export function placesOn({ url, reading }: Shown): readonly string[] {
  const links = reading ? linksOn(reading.root).links.map(({ whole }) => whole) : []
  return [addressOf(url), ...links].flatMap(({ parameters }) => parameters.map(String))
}
