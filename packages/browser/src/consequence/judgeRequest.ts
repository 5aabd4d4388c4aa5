import { isRecord, parseJson, textIn } from '@velmora/ground'
import type { PageState } from '../session/BrowserSession.ts'
import { onlyReads } from '../trial/onlyReads.ts'
import type { SentRequest } from '../trial/SentRequest.ts'
import { addressOf, type LinkAddress, meaningOf } from './linkAddress.ts'
import { type ConsequenceVerdict, HARMLESS, mostSevere, UNSURE, verdictOf } from './verdict.ts'

/**
 * What something that a page sends is likely to cause, whether a link, the page itself or its code asks for it. Harmless is
 * what only reads or counts, and signs of life.
 */
export function judgeRequest(request: SentRequest, page: PageState): ConsequenceVerdict {
  if (onlyReads(request, page)) return HARMLESS
  const deleted = request.method === 'DELETE' ? [verdictOf('delete')] : []
  const asked = [addressOf(request.url), ...commandsIn(request.body)].flatMap(address => {
    const { grave } = meaningOf(address, false)
    return grave ? [verdictOf(grave)] : []
  })
  return mostSevere([UNSURE, ...deleted, ...asked])
}

/** What a text tells its site to do, in the form in which addresses tell it. */
function commandsIn(body: string): readonly LinkAddress[] {
  const value = parseJson(body)
  if (value === undefined) return [addressOf(`/?${body}`)]
  return (Array.isArray(value) ? value : [value]).filter(isRecord).map(call => ({
    path: [],
    parameters: ['method', 'action', 'type', 'event'].map(name => ['action', textIn(call, name)]),
  }))
}
