import { labelOf } from '../consequence/fields.ts'
import { rowAround } from '../session/rows.ts'
import { BETWEEN, rowText } from '../session/rowText.ts'
import { type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsIn } from '../session/surroundings.ts'
import { readingColumns } from './columnAbove.ts'
import { type Details, detail } from './detail.ts'
import type { Scene } from './Scene.ts'
import { isDataCell } from './tablePlace.ts'
import { isThing } from './thingOf.ts'

const FEW = 4

/**
 * What a command takes the place of that names a column of the thing it is for, such as "Set budgets to zero" in the menu of January:
 * the sums below "January · Budgeted".
 */
export function columnFor({ asked, reading, led, part }: Scene): Details {
  const { pressed, opening } = asked
  // An open menu may hide all that it lies over.
  const { root } = opening?.press.reading ?? reading
  const thing = part.row ? undefined : led.find(isThing)
  const names =
    labelOf(pressed)
      .toLowerCase()
      .match(/\p{L}{4,}/gu) ?? []
  const stems = names.map(name => name.replace(/s$/, ''))
  if (!thing || stems.length === 0) return []
  const columnOf = readingColumns()
  const found = elementsIn(root).flatMap(cell => {
    const sum = isDataCell(cell) ? shownText(cell) || cell.name : ''
    if (!/[1-9]/.test(sum)) return []
    const [group, column = '', ...more] = columnOf(cell).split(BETWEEN)
    const isNamed = stems.some(stem => column.toLowerCase().startsWith(stem))
    return group === thing.value && isNamed && more.length === 0
      ? [{ cell, kind: kindOf(cell), column, sum }]
      : []
  })
  // Rows that add up others are made in another way.
  const kinds = found.map(({ kind }) => kind)
  const countOf = (kind: string) => kinds.filter(each => each === kind).length
  const [usual] = [...new Set(kinds)].toSorted((one, other) => countOf(other) - countOf(one))
  const rows = found.filter(({ kind }) => kind === usual)
  const most = rows.length > FEW + 1 ? FEW : rows.length
  const told = rows.slice(0, most).map(({ cell, sum }) => {
    const row = rowAround(cell)
    return [row ? rowText(row, cell) : '', sum].filter(Boolean).join(' ')
  })
  const more = rows.length > most ? [`and ${rows.length - most} more`] : []
  return detail(`${rows[0]?.column} so far`, [...told, ...more].join(BETWEEN))
}

function kindOf({ parent }: SnapshotElement): string {
  return (parent?.content ?? []).map(part => (typeof part === 'string' ? '' : part.role)).join()
}
