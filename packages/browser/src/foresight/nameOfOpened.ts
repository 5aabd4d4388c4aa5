import { labelOf } from '../consequence/fields.ts'
import { QUOTED } from '../consequence/isHarmlessName.ts'
import { isId } from '../consequence/linkAddress.ts'
import type { OpenedThing } from '../session/OpenedThing.ts'
import { BETWEEN, isSaidBy, rowText } from '../session/rowText.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { partsIn } from '../session/surroundings.ts'
import { isTool } from './controls.ts'
import { thingOf } from './thingOf.ts'

/**
 * What a page was opened for that doesn't say it: as much of its row as tells it from the others, such as the day of one of
 * several bookings whose page only names the guest. A link in a text says in its own words what the page's title says.
 */
export function nameOfOpened({ opener, isForTicked }: OpenedThing, title: string): string {
  if (isForTicked) return ''
  const thing = isTool(opener) ? undefined : thingOf(opener)
  if (title && thing?.row?.role !== 'row') return ''
  const told = thing?.details[0]?.value.split(BETWEEN) ?? []
  const [first = '', ...others] = told
  // "2 · 2" may be the numbers of an order and of its customer.
  const more = others.find(piece => !isId(piece)) ?? others[0]
  const pieces = [first, ...(more ? [more] : [])]
  const quoted = (labelOf(opener).match(QUOTED) ?? []).map(name => name.slice(1, -1))
  const said = [...quoted, ...pieces].find(piece => isSaidBy(title, piece))
  if (!said || !thing?.row) return said ? '' : pieces.join(BETWEEN)
  // A code says nothing to those who know the order by its customer.
  const known = isId(said) ? pieces.filter(piece => piece !== said && /^\p{L}/u.test(piece)) : []
  const own = known.length > 0 ? known : onlyIn(thing.row, told, said)
  return own.length > 0 ? [title, ...own].join(BETWEEN) : ''
}

/** What tells a row from those that have the same name. Words tell more than a number. */
function onlyIn(row: SnapshotElement, told: readonly string[], name: string): readonly string[] {
  const beside = partsIn(row.parent).filter(part => part !== row)
  const texts = beside.map(other => (typeof other === 'string' ? [] : rowText(other).split(BETWEEN)))
  let alike = texts.filter(text => text.includes(name))
  const isNumber = (piece: string) => /^\d+$/.test(piece)
  return [...told.filter(piece => !isNumber(piece)), ...told.filter(isNumber)].filter(piece => {
    const left = alike.filter(text => text.includes(piece))
    const tells = left.length < alike.length
    alike = left
    return tells
  })
}

/** What a page is called, below what it belongs to. */
export function underneath(above: string, title: string): string {
  return isSaidBy(above, title) ? above : [above, title].filter(Boolean).join(' » ')
}
