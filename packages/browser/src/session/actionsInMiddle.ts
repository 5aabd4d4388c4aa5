import { isInMiddle } from './Box.ts'
import { isAction, isControl, isField, type SnapshotElement } from './SnapshotElement.ts'
import { elementsIn } from './surroundings.ts'

/** What does something when an element is clicked, since it stands in its middle. */
export function actionsInMiddle(element: SnapshotElement): readonly SnapshotElement[] {
  return isClickedAtText(element) ? [] : actionsAtMiddle(element)
}

/** With more it is a tile or a part of the page. */
const MAX_ROW_HEIGHT = 80

/** Whether whoever clicks a row means its text, and not the small button that happens to stand in its middle. */
export function isClickedAtText(row: SnapshotElement): boolean {
  const { width = 0 } = row.box ?? {}
  const hits = actionsAtMiddle(row)
  const isSmall = (hit: SnapshotElement) =>
    hit.role === 'button' && hit.box !== null && hit.box.width < width / 2
  return hits.length > 0 && hits.every(isSmall) && isNamedRow(row)
}

/** Whether an element is as high as a row, and its text stands before all that can be pressed there. */
export function isNamedRow(row: SnapshotElement): boolean {
  const { box } = row
  return box !== null && box.height <= MAX_ROW_HEIGHT && !isField(row) && beginsWithText(row)
}

/** Whether a text stands in an element before all that can be pressed there. */
function beginsWithText({ content }: SnapshotElement): boolean {
  for (const part of content) {
    if (typeof part === 'string') {
      if (/[\p{L}\p{N}]/u.test(part)) return true
    } else if (isControl(part)) return false
    else if (beginsWithText(part)) return true
    else if (elementsIn(part).some(isControl)) return false
  }
  return false
}

function actionsAtMiddle({ box, content }: SnapshotElement): readonly SnapshotElement[] {
  if (!box) return []
  const found = new Set<SnapshotElement>()
  const visit = (parts: SnapshotElement['content'], around?: SnapshotElement) => {
    for (const part of parts) {
      if (typeof part === 'string') continue
      const pressed = isAction(part) ? part : around
      if (pressed && part.box && isInMiddle(part.box, box)) found.add(pressed)
      visit(part.content, pressed)
    }
  }
  visit(content)
  return [...found]
}
