import { decoded } from '../session/addresses.ts'
import { phrasesOf } from './phrases.ts'
import type { ConsequenceClass } from './verdict.ts'

// What the address of a link tells of what opening it does. A word of an address ends at any sign that is no letter, and
// before a capital letter.

/** Make an address act wherever they stand in a word of it. */
const GRAVE_PARTS: readonly (readonly [ConsequenceClass, readonly string[]])[] = [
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
const GRAVE_WORDS: typeof GRAVE_PARTS = [
  ['delete', phrasesOf('trash, untrash, spam, unspam, del, rm, prune, drop, wipe, clear, empty, cancel')],
  [
    'communicate',
    phrasesOf(`
    accept, decline, deny, close, reopen, lock, ban, unban, block, unblock, revert, reset, grant, promote, demote, untake,
    steal, fix, repair, resend, like, unlike, follow, unfollow, leave, unsubscribe, run, start, stop, restart, set, unset,
    active, inactive, generate, regenerate, rebuild, recount, sync, pin, unpin, unfeature, mark, unmark, dismiss,
    acknowledge, ignore, kick, mute, unmute, shutdown, reboot, kill, terminate, abort, void, unlink, detach, disconnect
    `),
  ],
]

/** Act as the value of a parameter. A path that ends so leads to a form: "/jobs/7/apply". */
const TOLD_WORDS: typeof GRAVE_PARTS = [
  ['purchase', phrasesOf('pay, buy, purchase, order')],
  [
    'communicate',
    phrasesOf(`
    take, claim, upgrade, vote, rate, join, subscribe, apply, save, refresh, reload, feature, renew, extend, redeem, book,
    reserve, sign, submit, finish, complete, increase, decrease, move, link, attach, connect, turn
    `),
  ],
]

const MAX_WORDS = 3
const MAX_PATH_WORDS = 2

/** A file that is run, such as "delete.php". */
const PROGRAM = /\.(?:php|aspx?|jsp|cgi|pl|cfm|do|action)$/i

/** In the names of parameters whose values are actions, and of those that are actions themselves. */
const ACTION_NAMES = setOf('actions, act, do, op, a, sa, cmd, task, step, method, mode, fn, submit')
const ACTING_NAMES = setOf(
  'del, delete, remove, trash, purge, install, uninstall, activate, deactivate, approve, publish',
)

const READING = phrasesOf(`
  show, view, list, index, edit, info, phpinfo, download, export, browse, preview, admin, new, compose
`)

/** Say of an action that it only shows something, or a form to fill in. */
const OPENING = new Set([...READING, ...phrasesOf('add, create, form, settings')])

/** So do these, alone or as the beginning of a word such as "nextnewest". */
const SHOWING = setOf(`
  profile, people, history, print, query, annotate, schema, template, global, normal, reader, refresh, expand, collapse,
  details, statement, sort, help, media
`)
const SHOWING_START = /^(?:show|view|list|edit|browse|display|search|find|get|next|prev|last|new|change)/

/** Sign out, mark as read or put into a cart. */
const SMALL = setOf(`
  logout, log out, logoff, log off, signout, sign out, read, markread, watch, bookmark, favorite, favourite,
  subscription, cart, caddie, change theme
`)

/** In the names of parameters by which a site knows that a link is its own: only links that act need them. */
const TOKEN_NAME =
  /nonce|crumb|csrf|xsrf|token|authenticity|signature|sess_?key|sec_?tok|post_?key|form_?key|auth_?key|security_?key|logout_?key|form_?build/i
/** Their values may be as long as a token, but name something. */
const NAMING = setOf('id, ids, sid, session, hash, version, ver, v, rev, file, search, q, query, term')
const FEED = /\b(?:rss|atom|feed|ics|ical)\b/i
const MIN_TOKEN = 24

/** What an address tells its site to do. */
export interface LinkAddress {
  /** The gravest that it asks for by name. */
  readonly grave: ConsequenceClass | undefined
  /** It signs out, marks as read or the like, and nothing else. */
  readonly isSmall: boolean
  /** It acts, as its site has to know that the link is its own. */
  readonly hasToken: boolean
  /** It shows something, or a form to fill in. */
  readonly opens: boolean
  /** It does something with one thing, and isn't known only to show it. */
  readonly isUnknown: boolean
}

type Parameter = readonly [name: string, value: string | undefined]
type Words = readonly string[]

/** Reads an address, which may hold the name of a link to it. */
export function readLinkAddress(url: string, isNamed: boolean): LinkAddress {
  const { path, parameters } = partsOf(url)
  const file = path.findLast(part => !isId(part)) ?? ''
  const name = wordsOf(file.replace(/\.\w+$/, ''))
  const maxWords = PROGRAM.test(file) ? 1 : /\.\w+$/.test(file) ? 0 : MAX_PATH_WORDS
  const isPrecise = path.some(isId) || parameters.some(([parameter]) => /id$/i.test(parameter))
  // "/files/delete-me/7" is called so, "/files/delete_file/7" does it.
  const isCalledSo = isNamed && !(isPrecise && file.includes('_'))
  const isTitle = isCalledSo || name.length > maxWords
  const told = parameters.flatMap(actionsIn)
  const actions = [...(isTitle ? [] : [name]), ...told]
  // "/join" leads to a form and "/mail/trash" to a folder; "/groups/7/join" does it.
  const precise = isPrecise ? actions : told
  const called = [name, ...actions, ...parameters.map(([parameter]) => wordsOf(parameter))]
  const gravePart = graveIn(actions, GRAVE_PARTS, (word, part) => word.includes(part))
  const short = (each: readonly Words[]) => each.filter(({ length }) => length <= MAX_WORDS)
  const isWord = (word: string, grave: string) => word === grave
  const grave =
    gravePart ?? graveIn(short(precise), GRAVE_WORDS, isWord) ?? graveIn(short(told), TOLD_WORDS, isWord)
  const isOpening = (words: Words) => words.some(word => OPENING.has(word))
  return {
    grave,
    isSmall:
      (!grave || (!gravePart && grave === 'communicate')) && called.some(words => SMALL.has(words.join(' '))),
    hasToken:
      !FEED.test(url) &&
      !told.flat().some(word => READING.includes(word)) &&
      parameters.some(parameter => isToken(parameter, told)),
    opens: isCalledSo || actions.some(isOpening),
    isUnknown: [
      ...(!isTitle && isId(path.at(-2) ?? '') ? [name] : []),
      // Beside "action=show", "task=mail" only says where.
      ...(!told.some(isOpening) && (path.some(isId) || parameters.some(namesOne)) ? told : []),
    ].some(words => words.join('').length > 1 && !words.some(isShowing)),
  }
}

function isShowing(word: string): boolean {
  return OPENING.has(word) || SHOWING.has(word) || SHOWING_START.test(word) || /(?:[^e]ed|[^s]s)$/.test(word)
}

function namesOne([name, value = '']: Parameter): boolean {
  return /ids?\W*$/i.test(name) && isId(value)
}

/** A number, or what else a site calls its things by. */
function isId(part: string): boolean {
  return /^\d+$|^(?=\D*\d)[\da-z]{8,}$|^[\da-f]{8}-[\da-f-]{27}$/i.test(part)
}

/** The gravest of the actions. What is only opened isn't grave, as in "new_order", nor is a state such as "approved". */
function graveIn(
  actions: readonly Words[],
  table: typeof GRAVE_PARTS,
  fits: (word: string, grave: string) => boolean,
): ConsequenceClass | undefined {
  const commands = actions.flatMap(words => {
    const opened = words.findIndex(word => OPENING.has(word))
    return words.slice(0, opened < 0 ? words.length : opened).filter(word => !word.endsWith('ed'))
  })
  return table.find(([, grave]) => grave.some(each => commands.some(word => fits(word, each))))?.[0]
}

function actionsIn([name, value]: Parameter): readonly Words[] {
  const words = wordsOf(name)
  const isAction = value === undefined || words.some(word => ACTING_NAMES.has(word))
  const holdsAction =
    value !== undefined && words.some(word => ACTION_NAMES.has(word) || word.endsWith('action'))
  return [...(isAction ? [words] : []), ...(holdsAction ? [wordsOf(value)] : [])]
}

/** What only looks like a token, as shops and search engines put into many links, counts beside an action. */
function isToken([name, value = '']: Parameter, actions: readonly Words[]): boolean {
  if (TOKEN_NAME.test(name)) return value !== ''
  const isLong = value.length >= MIN_TOKEN && /^(?=.*\d)(?=.*[a-z])[a-z\d]+$/i.test(value)
  return (
    isLong && actions.flat().some(word => word.length > 2) && !wordsOf(name).some(word => NAMING.has(word))
  )
}

function partsOf(url: string): { readonly path: Words; readonly parameters: readonly Parameter[] } {
  const base = 'https://page.invalid'
  if (!URL.canParse(url, base)) return { path: [], parameters: [] }
  const { pathname, search } = new URL(url, base)
  const parameters = search.split(/[?&;]/).filter(Boolean)
  return {
    path: pathname.split('/').filter(Boolean).map(decoded),
    parameters: parameters.map(parameter => {
      const [name = '', ...value] = parameter.split('=')
      return [decoded(name), value.length > 0 ? decoded(value.join('=')) : undefined]
    }),
  }
}

function wordsOf(text: string): Words {
  return text
    .replace(/(\p{Ll})(?=\p{Lu})/gu, '$1 ')
    .toLowerCase()
    .split(/[^\p{L}]+/u)
    .filter(Boolean)
}

function setOf(list: string): ReadonlySet<string> {
  return new Set(phrasesOf(list))
}
