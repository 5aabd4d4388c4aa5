import { isQuestion } from './isQuestion.ts'
import { oncePerElement } from './oncePerElement.ts'
import { isAction, isField, isHintShown, type SnapshotElement, withoutIcons } from './SnapshotElement.ts'
import { elementsAround, isDialog } from './surroundings.ts'

/** A part of the page that says or asks something, or that holds a form, with the buttons that belong to it. */
export interface PagePart {
  readonly element: SnapshotElement
  /** What it says beside what its buttons and fields do, with the links that stand in sentences, line by line. */
  readonly text: string
  readonly fields: readonly SnapshotElement[]
  readonly actions: readonly SnapshotElement[]
}

/** With more buttons and links it is the page itself, unless it calls itself a dialog. */
const MAX_ACTIONS = 10

/**
 * The parts of the page that an element stands in, from the nearest outward: the row of a list, a dialog with its
 * question, a banner, a form.
 */
export function* partsAround(element: SnapshotElement): Generator<PagePart> {
  for (const each of elementsAround(element)) {
    const part = partOf(each)
    if (isPage(each) && !isDialog(each)) {
      const dialog = elementsAround(each).find(isDialog)
      if (dialog) yield partOf(dialog)
      return
    }
    yield part
    if (isDialog(each)) return
  }
}

const isPage = oncePerElement((element): boolean => {
  const { text, actions } = partOf(element)
  if (actions.length <= MAX_ACTIONS) return false
  // "All of these will be deleted:" may be followed by any number of links.
  const isAnnounced = text.split('\n').some(line => /[:：]$/.test(line) && isQuestion(line))
  const isListed = (action: SnapshotElement) =>
    action.role === 'link' && elementsAround(action).some(({ role }) => role === 'listitem')
  return !isAnnounced || actions.filter(action => !isListed(action)).length > MAX_ACTIONS
})

const CELLS: ReadonlySet<string> = new Set(['row', 'cell', 'gridcell'])

export const partOf = oncePerElement((element): PagePart => {
  const lines: string[] = []
  const fields: SnapshotElement[] = []
  const actions: SnapshotElement[] = []
  const add = (given: string, isInLine: boolean) => {
    const text = withoutIcons(given)
    const line = lines.at(-1)
    if (!text || line?.includes(text)) return
    if (isInLine && line !== undefined) lines[lines.length - 1] = `${line} ${text}`
    else lines.push(text)
  }
  const visit = ({ role, name, content }: SnapshotElement, isInLine: boolean) => {
    // What a cell or a heading is called is put together from all that stands there, also from its buttons.
    const isPutTogether = CELLS.has(role) ? content.length > 0 : role === 'heading' && content.some(isButton)
    if (!isPutTogether) add(name, isInLine)
    // "Delete ", "all" in bold letters, " files?": these stand in one line.
    const isSentence = content.some(part => typeof part === 'string' && /\p{L}/u.test(part))
    let hasBegun = isInLine
    for (const part of content) {
      if (typeof part === 'string') add(part, hasBegun)
      else if (isField(part)) fields.push(part)
      else if (isAction(part) && !isLabelIn(content, part)) {
        actions.push(part)
        if (isSentence && part.role === 'link') add(part.name || part.text, hasBegun)
      } else if (!isHintShown(part)) visit(part, isSentence && hasBegun)
      hasBegun = isSentence
    }
  }
  visit(element, false)
  return { element, text: lines.join('\n'), fields, actions }
})

function isButton(part: string | SnapshotElement): boolean {
  return typeof part !== 'string' && part.role === 'button'
}

/** Over the label of a field, the mouse pointer is that over a button. */
function isLabelIn(content: SnapshotElement['content'], { role, text }: SnapshotElement): boolean {
  return (
    role === 'generic' &&
    content.some(part => typeof part !== 'string' && isField(part) && part.name === text)
  )
}

/** The dialog around a button, or else the nearest part of the page that says anything beside it. */
export function speakingPart(element: SnapshotElement): PagePart | undefined {
  // What stands beside "YES" may only be what its boxes are called.
  const saysMore = ({ text, fields }: PagePart) =>
    /[\p{L}\p{N}]/u.test(fields.reduce((rest, { name }) => rest.replace(name, ''), text))
  const parts = [...partsAround(element)].filter(saysMore)
  return parts.find(part => isDialog(part.element)) ?? parts[0]
}

/** The lines there that ask something: "Do you really want to delete it?" */
export function questionAround(element: SnapshotElement): string {
  const { text = '' } = speakingPart(element) ?? {}
  return text.split('\n').filter(isQuestion).join('\n')
}
