import { isEditable, labelOf, takesText } from '../consequence/fields.ts'
import { wordsOf } from '../consequence/linkAddress.ts'
import { addsThing, makesNew } from '../consequence/makesNew.ts'
import type { Press } from './Opening.ts'
import { type PageReading, savesIn } from './PageReading.ts'
import type { SnapshotElement } from './SnapshotElement.ts'
import { elementsAround, elementsIn } from './surroundings.ts'
import { piecesOf } from './textSources.ts'

/**
 * Whether a press opened a form for something that there isn't yet. Its button says so, or else the names that stand there, such as
 * "Group 1": the page has made them up, since neither did the site tell them nor any list show them.
 */
export function isForNew(
  { element, reading: before }: Pick<Press, 'element' | 'reading'>,
  part: SnapshotElement,
  shown: PageReading,
): boolean {
  if (!element) return false
  const icon = wordsOf(before.icons.get(element.ref) ?? '').join(' ')
  if (makesNew(element) || addsThing(labelOf(element) || icon)) return true
  // Whoever writes in a dialog didn't open it, though its page may draw it anew just then.
  if (elementsAround(element).some(({ ref }) => ref === part.ref)) return false
  const form = shown.elements.get(part.ref)
  // What the page keeps itself, no site needs to tell it.
  if (!form || shown.told.size === 0 || savesIn(shown)) return false
  const names = elementsIn(form)
    .filter(each => isEditable(each) && takesText(each) && NAME.test(each.text))
    .flatMap(({ text }) => piecesOf(text))
  return (
    names.length > 0 &&
    !names.some(name => shown.told.has(name) || shown.kept.has(name)) &&
    !elementsIn(before.root).some(each => saysAny(each, names))
  )
}

function saysAny({ name, content }: SnapshotElement, names: readonly string[]): boolean {
  const texts = [name, ...content.filter(part => typeof part === 'string')]
  return texts.some(text => piecesOf(text).some(piece => names.includes(piece)))
}

/** Dates and sums may be written otherwise than the site tells them. */
const NAME = /^\p{L}{2}/u
