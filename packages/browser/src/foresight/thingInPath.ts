import { labelOf } from '../consequence/fields.ts'
import { isAddress } from '../consequence/linkAddress.ts'
import { decoded, sameSite } from '../session/addresses.ts'
import type { PageReading } from '../session/PageReading.ts'
import { isSaidBy } from '../session/rowText.ts'
import { isField, isTab, type SnapshotElement, shownText, withoutIcons } from '../session/SnapshotElement.ts'
import { elementsIn, isDialog } from '../session/surroundings.ts'

/**
 * What a page belongs to that is only called "Create trigger": of the path above it, "choir » payments » Create trigger", the
 * last part that its address names, too. Without a path, it is what the address names and the page shows.
 */
export function thingInPath(title: string, { root, address }: PageReading): string {
  if (!URL.canParse(address)) return ''
  const { pathname, searchParams } = new URL(address)
  const named = [...searchParams.values(), ...pathname.split('/').map(decoded)]
  const isNamedIn = (text: string) => named.some(value => isSaidBy(text, value))
  const above = linkAbove(title, root, address)
  if (above) return above
  if (isNamedIn(title)) {
    // "Edit a mailbox" at "?table=mailbox&edit=ann@choir.example" only says of what kind it is.
    const isNamedByName = named.some(value => !KIND.test(value) && isSaidBy(title, value))
    return isNamedByName ? '' : (valuesShown(root, address).find(value => !KIND.test(value)) ?? '')
  }
  for (const element of [root, ...elementsIn(root)]) {
    const path = element.content.length >= MIN_PARTS && !isDialog(element) ? pathIn(element) : []
    if (path.length >= MIN_PARTS) return path.findLast(part => part !== title && isNamedIn(part)) ?? ''
  }
  return valuesShown(root, address).join(' » ')
}

const KIND = /^[a-z]+$/

/** "Data model", right before the title "Boats", leads to what that is a part of. */
function linkAbove(title: string, root: SnapshotElement, address: string): string {
  const heading = elementsIn(root).find(each => each.role === 'heading' && labelOf(each) === title)
  const beside = heading?.parent?.content ?? []
  const link = heading && beside[beside.indexOf(heading) - 1]
  if (typeof link !== 'object' || link.role !== 'link' || !link.url || !URL.canParse(link.url, address))
    return ''
  const [own, outer] = [new URL(address), new URL(link.url, address)]
  const isAbove = own.origin === outer.origin && own.pathname.startsWith(`${outer.pathname}/`)
  return isAbove && outer.pathname !== '/' && !isSaidBy(title, labelOf(link)) ? labelOf(link) : ''
}

/** What an address is about by its parameters, as far as the page shows it in so many words: "host=web-1&service=Disk". */
function valuesShown(root: SnapshotElement, address: string): readonly string[] {
  const values = namedIn(address)
  if (values.length === 0) return []
  const others = linksIn(root, address).map(namedIn)
  // All pages of a site may name the same company or language.
  const isOfSite = (value: string) => others.length > 0 && others.every(each => each.includes(value))
  const textsOf = ({ role, name, content }: SnapshotElement) =>
    role === 'option' || isField({ role })
      ? []
      : [name, ...content.filter(part => typeof part === 'string')].map(withoutBrackets)
  const texts = new Set([root, ...elementsIn(root)].flatMap(textsOf))
  return values.filter(value => texts.has(value) && !isOfSite(value))
}

/** The other pages of its site that a page leads to, but for its own tabs. */
function linksIn(root: SnapshotElement, address: string): readonly string[] {
  const urls = elementsIn(root).flatMap(each => (each.url && !isTab(each) ? each.url : []))
  const links = urls.filter(url => isAddress(url) && URL.canParse(url, address))
  return links.map(url => new URL(url, address).href).filter(url => url !== address && sameSite(url, address))
}

/** What the parameters of an address name in words. */
export function namedIn(address: string): readonly string[] {
  if (!URL.canParse(address)) return []
  return [...new Set(new URL(address).searchParams.values())].filter(value => /\p{L}/u.test(value))
}

/** What the paths in an address end with: "Ben Hill" in "/rights/Ben_Hill" or "?title=Rights/Ben_Hill". */
export function endsOf(address: string): readonly string[] {
  const path = URL.canParse(address) ? new URL(address).pathname : ''
  const ends = [decoded(path), ...namedIn(address)].flatMap(
    text => /\/([^/]*\p{L}[^/]*)$/u.exec(text)?.[1] ?? [],
  )
  return [...new Set(ends)].map(end => end.replaceAll('_', ' '))
}

/** "(office)" */
function withoutBrackets(text: string): string {
  return text.trim().replace(/^\((.*)\)$/, '$1')
}

const MIN_PARTS = 2
/** A page's path is short. */
const MAX_ELEMENTS = 30

/** The links of a path, which signs part from each other. */
function pathIn(element: SnapshotElement): readonly string[] {
  const path: string[] = []
  let isParted = true
  let count = 0
  for (const part of piecesIn(element)) {
    // Nobody writes in a path.
    if (++count > MAX_ELEMENTS || (typeof part !== 'string' && isField(part))) return []
    const text = typeof part === 'string' ? part : part.name || shownText(part)
    const rest = typeof part === 'string' ? withoutIcons(text).replace(SIGN, '') : text
    isParted ||= rest !== text
    if (!rest) continue
    // What follows a link within its part says more of it.
    if (isParted) path.push(rest)
    else if (path.length < MIN_PARTS) return []
    isParted = false
  }
  return path
}

const SIGN = /^\s*[»›→>/]\s*/u

function* piecesIn({ content }: SnapshotElement): Generator<string | SnapshotElement> {
  for (const part of content) {
    if (typeof part === 'string' || part.role === 'link' || isField(part)) yield part
    else yield* piecesIn(part)
  }
}
