import { deedsOf } from '../consequence/commands.ts'
import { labelOf } from '../consequence/fields.ts'
import { wordsOf } from '../consequence/linkAddress.ts'
import type { PageReading } from '../session/PageReading.ts'
import { isOnOrOff, type SnapshotElement } from '../session/SnapshotElement.ts'
import { type Details, detail } from './detail.ts'
import { SHOWS } from './openedFrom.ts'

export const DRAWN = 'The page’s code calls it'

/** What the picture on a button without words is called: "clear", or "trash". On one with a name, it may tell its state: "slow_off". */
export function iconOf(pressed: SnapshotElement, { icons, hints }: PageReading): Details {
  if (isOnOrOff(pressed)) return []
  const pictures = (icons.get(pressed.ref) ?? '').split(' ').map(wordsOf)
  if (labelOf(pressed) || hints.has(pressed.ref))
    return detail(SHOWS, pictures.find(isState)?.slice(-1).join() ?? '')
  const names = pictures.map(words => words.filter(isTelling))
  const deed = names.find(words => words.some(word => deedsOf(word).length > 0))
  return detail(DRAWN, (deed ?? names.find(words => words.length > 0) ?? []).join(' '))
}

/** "power-off" is what a button does. */
function isState(words: readonly string[]): boolean {
  const isDeed = (word: string) => word !== 'toggle' && deedsOf(word).length > 0
  return /^(?:on|off)$/.test(words.at(-1) ?? '') && !words.slice(0, -1).some(isDeed)
}

/** Others tell how it is drawn: "icon", "lg". */
function isTelling(word: string): boolean {
  return word.length >= MIN_WORD && word !== 'icon'
}

const MIN_WORD = 3
