import { decoded } from '../session/addresses.ts'
import { countEach } from '../session/countEach.ts'
import { withoutIcons } from '../session/SnapshotElement.ts'
import {
  isAlsoName,
  isCommandWord,
  knownActionPlaces,
  meaningOf,
  namesAlone,
  unknownActionIn,
} from './addressMeaning.ts'
import { announcedIn } from './classifyButton.ts'
import { isHarmlessName } from './isHarmlessName.ts'
import {
  addressOf,
  areAboutSame,
  areBuiltAlike,
  besideActions,
  bringsToken,
  holdsAction,
  isAboutThing,
  isSame,
  type LinkAddress,
  type Parameter,
  tellsBy,
} from './linkAddress.ts'
import { normalizeLabel, plainWords } from './phrases.ts'
import { type ConsequenceVerdict, firstIn, HARMLESS, mostSevere, OPEN, UNSURE, verdictOf } from './verdict.ts'
import { LINK_ACTIONS, LINK_VOCABULARY } from './words/index.ts'

/** A link that leads to an address. */
export interface AddressedLink {
  readonly url: string
  readonly labels: readonly string[]
}

export interface PressedLink extends AddressedLink {
  /** Its page's code sends something, or asks the user first. */
  readonly isSentOrAsked?: boolean
  /** It stands in the head of a table, where links sort. */
  readonly isInHeader?: boolean
}

/** All links of a page, read once for every decision on it. */
export interface PageLinks {
  readonly links: readonly (AddressedLink & TellingAddress & { readonly action: string })[]
  /** What stands in most of their addresses beside what to do, and so tells nothing of a single one. */
  readonly common: ReadonlySet<string>
  /** The names of the parameters that most of them have. */
  readonly leading: ReadonlySet<string>
  /**
   * The parameters by which most of them lead to a page of their program, if some links also bring what their site knows them
   * by. Then those that act do.
   */
  readonly routes: ReadonlySet<string>
  /** What stands around known actions. Other words there are actions, too: "zap" in "/quotes/zap/7" beside "/quotes/edit/7". */
  readonly actionPlaces: ReadonlySet<string>
}

interface TellingAddress {
  readonly whole: LinkAddress
  /** Without what most addresses of the page hold. */
  readonly address: LinkAddress
}

export function urlsOf({ links }: PageLinks): readonly string[] {
  return links.map(({ url }) => url)
}

const MIN_LINKS = 10
/** No site takes longer ones. */
const MAX_ADDRESS = 10_000

export function readLinks(given: readonly AddressedLink[]): PageLinks {
  const addresses = given.map(({ url }) => addressOf(url.slice(0, MAX_ADDRESS)))
  const inMost = (partsOf: (address: LinkAddress) => readonly string[]): ReadonlySet<string> => {
    const counts = countEach(addresses.map(partsOf))
    const isMost = (count: number) => given.length >= MIN_LINKS && count > given.length / 2
    return new Set([...counts].filter(([, count]) => isMost(count)).map(([part]) => part))
  }
  const common = inMost(address => besideActions(address))
  const telling = addresses.map(address => without(common, address))
  const actionPlaces = knownActionPlaces(telling)
  const links = given.map((link, index) => {
    const address = telling[index] ?? NOWHERE
    return {
      ...link,
      whole: addresses[index] ?? NOWHERE,
      address,
      action: unknownActionIn(address, actionPlaces),
    }
  })
  const leading = inMost(({ parameters }) => parameters.map(([name]) => name))
  const haveTokens = links.some(({ address }) => bringsToken(address))
  return {
    links,
    common,
    actionPlaces,
    leading,
    routes: haveTokens ? leading : new Set(),
  }
}

const NOWHERE: LinkAddress = { path: [], parameters: [] }
const NO_LINKS = readLinks([])

function without(common: ReadonlySet<string>, { path, parameters }: LinkAddress): LinkAddress {
  return { path, parameters: parameters.filter(each => !common.has(String(each))) }
}

/** Commands are short. */
const MAX_WORDS = 3

/**
 * What following a link is likely to cause. Nearly all of them only open something. One asks when its address does what isn't
 * known to be harmless, or when its page's code or its name gives it away.
 */
