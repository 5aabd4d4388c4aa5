/** A row whose box was pressed, where the page shows only by its looks what is selected. */
export interface MarkedRow {
  readonly told: string
  /** The box, by reference. */
  readonly box: string
  /** It looked empty before. */
  readonly wasEmpty: boolean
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
