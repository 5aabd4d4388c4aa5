import { isSameMeanwhile } from '../session/isSameMeanwhile.ts'
import type { PageReading } from '../session/PageReading.ts'
import { isRow } from '../session/rows.ts'
import { isAction, isField, isOn, type SnapshotElement } from '../session/SnapshotElement.ts'
import { partsIn } from '../session/surroundings.ts'

/** How much of a part there is, and how much of that the page had shown before. */
interface Share {
  /** What it says, as short as may be. */
  readonly id: string
  readonly size: number
  readonly known: number
}

/**
 * What a page shows that it didn't before: an opened fold, a changed row, or all of it. What is only drawn anew isn't new,
 * nor is a clock that went on, or a field that holds what was `written` there. `isWhole` parts are given with all that they hold.
 */
export function newParts(
  before: PageReading | undefined,
  now: PageReading,
  written: readonly string[],
  isWhole: (part: SnapshotElement) => boolean,
): readonly SnapshotElement[] {
  const ids = new Map<string, string>()
  const known = new Set<string>()
  /** By all but their numbers: a clock may be drawn anew. */
  const texts = new Map<string, string>()
  const shares = new Map<SnapshotElement, Share>()
  const elapsed = now.readAt - (before?.readAt ?? 0)
  const idOf = (said: unknown): string => {
    const text = JSON.stringify(said)
    const id = ids.get(text) ?? `${ids.size}`
    ids.set(text, id)
    return id
  }
  const weigh = (element: SnapshotElement, isBefore: boolean): Share => {
    const was = isBefore ? undefined : before?.elements.get(element.ref)
    const isWritten = (text: string) => isField(element) && written.includes(text.trim())
    const parts = element.content.flatMap((part, index): Share | readonly [] => {
      if (typeof part !== 'string') return weigh(part, isBefore)
      const words = part.replace(/[\d.,]+/g, '')
      if (isBefore) texts.set(words, part)
      const earlier = was ? was.content[index] : texts.get(words)
      const isText = typeof earlier === 'string'
      if (was && !isText && isWritten(part)) return []
      const isSame = isText && (isWritten(part) || isSameMeanwhile(earlier, part, elapsed))
      const id = idOf(isSame ? earlier : part)
      if (isBefore) known.add(id)
      return { id, size: 1, known: known.has(id) ? 1 : 0 }
    })
    const id = idOf([element.role, element.name, isOn(element), parts.map(part => part.id)])
    if (isBefore) known.add(id)
    const size = parts.reduce((sum, part) => sum + part.size, 1)
    const share = {
      id,
      size,
      known: known.has(id) ? size : parts.reduce((sum, part) => sum + part.known, 0),
    }
    shares.set(element, share)
    return share
  }
  if (before) weigh(before.root, true)
  weigh(now.root, false)
  const found = (element: SnapshotElement): readonly SnapshotElement[] => {
    const { size = 0, known: shown = 0 } = shares.get(element) ?? {}
    if (shown === size) return []
    const inside = partsIn(element)
    const isMostlyNew = shown * 2 < size || inside.length === 0
    if (element.ref && (isMostlyNew || isWhole(element) || isRow(element) || isAction(element)))
      return [element]
    return inside.flatMap(found)
  }
  return found(now.root)
}