export function classifyLink(link: PressedLink, page: PageLinks = NO_LINKS): ConsequenceVerdict {
  const { url, labels, isSentOrAsked = false, isInHeader = false } = link
  if (url.length > MAX_ADDRESS) return UNSURE
  const titles = page.links.filter(other => other.url === url).flatMap(other => other.labels)
  const isNamed = [...labels, ...titles].some(label => isNameIn(url, label))
  const whole = addressOf(url)
  const { grave, isSmall, hasToken, opens } = meaningOf(whole, isNamed)
  const address = without(page.common, whole)
  const names = labels.map(label => normalizeLabel(withoutIcons(label)))
  const isActing =
    isSentOrAsked ||
    grave ||
    (!isInHeader && ((hasToken && bringsToken(address)) || isUnknown({ whole, address }, link, names, page)))
  if (isActing && !isSmall) {
    const asked = grave ? [grave] : []
    // What stands behind "#" stays in the page. Whatever its code makes of that can wait for the user.
    const unsure = url.startsWith('#') && !isSentOrAsked ? OPEN : UNSURE
    return mostSevere([unsure, ...asked, ...names.flatMap(name => firstIn(LINK_VOCABULARY, name))])
  }

  if (opens) return HARMLESS
  const commands = names.filter(name => name.split(' ').length <= MAX_WORDS && !isHarmlessName(name))
  const announced = mostSevere(
    commands.flatMap(name => [
      ...(LINK_ACTIONS(name) ? [verdictOf('communicate'), ...announcedIn(name)] : []),
      ...firstIn(LINK_VOCABULARY, name),
    ]),
  )
  const kind = withoutEnd(url)
  // At the same address, they are commands that only the page's code tells apart.
  const isOfKind = (other: AddressedLink) => other.url !== url && withoutEnd(other.url) === kind
  const isTitle = page.links.some(other => isOfKind(other) && !areNamedAlike(link, other))
  return isTitle ? HARMLESS : announced
}

/** Whether an address does something that neither its words nor the page's other links show to be harmless. */
function isUnknown(
  told: TellingAddress,
  link: AddressedLink,
  names: readonly string[],
  { links, leading, routes, actionPlaces }: PageLinks,
): boolean {
  const { address } = told
  const action = unknownActionIn(address, actionPlaces)
  if (!action || tellsBy(address, routes) || (names.length > 0 && names.every(isPlainlyHarmless)))
    return false
  const alike = links.filter(other => other.action === action && !isSame(other.address, address))
  const isRepeated = alike.some(other => areNamedAlike(link, other))
  // On the page of a ticket, most links hold its number, and one of them closes it. In a program whose pages are all called by
  // the same parameter, such a number says nothing.
  const isPage = tellsBy(address, leading)
  const isAbout = (each: TellingAddress) => isAboutThing(isPage ? each.address : each.whole)
  if (!isAbout(told)) {
    // Without a thing to do it with, "action=users" is a page of its program, unless each row of a list offers the same.
    const isInRows = isRepeated && alike.every(other => areBuiltAlike(other.address, address))
    const isDoing = (name: string) => isCommandWord(name.split(' ')[0] ?? '') && !isAlsoName(name)
    return isInRows || names.some(name => isDoing(name) && !isFolder(name, address))
  }
  if (alike.some(other => !isAbout(other))) return false
  // What is done with several things under one name is a command. Under several names, these are titles.
  return (
    isRepeated || alike.every(({ labels, whole }) => labels.length === 0 || areAboutSame(told.whole, whole))
  )
}

/** Whether a link is called as the place that it leads to, such as the mails in "?box=Trash". */
function isFolder(name: string, { parameters }: LinkAddress): boolean {
  const isValue = ([, value = '']: Parameter) => normalizeLabel(value) === name
  return namesAlone(name) && parameters.some(each => !holdsAction(each) && isValue(each))
}

/** "Move “Hello” to the bin" and "Move “Goodbye” to the bin" name the same command, and icons name none. */
function areNamedAlike(a: AddressedLink, b: AddressedLink): boolean {
  const areIcons = a.labels.length === 0 && b.labels.length === 0
  return areIcons || a.labels.some(one => b.labels.some(other => shareAnEnd(one, other)))
}

function shareAnEnd(a: string, b: string): boolean {
  const [one, other] = [a, b].map(label => normalizeLabel(label).split(' '))
  return one?.[0] === other?.[0] || one?.at(-1) === other?.at(-1)
}

/** "Choose as cover photo" may begin like what only chooses. */
function isPlainlyHarmless(name: string): boolean {
  return name.split(' ').length < MAX_WORDS && isHarmlessName(name)
}

/** What an address names, it doesn't do: "Buy local" at "/buy-local/". */
function isNameIn(url: string, label: string): boolean {
  const name = plainWords(label)
  return name.includes(' ') && ` ${plainWords(decoded(url))} `.includes(` ${name} `)
}

/** Titles of one kind stand at addresses of one kind. */
function withoutEnd(url: string): string {
  return url.replace(/\d+/g, '0').replace(/[^/=]*$/, '')
}
