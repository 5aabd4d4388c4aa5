import { isTicked } from '../consequence/fields.ts'
import type { KnownEntry } from '../session/Entries.ts'
import { isOfSameDialog } from '../session/isOfSameDialog.ts'
import { openersOf } from '../session/Opening.ts'
import { ROW_ROLES } from '../session/rows.ts'
import { BETWEEN, rowText } from '../session/rowText.ts'
import { elementsIn, enclosingAction } from '../session/surroundings.ts'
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
  /** What the card is called that a field stands in, where the page shows several that can be pressed as a whole. */
  const cardAround = ({ ref, box }: KnownEntry) => {
    const field = box || part.elements.some(each => each.ref === ref) ? undefined : reading.elements.get(ref)
    const card = field && enclosingAction(field)
    // A list that can be pressed as a whole is none of the things in it.
    const isOfList = card !== undefined && elementsIn(card).some(({ role }) => ROW_ROLES.has(role))
    const pieces = card && !isOfList ? rowText(card, field).split(BETWEEN) : []
    return pieces.find(piece => /\p{L}{2}/u.test(piece)) ?? ''
  }
  return {
    isOnWay,
    hasOwnButton: ({ ref }) => {
      const field = reading.elements.get(ref)
      return field !== undefined && hasOwnButton(field, pressed)
    },
    // What is done to selected rows takes along nothing that the user refused to enter elsewhere.
    isOfOther: entry =>
      !isOnWay(entry) &&
      (isOfOtherPart(entry) || (entry.answer === 'no' && selected.some(({ folds }) => !folds))),
    nameOf: entry => {
      const field = pressOf?.(entry)?.reading.elements.get(entry.ref)
      // A radio button is called by what it stands for.
      return field && !isTicked(field) ? labelOfField(field) : ''
    },
    thingOf: entry => {
      const opening = isOnWay(entry) ? undefined : openingOf(entry)
      const told = opening && leadingTo(opening, describe).find(isThing)
      const [line = ''] = told?.value.split('\n') ?? []
      // What it said of the field is no longer so.
      const isLasting = (piece: string) => !asked.entries?.some(({ label }) => piece.startsWith(`${label}: `))
      const thing = atGlance((line || cardAround(entry)).split(BETWEEN).filter(isLasting).join(BETWEEN))
      return thing === title || thing === pageName ? '' : thing
    },
  }
}
