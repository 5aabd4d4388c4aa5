import { phrasesOf } from './phrases.ts'
import type { ConsequenceClass } from './verdict.ts'
import { LANGUAGES } from './words/index.ts'

// The words by which the address of a link tells what opening it does. A word of an address ends at any sign that is no
// letter, and before a capital letter.

type AddressTable = readonly (readonly [ConsequenceClass, readonly string[]])[]

const LISTS = Object.values(LANGUAGES).map(({ addresses }) => addresses)

/** Make an address act wherever they stand in a word of it. The class of the first that fits counts. */
export const GRAVE_PARTS: AddressTable = [
  ['purchase', phrasesOf(LISTS.map(({ stems }) => stems.purchase).join())],
  ['delete', phrasesOf(LISTS.map(({ stems }) => stems.delete).join())],
  ['publish', phrasesOf(LISTS.map(({ stems }) => stems.publish).join())],
  ['communicate', phrasesOf(LISTS.map(({ stems }) => stems.communicate).join())],
]

/** Make it act only as words of their own. */
export const GRAVE_WORDS: AddressTable = [
  ['delete', phrasesOf(LISTS.map(({ words }) => words.delete).join())],
  ['communicate', phrasesOf(LISTS.map(({ words }) => words.communicate).join())],
]

/** Act as the value of a parameter. */
export const TOLD_WORDS: AddressTable = [
  ['purchase', phrasesOf(LISTS.map(({ told }) => told.purchase).join())],
  ['communicate', phrasesOf(LISTS.map(({ told }) => told.communicate).join())],
]

/** A file that is run, such as "delete.php". */
export const PROGRAM = /\.(?:php|aspx?|jsp|cgi|pl|cfm|do|action)$/i

/** What pages are made of. */
export const PAGE_FILE =
  /\.(?:css|m?js|json|map|svg|png|jpe?g|gif|webp|avif|ico|bmp|woff2?|[ot]tf|eot|mp[34]|m4a|webm|og[gv]|wav|vtt)$/i

/** In the names of parameters whose values are actions, and of those that are actions themselves. */
export const ACTION_NAMES = setOf(`
  actions, act, do, op, a, sa, call, cmd, command, task, step, method, mode, fn, func, submit,
  aktion, accion, azione, acao, actie, akcja
`)
/** In the names of parameters that tell how something is shown, or which thing it is: "task_id=7". */
export const MANNERS = setOf('mode, method, step, id, ids')
export const ACTING_NAMES = setOf(
  'del, delete, remove, trash, purge, install, uninstall, activate, deactivate, approve, publish',
)

const FORMS = setOf(LISTS.map(({ forms }) => forms).join())
const ADDS = setOf(LISTS.map(({ adds }) => adds).join())

/** Say of an action that it only shows something, or a form to fill in. */
export const READING: ReadonlySet<string> = new Set([
  ...setOf(LISTS.map(({ shows }) => shows).join()),
  ...FORMS,
])
export const OPENING: ReadonlySet<string> = new Set([...READING, ...ADDS])

/** Do something when they are sent, and only open a form for it as the address of a link. */
export const FILLING: ReadonlySet<string> = new Set([...FORMS, ...ADDS])

/** So do these at the beginning of an action such as "nextnewest". */
export const SHOWING_STARTS = phrasesOf(`
  show, view, list, edit, browse, display, search, find, get, next, prev, last, new, add, rss, feed, modify, reply, forward,
  quote, compose, sort, expand, collapse, lost, forgot, compare
`)

/** So do these at its end, as in "server_log". */
export const SHOWING = setOf(`
  profile, history, print, help, media, recent, detail, summary, overview, search, queue, log, sitemap, login, about,
  today, day, week, month, year, calendar, timeline, table, tree, chart, graph, map, diff, source, raw, plain, stream
`)

/** What a site has to show of a thing, at the end of a path such as "/photos/7/thumbnail". */
export const PARTS_OF_THINGS = setOf(`
  config, data, metadata, content, body, file, original, thumbnail, thumb, image, photo, picture, avatar, icon, logo, cover,
  poster, csv, pdf, xml, json, html, txt, text, parent, owner, author, thread, similar, related, stats, timing, count, price,
  stock, schema, state, lang, map
`)

/** Sign out, mark as read or put into a cart. */
export const SMALL = setOf(`
  logout, log out, logoff, log off, signout, sign out, read, markread, watch, bookmark, favorite, favourite,
  subscription, cart, caddie, change theme
`)

/** In the names of parameters by which a site knows that a link is its own: only links that act need them. */
export const TOKEN_NAME =
  /nonce|crumb|csrf|xsrf|token|authenticity|signature|sess_?key|sec_?tok|post_?key|form_?key|auth_?key|security_?key|logout_?key|form_?build/i
export const FEED = /\b(?:rss|atom|feed|ics|ical)\b/i

function setOf(list: string): ReadonlySet<string> {
  return new Set(phrasesOf(list))
}
