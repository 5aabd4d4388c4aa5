import { decoded } from '../session/addresses.ts'
import { phrasesOf } from './phrases.ts'

/** An address in its parts. */
export interface LinkAddress {
  readonly path: Words
  readonly parameters: readonly Parameter[]
}

export type Parameter = readonly [name: string, value: string | undefined]
export type Words = readonly string[]

/** A file that is run, such as "delete.php". */
export const PROGRAM = /\.(?:php|aspx?|jsp|cgi|pl|cfm|do|action)$/i

/** Begins the addresses that are for a page's code, and says nothing of what they are for: "/api/v1". */
export const ROOT = /^(?:api|rest|ajax|v\d+)$/i

/** A part of a page that lies over it. */
export const DIALOG = /^(?:dialog|dlg|popup|modal)$/

/** What pages are made of. */
export const PAGE_FILE =
  /\.(?:css|m?js|json|map|svg|png|jpe?g|gif|webp|avif|ico|bmp|woff2?|[ot]tf|eot|mp[34]|m4a|webm|og[gv]|wav|vtt)$/i

/** In the names of parameters whose values are actions, and of those that are actions themselves. */
export const ACTION_NAMES: ReadonlySet<string> = new Set(
  phrasesOf(`
    actions, act, do, op, a, sa, call, cmd, cmnd, turn, command, task, step, method, mode, fn, func, submit,
    aktion, accion, azione, acao, actie, akcja
  `),
)
/** In the names of parameters that tell how something is shown, or which thing it is: "task_id=7". */
const MANNERS: ReadonlySet<string> = new Set(['mode', 'step', 'id', 'ids'])

/** In the names of parameters that tell only which part of a list is shown, and how: "_search=1". */
export const ARRANGING: ReadonlySet<string> = new Set(
  phrasesOf('search, q, query, filter, sort, page, limit, offset, cursor, refresh, lang, language, locale'),
)

/** In the names of parameters by which a site knows that a link is its own: only links that act need them. */
export const TOKEN_NAME =
  /nonce|crumb|csrf|xsrf|token|authenticity|signature|sess_?key|sec_?tok|post_?key|form_?key|auth_?key|security_?key|logout_?key|form_?build/i

/**
 * How a page's code sets something by asking for an address, as small devices have it, whatever that thing is called. Only they
 * number their parts from 0, and a box that is ticked to filter by says "on" in small letters.
 */
export const SETTING = new RegExp(
  [
    // "/rpc/Cover.GoToPosition", "/win&T=1" and "/light/0?brightness=50".
    /\/rpc\/\w/,
    /^[^?]*&\w+=\w/,
    /[a-z]\/0\?/,
    // "/roller/1?go=open" and "/outlet?1=ON".
    /\/\d+\?(?:.*&)?\w+=(?:on|off|open|close|stop|up|down)\b/,
    /=(?:ON|OFF)\b/,
    // "/control?var=size&val=8", "?newstate=1" and "?param=setpoint".
    /[?&](?:val(?:ue)?|new\w*(?:[vV]alue|[sS]tate))=-?\d/,
    /=set(?!s\b|tings?\b|up\b)[a-z]/,
  ]
    .map(({ source }) => source)
    .join('|'),
)

const MIN_TOKEN = 8

/** Behind it, a program that is a single page tells where in it a link leads: "#/customers/7". */
const ROUTE = /^#!?(?=\/)/

