import { isHarmlessName } from '../consequence/isHarmlessName.ts'
import {
  addressOf,
  holdsAction,
  isAddress,
  isId,
  type LinkAddress,
  wordsOf,
} from '../consequence/linkAddress.ts'
import { nameBesideSums } from '../session/nameBesideSums.ts'
import type { PageReading } from '../session/PageReading.ts'
import { type SnapshotElement, shownText, withoutIcons } from '../session/SnapshotElement.ts'
import { elementsIn } from '../session/surroundings.ts'

/**
 * What a page belongs to that its address tells by a number only, such as the computer whose sensors it lists: the one link
 * there that leads to that alone says its name.
 */
export function namedByLink({ root, address }: PageReading): string {
  const own = idsIn(addressOf(address))
  if (own.length === 0) return ''
  const links = elementsIn(root).flatMap(link => {
    if (link.role !== 'link' || !link.url || !isAddress(link.url)) return []
    return URL.canParse(link.url, address) ? [{ link, to: addressOf(new URL(link.url, address).href) }] : []
  })
  const isOwn = (id: string) => own.some(each => each.endsWith(id) || id.endsWith(each))
  const leading = links.filter(({ to }) => isAboutOneAlone(to) && idsIn(to).every(isOwn))
  // All pages of a site may name the same company.
  if (leading.length === links.length) return ''
  const names = new Set(leading.map(({ link }) => nameOf(link)).filter(name => !isHarmlessName(name)))
  const [name = '', ...more] = names
  return more.length === 0 && /\p{L}/u.test(name) ? name : ''
}

/** "hostid=7" and "filter_hostids[0]=7" name the same, and so do "/clubs/7" and what stands below it. */
function idsIn({ path, parameters }: LinkAddress): readonly string[] {
  const inPath = path.flatMap((part, index) => (isId(part) ? `/${path.slice(0, index + 1).join('/')}` : []))
  const asked = parameters.flatMap(([name, value = '']) => {
    const kind = wordsOf(name).join('').replace(/s$/, '')
    // "id" alone names a thing of the kind that its page is for.
    const of = kind === 'id' ? `/${path.join('/')}?` : ''
    return kind.endsWith('id') && isId(value) ? `${of}${kind}=${value}` : []
  })
  return [...inPath, ...asked]
}

/** Whether an address leads to one thing, and not to what belongs to it. */
function isAboutOneAlone(address: LinkAddress): boolean {
  const { path, parameters } = address
  const ids = idsIn(address)
  const others = parameters.filter(each => !holdsAction(each))
  const isPath = isId(path.at(-1) ?? '')
  return (
    ids.length > 0 && others.length === ids.length - path.filter(isId).length && (isPath || others.length > 0)
  )
}

function nameOf(link: SnapshotElement): string {
  return withoutIcons(nameBesideSums(link) || shownText(link))
}
