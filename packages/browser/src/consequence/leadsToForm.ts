import type { PageState } from '../session/BrowserSession.ts'
import type { SentRequest } from '../trial/SentRequest.ts'
import { linksOn } from './classifyActivation.ts'
import { deedsOf } from './commands.ts'
import { mayWrite } from './isHarmlessCommand.ts'
import { addressOf, isActionName, isId, type Parameter, PROGRAM, wordsOf } from './linkAddress.ts'
import { addsToList } from './saysItWrites.ts'
import { bringsFile, isPlace, sayingOf } from './toldCommands.ts'
import { GRAVE } from './words/index.ts'

/**
 * Whether a button that is to change something only leads to the form for that: "Modify reservation" sends which one it is for, and
 * nothing that could take the place of anything.
 */
export function leadsToForm(name: string, request: SentRequest, page: PageState): boolean {
  if (!wordsOf(name).some(needsValue) || GRAVE(name)) return false
  // Code may send what it likes. What is too long to be read may hold anything, and a file is something new.
  if (request.kind !== 'document' || request.rest || bringsFile(request.body)) return false
  // A text may have been taken out of a field.
  if (page.kind !== 'page' || page.isWrittenOn) return false
  const { parameters, brought, end, isAboutOne } = sayingOf(request)
  // "New project", sent to "/projects" alone, makes one.
  if (addsToList(request) && !isAboutOne) return false
  const commands = parameters.filter(([name]) => isActionName(name))
  const isChange = (words: readonly string[]) => words.some(needsValue) || !words.some(mayWrite)
  const isOwnForm = PROGRAM.test(request.url.replace(/[?#].*/s, '')) && end.every(isFormUntilTold)
  if (!(isOwnForm || isChange(end))) return false
  if (!commands.every(([, value = '']) => isChange(wordsOf(value)))) return false
  const known = new Set([...addressOf(page.url).parameters.map(String), ...broughtByAll(page)])
  return brought.every(each => known.has(String(each)) || tellsWhat(each))
}

/** If all links of a page bring "year=2027", that only tells where one is. */
function broughtByAll({ reading }: PageState & { kind: 'page' }): readonly string[] {
  const links = reading ? linksOn(reading.root).links.map(({ whole }) => whole.parameters.map(String)) : []
  const [first = [], ...others] = links.filter(({ length }) => length > 0)
  return others.length < MIN_OTHERS ? [] : first.filter(each => others.every(other => other.includes(each)))
}

const MIN_OTHERS = 2

function needsValue(word: string): boolean {
  return deedsOf(word).some(deed => deed.needsValue)
}

/** Without anything to book, "book.php" is where that is entered. */
function isFormUntilTold(word: string): boolean {
  return deedsOf(word).every(({ asLink }) => asLink === 'does if told')
}

/** "id_booking=1,2,3", "from=list.php?page=2", or "change_client=yes", which says again what the button does. */
function tellsWhat([name, value]: Parameter): boolean {
  const words = wordsOf(name)
  // Otherwise, it is no form.
  if (value === undefined || !/^[\w.[\]-]+$/.test(name)) return false
  return (
    value === '' ||
    isPlace(name) ||
    (words.some(isIdName) && value.split(',').every(isId)) ||
    (words.some(needsValue) && /^(?:\d|\p{L}{1,4})$/u.test(value)) ||
    /^[\w./-]+\.\w+(?:\?|$)|^\/[\w/-]*(?:\?|$)/.test(value)
  )
}

function isIdName(word: string): boolean {
  return /^ids?$|^id[a-z]+$/.test(word)
}
