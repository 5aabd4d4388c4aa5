import { lookedUpOnce } from './lookedUpOnce.ts'
import { phrasesOf } from './phrases.ts'
import type { ConsequenceClass } from './verdict.ts'
import { LANGUAGES } from './words/index.ts'
import type { SpokenCommand } from './words/LanguageWords.ts'

/** What a site does that is told to by a certain word, in an address or in what is sent. */
export interface Deed {
  /** What it changes, if anything. */
  readonly cls?: ConsequenceClass
  readonly asLink: AsLink
  readonly byCode: ByCode
  readonly sent: Sent
  /** It does it also as the name of a parameter: "install_plugin=garden". */
  readonly isNamed?: true
  /** It may mean something else: a wiki transfers pages, and "order" may be a column of a list. */
  readonly isAmbiguous?: true
  /** Only a new value lets it change anything: where none is sent, it leads to a form for that. */
  readonly needsValue?: true
  /** Where it does something else over an open connection. */
  readonly inMessage?: 'listens' | 'signs in'
}

type AsLink =
  /** Wherever it stands. */
  | 'does'
  /** Beside a number: alone, it names a folder, or the page that explains it, as "/mail/trash" does. */
  | 'does to one'
  /** Beside a number, as the value of a parameter: a link that ends so leads to a form for it, as "/jobs/7/apply" does. */
  | 'does if told'
  /** Shows something, or a form to fill in. */
  | 'opens'
  /** So does this, unless the address also brings what its site knows its own links by. */
  | 'adds'
  /** Shows something where an action begins so, also within a word: "nextnewest". */
  | 'begins to show'
  /** So does this where an action ends so: "server_log". */
  | 'ends in what shows'
  /** Is a part of what is numbered before it: "/photos/7/thumbnail". */
  | 'shows a part'
  /** Signs out, marks as read, or puts into a cart. */
  | 'does little'
  | 'unknown'

/** When a page's code asks for an address that begins or ends so. It has no use for forms. */
type ByCode =
  | 'does'
  /** Beside a number or a parameter. */
  | 'does to one'
  /** Beside a number, or behind the name of one thing: "/door/open", but "/tickets/open" lists those that are. */
  | 'does to named'
  /** Beside a parameter. Before a number, it says what that numbers: "/post/7". */
  | 'does or names'
  | 'reads'
  | 'unknown'

/** When something is sent to such an address, or says so. */
type Sent =
  | 'does'
  /** Changes how something is shown: "menu_order" orders nothing. */
  | 'arranges'
  /** Beside "draft", it only keeps that. */
  | 'keeps'
  | 'reads'
  /** Reads, whatever else is said: "getOrders" orders nothing. */
  | 'gets'
  /** Reads if it is said: pages also send to where they are shown, such as "/view-order". */
  | 'reads if said'
  /** So does this if nothing else is said, and it isn't about one thing. */
  | 'reads alone'
  /** So does this, and where several things follow: who lists an item may offer it for sale. */
  | 'lists'
  /** Is what a page keeps by itself while the user writes. */
  | 'drafts'
  /** Is a sign of life, or marks as read, if nothing else is said. */
  | 'lives'
  /** Reads while a field is filled in. Later, it may approve something. */
  | 'checks'
  /** Reads what is new, if it says no more than where it left off. Else it may vote. */
  | 'polls'
  /** Takes note of visits, clicks or faults, if it is where that is sent to. */
  | 'counts'
  /** So does this where the page never hears of an answer. "/events" may else be a calendar's. */
  | 'counts unanswered'
  | 'unknown'

type Ways = Omit<Deed, 'cls'>

const DOES: Ways = { asLink: 'does', byCode: 'does', sent: 'does' }
const DOES_TO_ONE: Ways = { ...DOES, asLink: 'does to one' }
const DOES_IF_TOLD: Ways = { ...DOES, asLink: 'does if told' }
const WRITES: Ways = { asLink: 'unknown', byCode: 'unknown', sent: 'does' }
const READS: Ways = { asLink: 'unknown', byCode: 'reads', sent: 'reads' }
const OPENS: Ways = { asLink: 'opens', byCode: 'reads', sent: 'reads if said' }
const SHOWS: Ways = { asLink: 'ends in what shows', byCode: 'reads', sent: 'unknown' }

