import type { PageState } from '../session/BrowserSession.ts'
import { isAction, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn } from '../session/surroundings.ts'
import type { SentRequest } from '../trial/SentRequest.ts'
import { meaningOf } from './addressMeaning.ts'
import { linksOn } from './classifyActivation.ts'
import { labelOf } from './fields.ts'
import { isHarmlessCommand, mayWrite } from './isHarmlessCommand.ts'
import { isHarmlessName } from './isHarmlessName.ts'
import {
  DIALOG,
  holdsAction,
  isAdded,
  isRoute,
  isSetOn,
  isSorting,
  type Parameter,
  PROGRAM,
  type Words,
  withoutAdded,
  wordsOf,
} from './linkAddress.ts'
import type { RequestSaying } from './toldCommands.ts'

type Shown = Extract<PageState, { readonly kind: 'page' }>

/**
 * Whether a press only has its page shown in another way: "Refresh" sends a form that brings nothing to where the page is, "Show only
 * new ones" says so there, if that is also told by what to sort, and a link that leads to the page itself brings how to show it.
 */
export function showsAnew(
  saying: RequestSaying,
  { url }: SentRequest,
  page: PageState,
  pressed = '',
): boolean {
  const { brought, isForm } = saying
  if (!isForm || page.kind !== 'page') return false
  const told = brought.filter(each => each[1] !== '' && !isAdded(each))
  const words = wordsOf(pressed)
  if (isOfOwnLink(saying, url, page, pressed)) return true
  if (withoutAdded(url) !== withoutAdded(page.url)) return false
  if (showsColumns(told, url, page, words)) return true
  const isRefresh = isHarmlessCommand(words, {})
  if (told.length === 0 && isRefresh) return true
  const isShown = ([name, value = '']: Parameter) => /^show[A-Z_]\w*$/.test(name) && /^(?:on|1)$/.test(value)
  const isSorted = brought.some(([name]) => /^sort(?:_|$)/.test(name))
  return isSorted && (isRefresh || words[0] === 'show') && told.every(isShown)
}

/**
 * Whether code sends as a form what a link of an old program brings that leads to where its page is, or to a dialog there, and neither
 * the link nor that says anything to be done.
 */
function isOfOwnLink(
  { addresses, route }: RequestSaying,
  url: string,
  page: Shown,
  pressed: string,
): boolean {
  const here = programAt(page.url, page.url)
  const asked = programAt(url, page.url)
  const all = page.reading ? elementsIn(page.reading.root) : []
  const links = all.filter(each => isAction(each) && labelOf(each) === pressed)
  const leadsToDialog = ({ url: link }: SnapshotElement) =>
    /^#/.test(link ?? '') && DIALOG.test(wordsOf(link ?? '').at(-1) ?? '')
  const leadsHere = (link: SnapshotElement) =>
    programAt(link.url ?? '#', page.url) === here &&
    !link.url?.startsWith('#') &&
    (isHarmlessName(pressed) || isInHead(link))
  const isSaid = (each: Parameter) => !isRoute(each) && holdsAction(each)
  return (
    here !== undefined &&
    links.length > 0 &&
    (links.every(leadsHere)
      ? asked === here
      : links.every(leadsToDialog) && asked?.startsWith(`${here}/`) === true) &&
    !wordsOf(pressed).some(mayWrite) &&
    ![{ path: route, parameters: [] }, ...addresses].some(
      address => address.parameters.some(isSaid) || meaningOf(address, false).grave,
    )
  )
}

function isInHead(link: SnapshotElement): boolean {
  return elementsAround(link).some(({ role }) => role === 'columnheader')
}

/**
 * Whether "Enable statistics" only has a list show more of each thing: the links that sort that list bring the same switch along,
 * "statistics=0&sort_by=name", so that it is told anew each time and kept nowhere.
 */
function showsColumns(
  told: readonly Parameter[],
  url: string,
  page: Shown,
  [first = '', ...things]: Words,
): boolean {
  const [switched = ['', ''], ...more] = told
  const [name] = switched
  const links = page.reading ? linksOn(page.reading.root).links : []
  const sorting = links.filter(({ whole }) => whole.parameters.some(isSorting))
  const isOfList = ({ url: link, whole }: (typeof links)[number]) =>
    programAt(link, page.url) === programAt(url, page.url) &&
    whole.parameters.some(each => each[0] === name && each[1] === '0')
  return (
    more.length === 0 &&
    programAt(url, page.url) !== undefined &&
    isSetOn(switched) &&
    /^(?:show|enable)$/.test(first) &&
    things.join('_') === name &&
    sorting.length > 1 &&
    sorting.every(isOfList)
  )
}

/** Which part of a program an address leads to, whatever that is told: it takes a form and a link alike. */
function programAt(url: string, base: string): string | undefined {
  const { origin = '', pathname = '', searchParams = [] } = URL.parse(url, base) ?? {}
  const route = [...searchParams].filter(isRoute).map(([, value]) => value)
  return PROGRAM.test(pathname) ? [origin, pathname, ...route].join(' ') : undefined
}
