import { phrasesOf } from './phrases.ts'
import type { ConsequenceClass } from './verdict.ts'

// The words by which the address of a link tells what opening it does. A word of an address ends at any sign that is no
// letter, and before a capital letter.

/** Make an address act wherever they stand in a word of it. */
export const GRAVE_PARTS: readonly (readonly [ConsequenceClass, readonly string[]])[] = [
  ['purchase', phrasesOf('refund, transfer')],
  ['delete', phrasesOf('delet, remov, destroy, erase, purge')],
  ['publish', phrasesOf('publish')],
  [
    'communicate',
    phrasesOf(`
    approv, reject, activat, enabl, disabl, install, toggle, flag, suspend, restore, rollback, revok, assign,
    optimiz, optimis, unlock, confirm, execut, mask, synchron
    `),
  ],
]

/**
 * Make an address act only as words of their own, and not in a title such as "how-to-stop-smoking". A path needs a number
 * beside them: "/mail/trash" is a folder.
 */
export const GRAVE_WORDS: typeof GRAVE_PARTS = [
  ['delete', phrasesOf('trash, untrash, spam, unspam, del, rm, prune, drop, wipe, clear, empty, cancel')],
  [
    'communicate',
    phrasesOf(`
    accept, decline, deny, close, reopen, lock, ban, unban, block, unblock, revert, reset, grant, promote, demote, untake,
    steal, fix, repair, resend, like, unlike, follow, unfollow, leave, unsubscribe, run, start, stop, restart, set, unset,
    active, inactive, generate, regenerate, rebuild, recount, sync, pin, unpin, unfeature, mark, unmark, dismiss,
    acknowledge, ignore, kick, mute, unmute, shutdown, reboot, kill, terminate, abort, void, unlink, detach, disconnect,
    allow, capture, charge, disburse, discard, donate, invite, merge, recover, ship, undo, waive, withdraw, unarchive,
    retry, complete, flush, reindex, recalculate, migrate, convert, vacuum, trigger, launch, deploy, pause, resume, freeze
    `),
  ],
]

/** Act as the value of a parameter. A path that ends so leads to a form: "/jobs/7/apply". */
export const TOLD_WORDS: typeof GRAVE_PARTS = [
  ['purchase', phrasesOf('pay, buy, purchase, order')],
  [
    'communicate',
    phrasesOf(`
    take, claim, upgrade, vote, rate, join, subscribe, apply, save, refresh, reload, feature, renew, extend, redeem, book,
    reserve, sign, submit, finish, increase, decrease, move, link, attach, connect, turn, update, build,
    send, post, report, request, archive, place, share, register, deposit
    `),
  ],
]

/** A file that is run, such as "delete.php". */
export const PROGRAM = /\.(?:php|aspx?|jsp|cgi|pl|cfm|do|action)$/i

/** In the names of parameters whose values are actions, and of those that are actions themselves. */
export const ACTION_NAMES = setOf(`
  actions, act, do, op, a, sa, cmd, command, task, step, method, mode, fn, func, submit,
  aktion, accion, azione, acao, actie, akcja
`)
/** In the names of parameters that tell how something is shown, or which thing it is: "task_id=7". */
export const MANNERS = setOf('mode, method, step, id, ids')
export const ACTING_NAMES = setOf(
  'del, delete, remove, trash, purge, install, uninstall, activate, deactivate, approve, publish',
)

/** Say that it only shows something. */
export const READING = setOf(`
  show, view, get, list, index, edit, info, phpinfo, download, export, browse, preview, admin, new, compose
`)

/** Say of an action that it only shows something, or a form to fill in. */
export const OPENING = new Set([...READING, ...phrasesOf('add, create, form, settings')])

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