interface Row extends Deed {
  /** In English, which programs speak whatever their users do. "…" stands for any letters. */
  readonly words: string
  /** Where each language has its own words for the same. */
  readonly spoken?: SpokenCommand
}

/** What each word does, every one in a single row. Of one that isn't here, only what stands around it tells something. */
const ROWS: readonly Row[] = [
  { cls: 'purchase', ...DOES, spoken: 'transfers', words: '…refund…' },
  { cls: 'purchase', ...DOES, isAmbiguous: true, words: '…transfer…' },
  {
    cls: 'delete',
    ...DOES,
    isNamed: true,
    spoken: 'deletes',
    words: '…delet…, …remov…, …destroy…, …erase…, …purge…',
  },
  { cls: 'publish', ...DOES, isNamed: true, spoken: 'publishes', words: '…publish…' },
  { cls: 'communicate', ...DOES, isNamed: true, words: '…approv…, …activat…, …install…' },
  {
    cls: 'communicate',
    ...DOES,
    spoken: 'approves',
    words: `
      …reject…, …enabl…, …disabl…, …toggle…, …flag…, …suspend…, …restore…,
      …rollback…, …revok…, …assign…, …optimiz…, …optimis…, …unlock…, …confirm…, …execut…, …mask…, …synchron…
    `,
  },

  {
    cls: 'delete',
    ...DOES_TO_ONE,
    spoken: 'empties',
    words: 'untrash, unspam, rm, prune, drop, truncate, wipe, clear, empty, cancel',
  },
  { cls: 'delete', ...DOES_TO_ONE, byCode: 'does to one', isNamed: true, words: 'trash, spam' },
  { cls: 'delete', ...DOES_TO_ONE, isNamed: true, words: 'del' },
  {
    cls: 'communicate',
    ...DOES_TO_ONE,
    spoken: 'starts',
    words: `
      accept, decline, deny, close, reopen, lock, ban, unban, block, unblock, revert, reset, grant, promote,
      demote, untake, steal, fix, repair, resend, like, unlike, follow, unfollow, leave, run,
      start, stop, restart, unset, generate, regenerate, rotate, rebuild, recount, pin, unpin, unfeature, mark, unmark,
      dismiss, acknowledge, ignore, kick, mute, unmute, shutdown, reboot, kill, terminate, abort, void, unlink,
      detach, disconnect, allow, capture, charge, disburse, discard, donate, invite, merge, recover, ship, undo,
      waive, withdraw, unarchive, retry, complete, flush, reindex, recalculate, migrate, convert, vacuum,
      trigger, launch, deploy, exec, pause, resume, freeze
    `,
  },
  { cls: 'communicate', ...DOES_TO_ONE, byCode: 'does to one', words: 'set, active, inactive' },
  { cls: 'communicate', ...DOES_TO_ONE, byCode: 'does or names', words: 'sync' },
  { cls: 'communicate', ...DOES_TO_ONE, words: 'on, off, arm, disarm, boost' },
  {
    cls: 'communicate',
    ...DOES,
    asLink: 'unknown',
    byCode: 'does to named',
    sent: 'unknown',
    words: 'open, up, down, left, right, high, low, half, away, press, power, play, ring, brew, wake, dock',
  },

  { cls: 'purchase', ...DOES_IF_TOLD, spoken: 'buys', words: 'pay, buy' },
  { cls: 'purchase', ...DOES_IF_TOLD, byCode: 'does or names', words: 'purchase' },
  { cls: 'purchase', ...DOES_IF_TOLD, byCode: 'does or names', isAmbiguous: true, words: 'order' },
  {
    cls: 'communicate',
    ...DOES_IF_TOLD,
    spoken: 'saves',
    words: `
      take, insert, claim, upgrade, vote, join, apply, renew, extend, redeem, reserve, submit, finish,
      increase, decrease, move, attach, turn, send, register
    `,
  },
  {
    cls: 'communicate',
    ...DOES_IF_TOLD,
    byCode: 'does or names',
    words: 'post, rate, feature, book, sign, link, build, request, archive, place, share, deposit',
  },
  // Whoever reports a comment is asked for the reason first.
  { cls: 'communicate', ...DOES_IF_TOLD, asLink: 'opens', byCode: 'does or names', words: 'report' },
  { cls: 'communicate', ...DOES_IF_TOLD, sent: 'keeps', words: 'save, update' },
  { cls: 'communicate', ...DOES_IF_TOLD, byCode: 'does to one', words: 'reload' },
  { cls: 'communicate', ...DOES_IF_TOLD, byCode: 'does to one', inMessage: 'listens', words: 'connect' },
  { cls: 'communicate', ...DOES_IF_TOLD, inMessage: 'listens', words: 'subscribe' },
  { cls: 'communicate', ...DOES_TO_ONE, inMessage: 'listens', words: 'unsubscribe' },
  { asLink: 'unknown', byCode: 'unknown', sent: 'unknown', inMessage: 'listens', words: 'monitor, tail' },
  { cls: 'communicate', ...DOES_IF_TOLD, byCode: 'does to one', sent: 'lives', words: 'refresh' },

  {
    cls: 'communicate',
    ...WRITES,
    spoken: 'copies',
    words: 'copy, import, upload, switch, increment, decrement, password, otp, research',
  },
  { cls: 'communicate', ...WRITES, spoken: 'changes', needsValue: true, words: 'change, rename, replace' },
  { cls: 'communicate', ...WRITES, sent: 'keeps', words: 'put, write, store' },
  {
    cls: 'communicate',
    ...WRITES,
    sent: 'arranges',
    words: 'box order, menu order, sort order, widgets order, display order, column order',
  },
  { cls: 'communicate', ...SHOWS, sent: 'counts unanswered', words: 'log' },

  {
    cls: 'communicate',
    ...OPENS,
    sent: 'keeps',
    needsValue: true,
    spoken: 'edits',
    words: 'edit…, new…, compose…, form, settings',
  },
  { cls: 'communicate', ...OPENS, asLink: 'adds', sent: 'keeps', spoken: 'adds', words: 'add…, create' },

  { ...OPENS, sent: 'gets', words: 'get…' },
  { ...OPENS, sent: 'lists', words: 'list…' },
  { ...OPENS, words: 'view…, parse, browse…, compare…' },
  { ...OPENS, sent: 'reads alone', words: 'show…, index' },
  { ...OPENS, sent: 'reads', words: '…preview' },
  { ...OPENS, sent: 'unknown', spoken: 'shows', words: 'query, info, phpinfo, download, export, admin' },

  { ...SHOWS, sent: 'reads', words: 'search…, …search' },
  { ...SHOWS, sent: 'reads alone', words: 'help' },
  { ...SHOWS, sent: 'reads if said', words: 'diff, annotate, blame' },
  {
    ...SHOWS,
    words: `
      profile, history, print, media, recent, detail, summary, overview, queue, sitemap, about, today, day,
      week, month, year, calendar, timeline, table, tree, chart, graph, map, source, raw, plain, stream
    `,
  },
  { ...READS, asLink: 'begins to show', words: 'find…' },
  { ...READS, asLink: 'begins to show', sent: 'reads if said', words: 'expand…' },
  { ...READS, asLink: 'begins to show', sent: 'unknown', needsValue: true, words: 'modify…' },
  {
    ...READS,
    asLink: 'begins to show',
    sent: 'unknown',
    words: `
      display…, next…, prev…, last…, rss…, feed…, reply…, forward…, quote…, sort…, collapse…, lost…, forgot…, respond…, comment…
    `,
  },
  {
    ...READS,
    asLink: 'shows a part',
    sent: 'unknown',
    words: `
      config, data, metadata, content, body, file, original, thumbnail, thumb, image, photo, picture, avatar, icon,
      logo, cover, poster, xml, json, html, txt, text, parent, owner, author, thread, similar, related,
      timing, ip, price, stock, schema, state, lang
    `,
  },

  { ...READS, asLink: 'shows a part', sent: 'reads if said', words: 'csv, pdf' },

  { ...READS, words: 'fetch, discover, …lookup, …autocomplete, …autosuggest, …typeahead' },
  {
    ...READS,
    sent: 'reads if said',
    words: `
      more, is, has, can, completions, catchup, render, seen, connected, spell, headers, resources, translate, availability
    `,
  },
  {
    ...READS,
    sent: 'unknown',
    words: 'me, user, account, app, people, team, weather, mail, inbox, menu, news, staff, system, db',
  },
  { ...READS, sent: 'reads alone', words: 'changelog, free space, port test' },
  {
    ...READS,
    sent: 'drafts',
    words: `
      draft, drafts, savedraft, savedrafts, storedraft, updatedraft, autodraft, draftsave, autosave, autosaves,
      stash, stashedit, typing
    `,
  },
  {
    ...READS,
    sent: 'lives',
    words: '…heartbeat, …keepalive, keep alive, ping, pong, check feature supported, …version check',
  },
  {
    ...READS,
    sent: 'unknown',
    inMessage: 'listens',
    words: 'hello, connection, sub, unsub, phx, names, require',
  },
  { ...READS, sent: 'unknown', inMessage: 'signs in', words: 'auth, authenticate, signin' },
  { ...SHOWS, inMessage: 'signs in', words: 'login' },
  { ...READS, sent: 'polls', words: 'poll, status' },
  { ...READS, sent: 'checks', words: 'check, validate, validation, exists, unique, lint, calc' },
  { ...READS, asLink: 'shows a part', sent: 'checks', words: 'count' },

  {
    ...READS,
    asLink: 'does little',
    sent: 'lives',
    words: `
      mark read, mark as read, mark all read, mark all as read, mark unread, mark as unread, markread, unread
    `,
  },
  { ...READS, asLink: 'does little', sent: 'reads if said', words: 'read' },
  {
    ...READS,
    asLink: 'does little',
    sent: 'unknown',
    words: `
      logout, log out, logoff, log off, signout, sign out, watch, bookmark, favorite, favourite, cart,
      caddie, change theme
    `,
  },

  { ...READS, sent: 'counts', words: 'analytics, telemetry, beacon, rum, pageview, pageviews' },
  { ...READS, asLink: 'shows a part', sent: 'counts unanswered', words: 'stats' },
  {
    ...READS,
    sent: 'counts unanswered',
    words: `
      track, tracker, tracking, metrics, vitals, impressions, impression, event, events, logs, logging, collect,
      collector, statistics, hit, hits, counter, click, clicks, views, visit, visits, performance, monitoring,
      error, errors, gen, csp
    `,
  },
]

