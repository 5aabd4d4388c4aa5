import { isRecord, parseJson, textIn } from '@velmora/ground'
import { classifyLink } from '../consequence/classifyLink.ts'
import { addressOf, isCommand, meaningOf, wordsOf } from '../consequence/linkAddress.ts'
import { HARMLESS } from '../consequence/verdict.ts'
import type { PageState } from '../session/BrowserSession.ts'
import { isCounting } from './isCounting.ts'
import type { SentRequest } from './SentRequest.ts'

/** Whether something that a page sends is known to change nothing. */
export function onlyReads({ method, url, kind, body }: SentRequest, page: PageState): boolean {
  if (kind === 'document' && method === 'GET') {
    // The address may hold what was entered on the page.
    const isWrittenOn = page.kind === 'page' && page.isWrittenOn === true
    return !(isWrittenOn && url.includes('?')) && classifyLink({ url, labels: [] }) === HARMLESS
  }
  if (isCounting(url, page)) return true
  // The page never hears of an answer to a ping, so it only counts by it.
  if (kind === 'ping' || READING_METHODS.test(method)) return !meaningOf(addressOf(url), false).grave
  return asksOnly(body) || isReadingCommand(addressOf(url).path.at(-1) ?? '') || isSignOfLife(kind, body)
}

const READING_METHODS = /^(?:GET|HEAD|OPTIONS|PROPFIND|REPORT|SEARCH|QUERY)$/

/** Whether a message only asks for something, in one of the ways in which many programs name what they want. */
function asksOnly(body: string): boolean {
  const value = parseJson(body)
  const calls = Array.isArray(value) ? value : [value]
  return calls.length > 0 && calls.every(call => isRecord(call) && (isQuery(call) || isReadingCall(call)))
}

/** In GraphQL, only a "mutation" changes something. */
function isQuery(call: Readonly<Record<string, unknown>>): boolean {
  const query = textIn(call, 'query')
  return /^\s*(?:query\b|fragment\b|\{)/.test(query) && !/\bmutation\b/i.test(query)
}

function isReadingCall(call: Readonly<Record<string, unknown>>): boolean {
  const command = textIn(call, 'method')
  return command !== '' && isReadingCommand(command)
}

/** Over an open connection, many programs say every few seconds that they are still there: "2", or { "type": "ping" }. */
function isSignOfLife(kind: string, body: string): boolean {
  const isShort = body !== '' && body.length < 100
  return kind === 'message' && isShort && wordsOf(body).every(word => SIGNS_OF_LIFE.has(word))
}

const SIGNS_OF_LIFE: ReadonlySet<string> = new Set([
  ...['ping', 'pong', 'heartbeat', 'phoenix'],
  ...['type', 'event', 'topic', 'ref', 'id', 'payload', 'null'],
])

const READS: ReadonlySet<string> = new Set(['get', 'fetch', 'find', 'search', 'count', 'lookup'])

/** "getStatus", "torrent-get" and "search" only read; "getOrCreate" and "search-index-rebuild" may not. */
function isReadingCommand(command: string): boolean {
  const words = wordsOf(command)
  const [first = '', second = '', ...more] = words
  const isRead = READS.has(first) || (READS.has(second) && second !== 'search')
  return isRead && more.length === 0 && !words.some(word => word === 'or' || isCommand(word))
}
