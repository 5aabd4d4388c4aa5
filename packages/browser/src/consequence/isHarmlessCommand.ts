import { FILLING } from './addressWords.ts'
import { beginsGravely, isCommand, isThing } from './linkAddress.ts'
import { phrasesOf } from './phrases.ts'
import { SEARCH } from './words/index.ts'

// Programs name what they ask of their server in English, whatever their users speak.

/**
 * Whether what a page's code sends under such a name is known to change nothing, or only a draft: "getStatus", "torrent-get",
 * "autosave". "getOrCreate" and "search-index-rebuild" may.
 */
export function isHarmlessCommand(words: readonly string[], isAboutOne: boolean): boolean {
  const [first = '', second = ''] = words
  const last = words.at(-1) ?? ''
  if (WHOLE.has(words.join(' ')) || (!isAboutOne && SHOWN.has(words.join(' ')))) return true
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
  // Who lists an item may offer it for sale, and at "/query" may stand an order to a database.
  if (first === 'list' && !isThing(last)) return false
  if (words.length === 1 && first === 'query') return false
  return BEGINNINGS.has(first) || second === 'get' || isSearch(words)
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
  refresh, heartbeat, ping, pong, poll, keep alive, keepalive, view, read, mark read, mark as read, mark unread,
  mark as unread, seen, connected, more, spell, headers, diff
`)
const SHOWN = setOf('help, index, list, show, changelog')

/** Begin the names of what only reads. */
const BEGINNINGS = setOf(`
  fetch, find, search, query, count, lookup, is, has, can, list, view, read, preview, autocomplete, compare,
  parse, render, expand, completions, catchup
`)

/** What a field's content is sent for when it is left. */
const CHECKS = setOf('validate, validation, exists, unique')
const JOURNEYS = setOf('in, out')

/** End them: "qsearch", "wp-refresh-heartbeat". */
const ENDS = /(?:(?<!re)search|preview|autocomplete|autosuggest|typeahead|heartbeat|lookup|keepalive)$/

function setOf(list: string): ReadonlySet<string> {
  return new Set(phrasesOf(list))
}
