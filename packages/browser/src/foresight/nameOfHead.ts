import { labelOf } from '../consequence/fields.ts'
import { nameBesideSums } from '../session/nameBesideSums.ts'
import { BETWEEN } from '../session/rowText.ts'
import { type SnapshotElement, withoutIcons } from '../session/SnapshotElement.ts'
import { elementsIn, pageAround } from '../session/surroundings.ts'
import { nameWithoutIcons } from './nameWithoutIcons.ts'

/**
 * What a folded part of a page is called. Its head may say more than the name, such as "Up to Date" of several folders: then
 * it begins with what no other says.
 */
export function nameOfHead(element: SnapshotElement): string {
  const [heading, ...more] = elementsIn(element).filter(({ role }) => role === 'heading')
  // What else a card shows may change at any time.
  if (heading?.name && more.length === 0 && heading.name !== labelOf(element)) return heading.name
  // A balance beside it goes up and down.
  const withoutSums = nameBesideSums(element)
  const name = withoutSums === labelOf(element) ? nameWithoutIcons(element) : withoutSums
  const pieces = piecesOf(element)
  if (pieces.length < 2 || pieces.join(' ') !== name) return name
  const isAlike = (each: SnapshotElement) => each.role === element.role && each !== element
  const others = elementsIn(pageAround(element)).filter(isAlike).map(piecesOf)
  const heads = [pieces, ...others.filter(({ length }) => length === pieces.length)]
  const isOwn = (_: string, index: number) => new Set(heads.map(head => head[index])).size === heads.length
  const own = pieces.filter(isOwn)
  return own.length > 0 && own.length < pieces.length
    ? [...own, ...pieces.filter(piece => !own.includes(piece))].join(BETWEEN)
    : name
}

function piecesOf(element: SnapshotElement): readonly string[] {
  return [element, ...elementsIn(element)]
    .flatMap(({ content }) => content)
    .flatMap(part => (typeof part === 'string' && /\p{L}/u.test(part) ? withoutIcons(part) : []))
}
