import { FILLING } from './addressWords.ts'
import { beginsGravely, isCommand, isThing } from './linkAddress.ts'
import { phrasesOf } from './phrases.ts'
import { SEARCH } from './words/index.ts'

// Programs name what they ask of their server in English, whatever their users speak.

/**
 * Whether what a page's code tells its server to do is known to change nothing, or only a draft: "getStatus", "torrent-get",
 * "autosave". "getOrCreate" and "search-index-rebuild" may.
 */
export function isHarmlessCommand(words: readonly string[], isAboutOne: boolean): boolean {
  if (isHarmlessEnd(words, isAboutOne)) return true
  const [first = '', second = ''] = words
  const command = words.join(' ')
  if (READS.has(command) || (!isAboutOne && SHOWS.has(command))) return true
  // Who lists an item may offer it for sale, and "query" may be an order to a database.
  const isThings = first !== 'list' || isThing(words.at(-1) ?? '')
  return (
    !words.some(word => mayWrite(word) || JOINTS.has(word)) &&
    ((BEGINNINGS.has(first) && words.length > 1 && isThings) || second === 'get')
  )
}

/**
 * The same of how an address ends to which something is sent. Pages also send to where they are shown, so that "/index.php"
 * and "/view-order" tell nothing.
 */
export function isHarmlessEnd(words: readonly string[], isAboutOne: boolean): boolean {
  const [first = '', second = ''] = words
  const last = words.at(-1) ?? ''
  if (WHOLE.has(words.join(' '))) return true
  if (words.some(word => JOINTS.has(word))) return false
  if (words.some(word => DRAFT.test(word))) {
    return words.every(word => DRAFT.test(word) || KEEPS.has(word) || !mayWrite(word))
  }
  // What "getOrders" gets is no command.
  if (first.startsWith('get')) return !words.some(word => beginsGravely(word) && !isThing(word))
  if (words.some(mayWrite)) return false
  // "Check in" and "check the task" do something.
  const checks =
    (first === 'check' && words.length > 1 && !/[^s]s$/.test(last)) || CHECKS.has(first) || CHECKS.has(last)
  if (checks) return !isAboutOne && !JOURNEYS.has(second)
  return FETCHES.has(first) || isSearch(words)
}

export function isSearch(words: readonly string[]): boolean {
  const last = words.at(-1) ?? ''
  return !words.some(mayWrite) && last !== 'query' && (ENDS.test(last) || SEARCH(last))
}

/** Whether a word of a command may change something. */
export function mayWrite(word: string): boolean {
  return (isCommand(word) && !isThing(word)) || FILLING.has(word) || WRITES.has(word)
}

const JOINTS = setOf('or, and, then')

const WRITES = setOf(`
  insert, write, put, change, rename, copy, import, upload, store, replace, switch, increment, decrement, assign, log,
  password, otp
`)

/** What a page does by itself while the user writes. */
const DRAFT = /^(?:auto)?(?:save|store|update)?(?:drafts?|stash(?:edit)?)(?:save|s)?$|^autosaves?$|^typing$/

/** Harmless beside a draft: "save_draft". "send_draft" sends it. */
const KEEPS = setOf('save, store, update, auto, new, create, edit, keep, put, write')

const WHOLE = setOf(`
  refresh, heartbeat, ping, pong, poll, keep alive, keepalive, mark read, mark as read, mark unread, mark as unread
`)
const READS = setOf(
  'view, read, seen, connected, more, spell, headers, diff, preview, compare, parse, render, expand',
)
const SHOWS = setOf('help, index, list, show, changelog')

/** Begin the names of what only reads. */
const FETCHES = setOf('fetch, search, count, lookup')
const BEGINNINGS = setOf(`
  find, query, is, has, can, list, view, read, preview, autocomplete, compare, parse, render, expand, completions, catchup
`)

/** What a field's content is sent for when it is left. */
const CHECKS = setOf('validate, validation, exists, unique')
const JOURNEYS = setOf('in, out')

/** End them: "qsearch", "wp-refresh-heartbeat". */
const ENDS = /(?:(?<!re)search|preview|autocomplete|autosuggest|typeahead|heartbeat|lookup|keepalive)$/

function setOf(list: string): ReadonlySet<string> {
  return new Set(phrasesOf(list))
}
