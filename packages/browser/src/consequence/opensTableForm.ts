import type { PageState } from '../session/BrowserSession.ts'
import type { SentRequest } from '../trial/SentRequest.ts'
import { onlyReads, queriesIn } from './asksDatabase.ts'
import { deedsOf } from './commands.ts'
import { mayWrite } from './isHarmlessCommand.ts'
import { isManner } from './isManner.ts'
import { addressOf, type Parameter, TOKEN_NAME } from './linkAddress.ts'
import type { RequestSaying } from './toldCommands.ts'

/**
 * Whether a page about a table of a database only asks for a chart of it, or for the form of a row, a column, an index or a routine: it
 * says which one, how many fields there are to be or what is to stand there at first, and gives nothing a name or a value.
 */
export function opensTableForm(
  { addresses: [place, ...brought], end, isForm }: RequestSaying,
  { body, rest }: SentRequest,
  page: PageState,
): boolean {
  if (page.kind !== 'page' || !isForm || rest || /; filename="[^"]/.test(body)) return false
  const shown = addressOf(page.url).parameters
  const places = new Set(shown.map(String))
  const asked = place?.parameters.filter(([name]) => name !== 'route') ?? []
  const parameters = [...asked, ...brought.flatMap(each => each.parameters)]
  const isOfTable = parameters.some(([name]) => name === 'table') || shown.some(([name]) => name === 'select')
  const queries = queriesIn(body)
  const isKnown = (each: Parameter) =>
    places.has(String(each)) ||
    isForForm(each) ||
    tellsWhich(each) ||
    isManner(each) ||
    TOKEN_NAME.test(each[0])
  return (
    isOfTable &&
    end.every(word => !mayWrite(word) || isDoneByForm(word)) &&
    queries.every(onlyReads) &&
    parameters.some(isForForm) &&
    parameters.every(each => isKnown(each) || queries.includes((each[1] ?? '').replaceAll('+', ' ')))
  )
}

/** "num_fields=1", "default_action=insert", "ajax_dialog=1", "index=PRIMARY" and the button "Edit", "Copy" or "Clone" of ticked rows. */
function isForForm([name, value = '']: Parameter): boolean {
  return (
    (/^(?:num|added)_(?:fields|columns)$/.test(name) && /^\d+$/.test(value)) ||
    /^default_\w+$/.test(name) ||
    (/(?:^|_)dialog$/.test(name) && value === '1') ||
    /^chart[A-Z]\w+$/.test(name) ||
    (name === 'index' && /^[\w-]+$/.test(value)) ||
    (name === 'submit_mult' && /^(?:edit|copy)$/.test(value)) ||
    // The button says it in the language of the page.
    (/^(?:edit|clone)$/.test(name) && /^[\p{L}\p{M}]+$/u.test(value))
  )
}

/** The rows that were ticked, where a new column is to stand, what a chart is drawn of, or how they would be exported. */
function tellsWhich([name, value = '']: Parameter): boolean {
  return ASIDE.test(name) || (name === 'create_index' && value === '1')
}

const ASIDE =
  /^(?:field_where|after_field|where_clause|db|table|server|item_(?:name|type)|(?:rows_to_\w+|check)\[\d*\]|[xy]Axis\w+|numericCols|dateTimeCols|output|format|separator)$/

/** What adds or changes something needs to be told what, and asks for that first. */
function isDoneByForm(word: string): boolean {
  return deedsOf(word).some(({ needsValue, asLink }) => needsValue || asLink === 'adds')
}
