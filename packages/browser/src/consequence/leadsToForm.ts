import type { PageState } from '../session/BrowserSession.ts'
import type { SentRequest } from '../trial/SentRequest.ts'
import { deedsOf } from './commands.ts'
import { mayWrite } from './isHarmlessCommand.ts'
import { addressOf, isActionName, isId, type Parameter, wordsOf } from './linkAddress.ts'
import { normalizeLabel } from './phrases.ts'
import { isPlace, sayingOf } from './toldCommands.ts'
import { GRAVE } from './words/index.ts'

/**
 * Whether a button that is to change something only leads to the form for that: "Modify reservation" sends which one it is for, and
 * nothing that could take the place of anything.
 */
export function leadsToForm(name: string, request: SentRequest, page: PageState): boolean {
  if (!wordsOf(name).some(needsValue) || GRAVE(normalizeLabel(name))) return false
  // Code may send what it likes. What is too long to be read may hold anything, and a file is something new.
  if (request.kind !== 'document' || request.rest || /; filename="[^"]/.test(request.body)) return false
  // A text may have been taken out of a field.
  if (page.kind !== 'page' || page.isWrittenOn) return false
  const { addresses, end } = sayingOf(request)
  const commands = addresses.flatMap(({ parameters }) => parameters.filter(([name]) => isActionName(name)))
  const isChange = (words: readonly string[]) => words.some(needsValue) || !words.some(mayWrite)
  if (![end, ...commands.map(([, value = '']) => wordsOf(value))].every(isChange)) return false
  const known = new Set(addressOf(page.url).parameters.map(String))
  const [, ...brought] = addresses
  return brought
    .flatMap(({ parameters }) => parameters)
    .every(each => known.has(String(each)) || tellsWhat(each))
}

function needsValue(word: string): boolean {
  return deedsOf(word).some(deed => deed.needsValue)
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
