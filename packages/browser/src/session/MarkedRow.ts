import { labelOf } from '../consequence/fields.ts'
import { repeatedRow } from './rows.ts'
import { rowText } from './rowText.ts'
import { isAction, type SnapshotElement } from './SnapshotElement.ts'

/** A row whose box was pressed, where the page shows only by its looks what is selected. */
export interface MarkedRow {
  readonly told: string
  /** The box, by reference. */
  readonly box: string
  /** It looked empty before. */
  readonly wasEmpty: boolean
}

/** The marked rows after one more press. Pressing the same box again takes the mark away. */
export function markedAfter(
  pressed: SnapshotElement | undefined,
  marked: readonly MarkedRow[],
): readonly MarkedRow[] {
  const isBox = pressed && isAction(pressed) && !labelOf(pressed)
  // Other rows may show their boxes only while the mouse is on them.
  const row = isBox ? (repeatedRow(pressed) ?? (looksEmpty(pressed) ? pressed.parent : undefined)) : undefined
  const told = row && rowText(row, pressed)
  if (!pressed || !told) return marked
  const others = marked.filter(({ box }) => box !== pressed.ref)
  return others.length < marked.length
    ? others
    : [...marked, { told, box: pressed.ref, wasEmpty: looksEmpty(pressed) }]
}

export function looksEmpty({ flags }: SnapshotElement): boolean {
  return flags.includes('tick-box')
}

/** What a text means that counts as many as are marked: "2 transactions". */
export function countedIn(text: string, marked: readonly MarkedRow[]): string {
  const counts = new RegExp(`(?<![\\d.,:/-])${marked.length}(?![\\d.,:/-]*\\d)(?=.*\\p{L})`, 'u')
  return marked.length > 0 && counts.test(text) ? marked.map(({ told }) => told).join('\n') : ''
}

/** What the page calls the marked rows on a button that counts them: "2 transactions", and "transactions" alone. */
export function namesCounted(label: string, marked: readonly MarkedRow[]): readonly string[] {
  const [, kind] = /^\p{N}+ (\p{L}+)$/u.exec(label) ?? []
  return kind && countedIn(label, marked) ? [label, kind] : []
}
