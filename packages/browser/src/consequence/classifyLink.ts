import { decoded } from '../session/addresses.ts'
import { withoutIcons } from '../session/ariaSnapshot.ts'
import { isHarmlessName } from './isHarmlessName.ts'
import { actionNamesIn, areAboutOne, bringsToken, readLinkAddress } from './linkAddress.ts'
import { normalizeLabel } from './phrases.ts'
import { type ConsequenceVerdict, firstIn, HARMLESS, mostSevere, UNSURE, verdictOf } from './verdict.ts'
import { LINK_ACTIONS, LINK_VOCABULARY } from './words/index.ts'

/** A link that leads to an address. */
export interface AddressedLink {
  readonly url: string
  readonly labels: readonly string[]
}

export interface LinkOnPage extends AddressedLink {
  /** When it is pressed, its page's code sends something, or asks the user first. */
  readonly isSentOrAsked: boolean
  /** The page's other links. */
  readonly others: readonly AddressedLink[]
}

/** Commands are short. */
const MAX_WORDS = 3

/**
 * What following a link is likely to cause. Nearly all of them only open something, so one asks only when its address,
 * its page's code or its name gives it away.
 */
export function classifyLink(link: LinkOnPage): ConsequenceVerdict {
  const { url, labels, others } = link
  const titles = others.filter(other => other.url === url).flatMap(other => other.labels)
  const isNamed = [...labels, ...titles].some(label => isNameIn(url, label))
  const address = readLinkAddress(url, isNamed)
  const names = labels.map(label => normalizeLabel(withoutIcons(label)))
  const tokens = tokensAmong(others)
  // Where every address tells an action, most are pages, and those that act bring a token.
  const isPage = tokens === 'some' && isToldByMost(url, others)
  const isGrave = address.grave !== undefined && !(address.isVague && isPage)
  const isTold = address.hasToken && tokens !== 'most'
  const isUnknown =
    address.isUnknown &&
    !isPage &&
    !(names.length > 0 && names.every(isPlainlyHarmless)) &&
    !others.some(other => isAlike(other, link, withoutNumbers) && !areAboutOne(url, other.url))
  const isActing = link.isSentOrAsked || isTold || isGrave || isUnknown
  if (!address.isSmall && isActing) {
    const asked = address.grave ? [verdictOf(address.grave)] : []
    return mostSevere([UNSURE, ...asked, ...names.flatMap(name => firstIn(LINK_VOCABULARY, name))])
  }

  if (address.opens) return HARMLESS
  const commands = names.filter(name => name.split(' ').length <= MAX_WORDS && !isHarmlessName(name))
  const announced = mostSevere(
    commands.flatMap(name => [...firstIn(LINK_ACTIONS, name), ...firstIn(LINK_VOCABULARY, name)]),
  )
  return announced === HARMLESS || others.some(other => isAlike(other, link, withoutEnd))
    ? HARMLESS
    : announced
}

const MIN_LINKS = 10
const MOST = 0.8

/**
 * Which of a page's links bring a token. Where some do, they are those that act, such as the one that signs out, and others
 * only open something. Where most do, it tells nothing.
 */
function tokensAmong(links: readonly AddressedLink[]): 'none' | 'some' | 'most' {
  const count = links.filter(({ url }) => bringsToken(url)).length
  if (count === 0) return 'none'
  return links.length >= MIN_LINKS && count > MOST * links.length ? 'most' : 'some'
}

/** Whether most of a page's addresses tell an action in the same way as this one. */
function isToldByMost(url: string, others: readonly AddressedLink[]): boolean {
  const names = actionNamesIn(url)
  const alike = others.filter(other => actionNamesIn(other.url).some(name => names.includes(name)))
  return others.length >= MIN_LINKS && alike.length > others.length / 2
}

/** "Choose as cover photo" may begin like what only chooses. */
function isPlainlyHarmless(name: string): boolean {
  return name.split(' ').length < MAX_WORDS && isHarmlessName(name)
}

/** What an address names, it doesn't do: "Buy local" at "/buy-local/". */
function isNameIn(url: string, label: string): boolean {
  const name = plain(label)
  return name.includes(' ') && ` ${plain(decoded(url))} `.includes(` ${name} `)
}

function plain(text: string): string {
  return normalizeLabel(text)
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
}

/** Titles of one kind stand at addresses of one kind. */
function isAlike(a: AddressedLink, b: AddressedLink, kindOf: (url: string) => string): boolean {
  return kindOf(a.url) === kindOf(b.url) && !a.labels.some(label => b.labels.includes(label))
}

function withoutNumbers(url: string): string {
  return url.replace(/\d+/g, '0')
}

function withoutEnd(url: string): string {
  return withoutNumbers(url).replace(/[^/=]*$/, '')
}
