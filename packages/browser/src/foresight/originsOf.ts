import { isTicked } from '../consequence/fields.ts'
import type { KnownEntry } from '../session/Entries.ts'
import { isOfSameDialog } from '../session/isOfSameDialog.ts'
import { openersOf } from '../session/Opening.ts'
import type { Origins } from './earlierEntries.ts'
import { labelOfField } from './fieldLabel.ts'
import { leadingTo } from './openedFrom.ts'
import { hasOwnButton, type Scene } from './Scene.ts'
import { atGlance } from './shortened.ts'
import { isThing } from './thingOf.ts'

/** Where the things were entered that are told with a step: on the way to it, or for something else. */
export function originsOf(
  { asked, reading, describe, part, title, selected }: Scene,
  pageName: string,
): Origins {
  const { pressed, pressOf } = asked
  const way = [pressed, ...openersOf(asked).flatMap(({ element }) => element ?? [])]
  const isOnWay = (entry: KnownEntry) => way.some(each => isOfSameDialog(entry, each))
  const openingOf = (entry: KnownEntry) => pressOf?.(entry)?.opening
  /** It was entered in a dialog that had been opened from elsewhere than the row or dialog of this step. */
  const isOfOtherPart = (entry: KnownEntry) => {
    const opener = openingOf(entry)?.press.element
    if (!opener || (part.kind !== 'row' && part.kind !== 'dialog')) return false
    return ![...way.slice(1), ...part.elements].some(({ ref }) => ref === opener.ref)
  }
  const link =
    asked.opening?.isWholePage && asked.opening.press.element?.role === 'link' && asked.opening.press
  /** It was entered on a page that a link has led away from, as one chooses how many rows a list shows. */
  const isLeftByLink = ({ ref, value }: KnownEntry) =>
    link ? link.entries.some(each => each.ref === ref && each.value === value) : false
  return {
    isOnWay,
    hasOwnButton: ({ ref }) => {
      const field = reading.elements.get(ref)
      return field !== undefined && hasOwnButton(field, pressed)
    },
    // What is done to selected rows takes along nothing that the user refused to enter elsewhere.
    isOfOther: entry =>
      !isOnWay(entry) &&
      (isOfOtherPart(entry) ||
        isLeftByLink(entry) ||
        (entry.answer === 'no' && selected.some(({ folds }) => !folds))),
    nameOf: entry => {
      const field = pressOf?.(entry)?.reading.elements.get(entry.ref)
      // A radio button is called by what it stands for.
      return field && !isTicked(field) ? labelOfField(field) : ''
    },
    thingOf: entry => {
      const opening = isOnWay(entry) ? undefined : openingOf(entry)
      const told = opening && leadingTo(opening, describe).find(isThing)
      const [line = ''] = told?.value.split('\n') ?? []
      const thing = atGlance(line)
      return thing === title || thing === pageName ? '' : thing
    },
  }
}
