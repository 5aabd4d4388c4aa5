import { labelOf } from '../consequence/fields.ts'
import type { PageReading } from '../session/PageReading.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsIn } from '../session/surroundings.ts'
import { type Details, detail } from './detail.ts'
import { optionsIn } from './fieldContent.ts'

/** What was moved from one list of a form into another since the page showed them, as rights are given: "Chosen groups: Choir". */
export function movedIn(elements: readonly SnapshotElement[], first: PageReading | undefined): Details {
  const lists = elements.filter(({ role }) => role === 'listbox')
  if (!first || lists.length < 2) return []
  const known = new Map(lists.map(list => [list, namesIn(first.elements.get(list.ref))]))
  return lists.flatMap(list => {
    const others = new Set(lists.flatMap(other => (other === list ? [] : [...(known.get(other) ?? [])])))
    const isMoved = (name: string) => others.has(name) && !known.get(list)?.has(name)
    return detail(nameOfList(list), [...namesIn(list)].filter(isMoved).join(', '))
  })
}

function namesIn(list: SnapshotElement | undefined): ReadonlySet<string> {
  return new Set(list && optionsIn(list).map(labelOf))
}

/** Its name may go on with how to use it, which the page shows as a text of its own. */
function nameOfList(list: SnapshotElement): string {
  const name = labelOf(list)
  const { parent } = list
  const texts = parent ? [parent, ...elementsIn(parent)].flatMap(({ content }) => content) : []
  const isStart = (text: string | SnapshotElement) =>
    typeof text === 'string' && name.startsWith(`${text.trim()} `)
  return String(texts.find(isStart) ?? name).trim()
}
