import { PASSWORD_WORDS } from './passwordWords.ts'

/** Headings are short: what is longer is no table, or one that nobody could read. */
const MAX_HEADING = 1_000

/**
 * Replaces what stands in the column of passwords of each table with commas, semicolons or tabs, as browsers and password
 * managers export them. Its heading alone tells what its cells are.
 */
export function withoutPasswordColumns(text: string, replacement: string): string {
  let hidden = ''
  let done = 0
  WORDS.lastIndex = 0
  for (let word = WORDS.exec(text); word; word = WORDS.exec(text)) {
    const begin = text.lastIndexOf('\n', word.index) + 1
    const end = lineEnd(text, word.index)
    const table = end - begin < MAX_HEADING ? tableOf(text.slice(begin, end)) : undefined
    WORDS.lastIndex = end
    if (!table) continue
    hidden += text.slice(done, end)
    done = end
    while (text[done] === '\n' && !/^\r?(?:\n|$)/.test(text.slice(done + 1, done + 3))) {
      const { text: row, end } = rowWithout(text, done + 1, table, replacement)
      hidden += `\n${row}`
      done = end
    }
    WORDS.lastIndex = done
  }
  return hidden + text.slice(done)
}

/**
 * Where the row begins in which a part of such a table ends, from its top on; nothing where a text with this beginning is
 * none, or its table has ended before.
 */
export function lastTableRow(beginning: string, part: string): number | undefined {
  const table = tableOf(beginning.slice(0, Math.min(lineEnd(beginning, 0), MAX_HEADING)))
  // 0 within the heading.
  let row = part.indexOf('\n') + 1
  for (let at = row; table && row > 0; ) {
    if (part[at] === '"' && closingQuote(part, at) < 0) return row
    const end = cellEnd(part, at, table.separator)
    if (end >= part.length) return row
    at = end + 1
    if (part[end] === table.separator) continue
    if (/^\r?\n/.test(part.slice(at, at + 2))) return undefined
    row = at
  }
  return table && row
}

interface Table {
  readonly separator: string
  /** Those of passwords, and of what makes codes for signing in. */
  readonly columns: readonly number[]
}

function tableOf(heading: string): Table | undefined {
  const [, separator] = HEADING.exec(heading) ?? []
  if (!separator) return undefined
  const names = heading.split(separator).map(name => name.replace(/["\r\uFEFF]/g, ''))
  const columns = names.flatMap((name, index) => (NAME.test(name) ? [index] : []))
  return columns.length === 0 ? undefined : { separator, columns }
}

const WORDS = new RegExp(`password|${PASSWORD_WORDS}`, 'giu')
const NAME = new RegExp(
  `^(?:[\\p{L}\\d]+[ _-])*(?:password|totp|otp ?(?:auth|secret)|${PASSWORD_WORDS})$`,
  'iu',
)

/** Names without blanks around them: in a list that people write, and in a program, one follows each comma. */
const HEADING =
  /^\uFEFF?(?:"[\p{L}\d _./()-]+"|[\p{L}\d_][\p{L}\d _./()-]*)([,;\t])(?:(?:"[\p{L}\d _./()-]*"|[\p{L}\d_][\p{L}\d _./()-]*)?(?:\1|\r?$))+$/u

/** One row, which may have several lines. */
function rowWithout(
  text: string,
  begin: number,
  { separator, columns }: Table,
  replacement: string,
): { readonly text: string; readonly end: number } {
  let row = ''
  let at = begin
  for (let index = 0; ; index++) {
    const end = cellEnd(text, at, separator)
    const cell = text.slice(at, end)
    row += columns.includes(index) ? withoutContent(cell, replacement) : cell
    if (text[end] !== separator) return { text: row, end }
    row += separator
    at = end + 1
  }
}

/** Its quotes stay, and the end of its line. */
function withoutContent(cell: string, replacement: string): string {
  const content = cell.replace(/^"|"?\r?$/g, '')
  return content ? cell.replace(content, () => replacement) : cell
}

function cellEnd(text: string, begin: number, separator: string): number {
  let at = begin
  if (text[at] === '"') {
    const close = closingQuote(text, at)
    if (close >= 0) at = close + 1
  }
  while (at < text.length && text[at] !== separator && text[at] !== '\n') at++
  return at
}

/** Two in a row stand for one within the cell. */
function closingQuote(text: string, begin: number): number {
  let close = text.indexOf('"', begin + 1)
  while (close >= 0 && text[close + 1] === '"') close = text.indexOf('"', close + 2)
  return close
}

function lineEnd(text: string, from: number): number {
  const end = text.indexOf('\n', from)
  return end < 0 ? text.length : end
}
