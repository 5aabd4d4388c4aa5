import type { PageState } from '../session/BrowserSession.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { type ConsequenceVerdict, HARMLESS, OPEN, REASONS } from './verdict.ts'

/**
 * What the page may do because a step leaves the cell in which something was written or chosen. What came with that, such as
 * a list of suggestions or a calendar, still belongs to it.
 */
export function leavesCell(pressed: SnapshotElement | undefined, page: PageState): ConsequenceVerdict {
  const cell = page.kind === 'page' ? page.cell : undefined
  const isElsewhere = pressed !== undefined && cell?.before.elements.has(pressed.ref) === true
  return cell?.isChanged && isElsewhere ? LEFT : HARMLESS
}

const LEFT: ConsequenceVerdict = { ...OPEN, reason: REASONS.left }