interface Entry {
  readonly word: string
  readonly deed: Deed
}

/** By what words are, hold, end in or begin with. */
const WHOLE: Entry[] = []
const PARTS: Entry[] = []
const ENDS: Entry[] = []
const STARTS: Entry[] = []

for (const { words, spoken, ...deed } of ROWS) {
  const own = spoken ? Object.values(LANGUAGES).map(({ commands }) => commands?.[spoken] ?? '') : []
  for (const phrase of phrasesOf([words, ...own].join())) {
    const entry = { word: phrase.replaceAll('…', ''), deed }
    const [isEnd, isStart] = [phrase.startsWith('…'), phrase.endsWith('…')]
    if (isEnd && isStart) PARTS.push(entry)
    else WHOLE.push(entry)
    if (isEnd && !isStart) ENDS.push(entry)
    if (isStart && !isEnd) STARTS.push(entry)
  }
}

/** What a word is known to do, or several that belong together, such as "mark as read". */
export const deedsOf = lookedUpOnce((word): readonly Deed[] => {
  const known = [
    ...WHOLE.filter(each => each.word === word),
    ...PARTS.filter(part => word.includes(part.word)),
  ]
  const found = known.length > 0 ? known : ENDS.filter(end => word.endsWith(end.word))
  return found.map(({ deed }) => deed)
})

/** Whether a word stands for adding something, or for the form for that. */
export function adds(word: string): boolean {
  return deedsOf(word).some(({ asLink }) => asLink === 'adds')
}

/** Whether an action that begins with a word only shows something: "nextnewest". */
export function beginsToShow(word: string): boolean {
  return STARTS.some(start => word.startsWith(start.word))
}

/** The words that do something of a kind, and the parts by which others do it. */
export function wordsThat(does: (deed: Deed) => boolean) {
  const [words = [], parts = []] = [WHOLE, PARTS].map(entries =>
    entries.filter(({ deed }) => does(deed)).map(({ word }) => word),
  )
  return { words, parts }
}
