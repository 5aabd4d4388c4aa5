import { isRecord, type Json, parseJson } from '@velmora/ground'
import type { SentRequest } from '../trial/SentRequest.ts'
import { addressOf, wordsOf } from './linkAddress.ts'

/** Whether a page only keeps for its user how it is shown: which panels are open, how far it is zoomed. */
export function arrangesPage({ url, body }: Pick<SentRequest, 'url' | 'body'>): boolean {
  const words = addressOf(url).path.flatMap(wordsOf)
  const said = parseJson(body)
  const isForUser = words.some(word => SETTINGS.test(word)) && words.some(word => USER.test(word))
  return isForUser && isRecord(said) && Object.keys(said).length > 0 && isArrangement(said, false)
}

const SETTINGS = /^(?:settings?|preferences?|prefs)$/
const USER = /^(?:users?|me|my|own)$/
const SHOWN =
  /^(?:views?|dialogs?|menu|sidebars?|panels?|toolbars?|layout|columns?|theme|zoom|tours?|tips|collapsed|expanded)$/

/** Whether all that it holds is on, off or a number, under a name for a part of the page. */
function isArrangement(said: Json | undefined, isShown: boolean): boolean {
  if (!isRecord(said)) return isShown && /^(?:true|false|null|[\d.]*)$/.test(String(said))
  return Object.entries(said).every(([name, value]) =>
    isArrangement(value, isShown || wordsOf(name).some(word => SHOWN.test(word))),
  )
}
