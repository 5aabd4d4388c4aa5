/** A table may have one wide row and many short ones. Past this many, short rows aren't filled up; they mean the same. */
const MAX_EMPTY_CELLS = 1_000_000

/** Gathers the cells of a table, each of which stands on one line. */
export class MarkdownTable {
  readonly #rows: string[][] = []

  addRow(): void {
    // Rows without cells aren't shown.
    if (this.#rows.at(-1)?.length !== 0) this.#rows.push([])
  }

  addCell(text: string): void {
    if (!this.#rows.length) this.addRow()
    this.#rows.at(-1)?.push(text.replaceAll('|', '\\|'))
  }

  get text(): string {
    const rows = this.#rows.filter(cells => cells.length)
    const width = rows.reduce((most, cells) => Math.max(most, cells.length), 0)
    let emptyCells = MAX_EMPTY_CELLS
    const [head, ...body] = rows.map(cells => {
      const missing = width - cells.length
      emptyCells -= missing
      return `| ${cells.join(' | ')}${emptyCells < 0 ? '' : ' | '.repeat(missing)} |`
    })
    return head ? [head, `|${' --- |'.repeat(width)}`, ...body].join('\n') : ''
  }
}
