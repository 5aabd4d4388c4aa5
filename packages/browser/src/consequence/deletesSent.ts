import { deedsOf } from './commands.ts'
import { wordsOf } from './linkAddress.ts'
import { fieldsIn } from './queries.ts'

/** What went out for a step. */
export interface SentForm {
  /** What the browser needed the answer for, such as "document". */
  readonly kind?: string
  readonly url: string
  readonly body: string
}

/**
 * Whether SQL commands delete all that was sent for a button of this name, and nothing else: each row by the very condition that
 * was sent for it, tables and columns by what they are called.
 */
export function deletesSent(commands: readonly string[], name: string, { url, body }: SentForm): boolean {
  const deletions = commands.map(deletionIn)
  const fields = fieldsIn(body)
  const lists = new Map<string, readonly string[]>()
  for (const [field, value] of fields) {
    const list = field.replace(/\[\d*\]$/, '[]')
    if (list.endsWith('[]')) lists.set(list, [...(lists.get(list) ?? []), value])
  }
  const things = inOrder(deletions.flatMap(deletion => deletion?.things ?? []))
  const words = wordsOf(`${name} ${url}`)
  const isMeant = (deletion: Deletion | undefined) =>
    deletion !== undefined &&
    says(words, deletion.verb) &&
    (!deletion.from || fields.some(([, value]) => value === deletion.from))
  return deletions.every(isMeant) && [...lists.values()].some(list => inOrder(list) === things)
}

/** Whether a line is an SQL command that deletes rows, tables or columns. "Delete invoice 5?" is none. */
export function isDeletion(line: string): boolean {
  return deletionIn(line) !== undefined
}

interface Deletion {
  readonly verb: string
  readonly things: readonly string[]
  /** The table that they are in. */
  readonly from?: string | undefined
}

function deletionIn(line: string): Deletion | undefined {
  const command = line.replace(/;$/, '')
  const [, table, where] = ROW.exec(command) ?? []
  if (where) return { verb: 'delete', things: [where], from: table }
  const [, altered, columns] = COLUMNS.exec(command) ?? []
  if (columns)
    return { verb: 'drop', things: namesIn(columns.replace(/\bdrop (?:column )?/gi, '')), from: altered }
  const [, verb, names] = TABLES.exec(command) ?? []
  return verb && names ? { verb: verb.toLowerCase(), things: namesIn(names) } : undefined
}

function namesIn(list: string): readonly string[] {
  return list.split(/, ?/).map(name => name.replace(/^([`"])(.*)\1$/, '$2'))
}

const ROW = /^delete from [`"]?([^`"\s.]+)[`"]? where (.+?)(?: limit 1)?$/is
const COLUMNS = /^alter table [`"]?([^`"\s.]+)[`"]? (drop [^;]+)$/i
const TABLES = /^(drop|truncate)(?: (?:table|view))? ([^;]+)$/i

/** Who agrees to "Empty" keeps the table. The address says so in any language: "/tables/empty". */
function says(words: readonly string[], verb: string): boolean {
  const empties = () => words.some(word => deedsOf(word).some(({ cls }) => cls === 'delete'))
  return words.includes(verb) || (verb === 'truncate' && empties())
}

function inOrder(things: readonly string[]): string {
  return things
    .map(thing => thing.replace(/\s+/g, ' ').trim())
    .toSorted()
    .join('\n')
}
