import { labelOf } from '../consequence/fields.ts'
import { savesEntries } from '../consequence/isSaving.ts'
import type { PageReading } from '../session/PageReading.ts'
import {
  isAction,
  isField,
  isOnOrOff,
  type SnapshotElement,
  shownText,
  withoutIcons,
} from '../session/SnapshotElement.ts'
import { sinceOpened } from '../session/sinceOpened.ts'
import { elementsAround } from '../session/surroundings.ts'
import { isCommand } from './controls.ts'
import { aside, type Details, detail } from './detail.ts'
import { contentOf } from './fieldContent.ts'
import { movedIn } from './movedIn.ts'
import type { OwnPart } from './ownPart.ts'
import { listOf, type Scene } from './Scene.ts'
import { spanBeside } from './spanBeside.ts'

/** What is chosen by buttons and lists that a page draws itself. */
export interface Choices {
  readonly told: Details
  /** Whether any of it was chosen for the step, or no longer is. */
  readonly hasNew: boolean
}

/** First what was chosen or given up since the page first showed it. Without changes, all counts. */
export function choicesIn(asked: Scene['asked'], reading: PageReading, part: OwnPart): Choices {
  const { pressed, opensMenu, unsent = [] } = asked
  if (part.kind === 'section' && !opensMenu && savesEntries(labelOf(pressed)))
    return { told: detail('Chosen', spanBeside(pressed)), hasNew: false }
  if (part.kind === 'section' || opensMenu) return { told: [], hasNew: false }
  const isOfList = ({ parent }: SnapshotElement) => parent === pressed.parent && listOf(asked) !== undefined
  const choices = part.elements.filter(each => each !== pressed && !isOfList(each))
  const first = sinceOpened(pressed, unsent).find(page => choices.some(({ ref }) => page.elements.has(ref)))
  const now = chosenIn(choices, reading.chosen, first?.chosen)
  const known = first ? choices.flatMap(({ ref }) => first.elements.get(ref) ?? []) : []
  const before = first ? chosenIn(known, first.chosen, reading.chosen) : now
  const added = now.filter(name => !before.includes(name))
  const gone = before.filter(name => !now.includes(name))
  const moved = movedIn(choices, first)
  if (added.length + gone.length + moved.length === 0)
    return { told: detail('Chosen', now.join(', ')), hasNew: false }
  const left = now.filter(name => !added.includes(name))
  const told = [
    ...moved,
    ...detail('Chosen', added.join(', ')),
    ...detail('No longer chosen', gone.join(', ')),
    ...aside(detail('Still chosen', left.join(', '))),
  ]
  return { told, hasNew: true }
}

/** Buttons and lists that a page draws itself, as they look when they are chosen, and what else looked so at another time. */
function chosenIn(
  elements: OwnPart['elements'],
  looks: readonly string[],
  others: readonly string[] = looks,
): readonly string[] {
  // What stands in a field is told with it, though a link may be called the same.
  const fields = elements.filter(isField)
  const inFields = new Set(fields.flatMap(field => [labelOf(field), contentOf(field)]))
  const isChosen = (element: SnapshotElement) => {
    const { role, flags } = element
    if ([element, ...elementsAround(element)].some(isField)) return false
    if (['pressed', 'selected', 'checked'].some(flag => flags.includes(flag)))
      return role !== 'tab' && role !== 'row' && !isOnOrOff(element)
    const name = labelOf(element).replace(/\s+/g, ' ')
    // Which of several alike is meant, nobody could tell.
    const isAlike = (other: SnapshotElement) => isAction(other) && labelOf(other) === labelOf(element)
    const looksChosen = isAction(element) && looks.includes(name) && !inFields.has(name)
    // "Post" is no command where "Default" beside it looked chosen before.
    const isOther = (each: SnapshotElement) =>
      each.parent === element.parent && others.includes(labelOf(each)) && !looks.includes(labelOf(each))
    const mayBeChosen = !isCommand(element) || (!others.includes(name) && elements.some(isOther))
    return looksChosen && mayBeChosen && elements.filter(isAlike).length === 1
  }
  return elements.filter(isChosen).map(element => withoutIcons(labelOf(element) || shownText(element, 80)))
}
