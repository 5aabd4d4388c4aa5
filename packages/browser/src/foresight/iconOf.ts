import { deedsOf } from '../consequence/commands.ts'
import { labelOf } from '../consequence/fields.ts'
import { wordsOf } from '../consequence/linkAddress.ts'
import type { PageReading } from '../session/PageReading.ts'
import { isOnOrOff, type SnapshotElement } from '../session/SnapshotElement.ts'
import { type Details, detail } from './detail.ts'

export const DRAWN = 'The page’s code calls it'

/** What the picture on a button without words is called: "clear", or "trash". */
export function iconOf(pressed: SnapshotElement, { icons, hints }: PageReading): Details {
  if (labelOf(pressed) || hints.has(pressed.ref) || isOnOrOff(pressed)) return []
  const names = (icons.get(pressed.ref) ?? '').split(' ').map(name => wordsOf(name).filter(isTelling))
  const deed = names.find(words => words.some(word => deedsOf(word).length > 0))
  return detail(DRAWN, (deed ?? names.find(words => words.length > 0) ?? []).join(' '))
}

/** Others tell how it is drawn: "icon", "lg". */
function isTelling(word: string): boolean {
  return word.length >= MIN_WORD && word !== 'icon'
}

const MIN_WORD = 3
