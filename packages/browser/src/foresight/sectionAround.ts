import { isSentence } from '../session/isQuestion.ts'
import { BETWEEN } from '../session/rowText.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, isFoldBeside, levelOf } from '../session/surroundings.ts'
import { isTool } from './controls.ts'
import type { OwnPart } from './ownPart.ts'
import { linesIn } from './ownWords.ts'
import { toldByFields, toldPart } from './toldPart.ts'

type Test = (element: SnapshotElement) => boolean

/** What stands under the nearest heading, or else the nearest part of the page that says anything. */
export function sectionAround(pressed: SnapshotElement, isOut: Test): OwnPart {
  let nearest: OwnPart | undefined
  for (const element of elementsAround(pressed)) {
    const sections = sectionsIn(element, pressed, isOut)
    // Above a button may stand no more than a heading.
    const section = sections.find(({ lines }) => lines.length > 1) ?? sections[0]
    if (section) return section
    const part = toldPart('section', element, isOut)
    const isNamed = element.role === 'group' && element.name !== ''
    if (isNamed) return part.lines.length > 0 ? part : { ...part, lines: [element.name] }
    const isNew = !nearest || nearest.lines.length === 0 || (!saysSentence(nearest) && saysSentence(part))
    if (isNew) nearest = part
  }
  // What stands around a page's own menu says nothing of what that does.
  const isOfPage = elementsAround(pressed).some(({ role }) => role === 'navigation')
  return nearest && !isOfPage ? nearest : { kind: 'section', lines: [], elements: [] }
}

/** Single words that stand here and there on a page make none. */
function saysSentence({ lines }: OwnPart): boolean {
  return lines.flatMap(line => line.split(BETWEEN)).some(isSentence)
}

/** What stands under the headings above a button, from the nearest outward, or else under the first below it. */
function sectionsIn(element: SnapshotElement, pressed: SnapshotElement, isOut: Test): readonly OwnPart[] {
  const inside = elementsIn(element)
  const placeOf = new Map(inside.map((each, index) => [each, index]))
  const at = placeOf.get(pressed) ?? 0
  const isOther = (heading: SnapshotElement) => [heading, ...elementsAround(heading)].some(isOut)
  const headings = inside.filter(
    each => each.role === 'heading' && !isOther(each) && !isFoldBeside(each, pressed),
  )
  const above: SnapshotElement[] = []
  for (const heading of headings.filter(each => (placeOf.get(each) ?? 0) < at).toReversed()) {
    if (levelOf(heading) < levelOf(above.at(-1))) above.push(heading)
  }
  // Of several alike, the first is about no more than its own part.
  const isOfAll = (heading: SnapshotElement) =>
    !inside.some(each => each !== heading && each.role === 'heading' && levelOf(each) <= levelOf(heading))
  const below = headings.slice(0, 1).filter(isOfAll)
  return (above.length > 0 ? above : below).map(heading => {
    const start = placeOf.get(heading) ?? 0
    const holding = new Set(elementsAround(heading))
    const isNext = (each: SnapshotElement) =>
      (placeOf.get(each) ?? 0) > Math.max(start, at) && levelOf(each) <= levelOf(heading)
    const next = headings.find(isNext)
    const end = next ? (placeOf.get(next) ?? 0) : inside.length
    const isElsewhere = (each: SnapshotElement) => {
      const from = placeOf.get(each)
      // What holds the heading ends behind it.
      return from !== undefined && (from >= end || (from < start && !holding.has(each)))
    }
    const elements = inside.slice(start, end).filter(each => !isTool(each))
    const leftOut = {
      isOut: (each: SnapshotElement) => isOut(each) || isElsewhere(each),
      isTold: toldByFields(elements),
    }
    return { kind: 'section', lines: linesIn(element, leftOut), elements }
  })
}
