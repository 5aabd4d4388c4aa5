import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { adds, deedsOf } from './commands.ts'
import { labelOf } from './fields.ts'
import { normalizeLabel } from './phrases.ts'

/** "New calendar" is about none of those that there are. "Add a label" may be, and "Neu starten" is. */
export function makesNew(element: SnapshotElement): boolean {
  return saysNew(labelOf(element))
}

/** "Add a device", and not a name. */
export function addsThing(label: string): boolean {
  const words = wordsIn(label)
  return [words[0], words.at(-1)].some(word => word && adds(word))
}

/** "Edit" and "Settings" open what is there already. Whoever composes something makes it. */
export function opensToChange(element: SnapshotElement): boolean {
  const label = labelOf(element)
  const words = wordsIn(label)
  const isEdit = (word = '') =>
    !/^(?:new|compose|form)/.test(word) &&
    deedsOf(word).some(({ asLink, needsValue }) => needsValue && asLink === 'opens')
  return !saysNew(label) && !addsThing(label) && (isEdit(words[0]) || isEdit(words.at(-1)))
}

/** Whether a text begins with "new", or with "Create a new". */
export function saysNew(text: string): boolean {
  const [first = '', ...next] = wordsIn(text)
  const isNew = NEW.test(normalizeLabel(text).replace(/^[^\p{L}]+/u, ''))
  return isNew || (addsThing(first) && next.slice(0, 2).some(word => NEW.test(word)))
}

const NEW =
  /^(?:(?:new|neu(?:e[nrs]?|$)|nouve(?:au|l|lle)|nuev[oa]|nuov[oa]|nov[oa]|nieuwe?|now[aey]|yeni|νε[οα]ς?|нов(?:ый|ая|ое))(?!\p{L})|新)/u

export function wordsIn(label: string): readonly string[] {
  return normalizeLabel(label).match(/[\p{L}\p{N}]+/gu) ?? []
}
