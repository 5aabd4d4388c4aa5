import { partsAround } from '../session/partsAround.ts'
import { ROW_ROLES } from '../session/rows.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsIn, pageAround } from '../session/surroundings.ts'
import { takesText } from './fields.ts'
import { isHarmlessName } from './isHarmlessName.ts'
import { type ConsequenceVerdict, OPEN } from './verdict.ts'
import { DECIDES } from './words/index.ts'

const AT_ONCE: ConsequenceVerdict = {
  cls: 'communicate',
  reason: 'it may take effect as soon as it is chosen',
}

/**
 * What choosing or ticking something does by itself, where no button sends it: "Ban user" in a list of members. Without
 * such words, only a trial can tell.
 */
export function decidedAtOnce(
  field: SnapshotElement,
  labels: readonly string[],
): readonly ConsequenceVerdict[] {
  const unknown = labels.filter(label => !isHarmlessName(label))
  const isKnown = labels.length > 0 && unknown.length === 0
  if (isKnown || field.flags.includes('submitted')) return []
  const filled = field.role === 'option' ? suggestingField(field) : undefined
  if (filled && isSentByButton(filled)) return [{ ...OPEN, mayStay: true }]
  const decides = unknown.some(label => DECIDES(label))
  // Among settings, a choice may take effect at once whatever buttons stand beside it.
  return [decides && !isSentByButton(field) ? AT_ONCE : OPEN]
}

/** The field that something is written into, and that a list of suggestions hangs open for. */
export function suggestingField(option: SnapshotElement): SnapshotElement | undefined {
  const open = elementsIn(pageAround(option)).filter(
    ({ role, flags }) => role === 'combobox' && flags.includes('expanded'),
  )
  return open.flatMap(field => [field, ...elementsIn(field)].findLast(takesText) ?? [])[0]
}

/** Whether a button beside a field, and not the choice itself, sends it. */
export function isSentByButton(field: SnapshotElement): boolean {
  for (const { element, actions } of partsAround(field)) {
    const isSending = ({ role, name, text }: SnapshotElement) =>
      role === 'button' && !isHarmlessName(name || text)
    if (actions.some(isSending)) return true
    // What stands beside a list of rows has to do with all of them.
    if (ROW_ROLES.has(element.role)) return false
  }
  return false
}