/** Whether a link leads somewhere by an address of its own, and not to the page's code. */
export function isAddress(url: string): boolean {
  return ROUTE.test(url) || !/^\s*(?:$|#|javascript:)/i.test(url)
}

export function addressOf(url: string): LinkAddress {
  const base = 'https://page.invalid'
  if (!URL.canParse(url, base)) return { path: [], parameters: [] }
  const { pathname, search, hash } = new URL(url, base)
  // As "#office/model/party/7;name=Parties" does, too.
  const isRoute = /^#!?[\w.-]*\//.test(hash)
  const [route = '', asked = ''] = isRoute ? hash.replace(/^#!?\/?/, '/').split(/[?;](.*)/s) : []
  const parameters = `${search}&${asked}`.split(/[?&;]/).filter(Boolean)
  return {
    path: `${pathname}${route}`.split('/').filter(Boolean).map(decoded),
    parameters: parameters.map(parameter => {
      const [name = '', ...value] = parameter.split('=')
      return [decoded(name), value.length > 0 ? decoded(value.join('=')) : undefined]
    }),
  }
}

/** Whether an address brings what its site knows its own links by. */
export function bringsToken({ parameters }: LinkAddress): boolean {
  return parameters.some(isToken)
}

/** An address without what a page's code adds to it: that it is the site's own, how it wants the answer, and that it wants it anew. */
export function withoutAdded(url: string): string {
  const address = new URL(url)
  const kept = [...address.searchParams].filter(each => !isAdded(each))
  return `${address.origin}${address.pathname}?${new URLSearchParams(kept)}`
}

/** Whether a page's code adds a parameter to all that it asks for: "ajax_request=true". */
export function isAdded(each: Parameter): boolean {
  return isToken(each) || /ajax|xhr|^_\w*$/i.test(each[0])
}

/** Whether a parameter holds where in its program an address leads: "route=/table/search". */
export function isRoute([, value = '']: Parameter): boolean {
  return /^(?:\/[\w-]+)+$/.test(value)
}

/** The parameters of an address that don't say what to do. */
export function besideActions({ parameters }: LinkAddress): readonly string[] {
  return parameters.filter(each => !holdsAction(each)).map(String)
}

/** Whether an address tells what to do by one of these parameters. */
export function tellsBy({ parameters }: LinkAddress, names: ReadonlySet<string>): boolean {
  return parameters.some(each => holdsAction(each) && names.has(each[0]))
}

/** Whether two addresses name the same things by their numbers, as those do that set a state: "id=7&status=3". */
export function areAboutSame(a: LinkAddress, b: LinkAddress): boolean {
  // What has letters, too, may name the visit.
  const thingsIn = ({ parameters }: LinkAddress) =>
    parameters.filter(each => namesOne(each) && !/\D/.test(each[1] ?? '')).join('&')
  const things = thingsIn(a)
  return things !== '' && things === thingsIn(b)
}

/** Whether two addresses have equally many parts, as those in the rows of a list do. */
export function areBuiltAlike(a: LinkAddress, b: LinkAddress): boolean {
  return a.path.length === b.path.length && a.parameters.length === b.parameters.length
}

/** Whether two addresses differ at most in the part of the page that they lead to. */
export function isSame(a: LinkAddress, b: LinkAddress): boolean {
  return a.path.join('/') === b.path.join('/') && a.parameters.join('&') === b.parameters.join('&')
}

/** Whether there is anything that an address could do something with. */
export function isAboutThing({ path, parameters }: LinkAddress): boolean {
  const isThing = (each: Parameter) =>
    !holdsAction(each) && /\d/.test(each[1] ?? '') && !wordsOf(each[0]).some(word => ARRANGING.has(word))
  return path.some(isId) || parameters.some(isThing)
}

export function isFile(part: string): boolean {
  return /\.\w+$/.test(part) && !PROGRAM.test(part)
}

/** "mode=threaded" says how something is shown, and "task=7f3a" which one; "cmd_typ=14" and "cmd=GPIO,12,1" are commands. */
export function holdsAction([name, value = '']: Parameter): boolean {
  return (
    (/^\d{1,3}\W*$/.test(value) || !/\d/.test(value) || /^\p{L}+\d*[\s,:]/u.test(value)) &&
    isActionName(name) &&
    !wordsOf(name).some(word => MANNERS.has(word))
  )
}

/** Whether a parameter is called as those that tell a program what to do. */
export function isActionName(name: string): boolean {
  return wordsOf(name).some(word => ACTION_NAMES.has(word) || /(?:action|cmd)$/.test(word))
}

/** Whether a parameter tells by what a list is sorted: "order_by=date". */
export function isSorting([name]: Parameter): boolean {
  return /^(?:sort|order)(?:_?by)?$/.test(name)
}

/** Whether a parameter switches on what it is called: "preview=1". */
export function isSetOn([, value = '']: Parameter): boolean {
  return /^(?:1|true|on|y|yes)$/i.test(value)
}

export function isAboutOne({ path, parameters }: LinkAddress): boolean {
  return path.some(isId) || parameters.some(namesOne)
}

/** "album_id=7", "id_album=7", or "task=pSHPRbhBZvzq4YXVwnQTZdA". */
function namesOne([name, value = '']: Parameter): boolean {
  return (/^id_|id(?:s|x)?\W*$/i.test(name) && isId(value)) || /^(?=.*\d)(?=.*[a-z])[\w-]{16,}$/i.test(value)
}

/** A number, or what else a site calls its things by. */
export function isId(part: string): boolean {
  return /^\d+$|^(?=\D*\d)[\da-z]{8,}$|^[\da-f]{8}-[\da-f-]{27}$/i.test(part)
}

/** No word and no number: "my_post_key=a269c9a5441a". */
export function isToken([name, value = '']: Parameter): boolean {
  return TOKEN_NAME.test(name) && value.length >= MIN_TOKEN && /\d/.test(value) && /[a-z]/i.test(value)
}

/** Also runs in the automation server, and gets there as its own source text. */
export function wordsOf(text: string): Words {
  return text
    .normalize('NFD')
    .replace(/\p{M}+/gu, '')
    .replace(/(\p{Ll})(?=\p{Lu})/gu, '$1 ')
    .toLowerCase()
    .replaceAll('ς', 'σ')
    .split(/[^\p{L}]+/u)
    .filter(Boolean)
}
