import type { AgreedStep } from './asksNoMore.ts'
import { deedsOf } from './commands.ts'
import { wordsOf } from './linkAddress.ts'
import { normalizeLabel } from './phrases.ts'
import { LINK_VOCABULARY } from './words/index.ts'

/**
 * Whether SQL commands delete all that the user has agreed to delete, and nothing else: each row by what it is known by, from the
 * table that its page is called by, or else tables that were rows themselves.
 */
export function deletesTold(
  commands: readonly string[],
  { name, rows = [], page = '' }: AgreedStep,
): boolean {
  const left = rows.map(row => row.split(' · '))
  const take = (isMeant: (row: readonly string[]) => boolean) => {
    const at = left.findIndex(isMeant)
    return at >= 0 && left.splice(at, 1).length > 0
  }
  const isTold = (command: string) => {
    const tables = TABLES.exec(command)?.[1]?.split(/, ?/)
    if (tables) return tables.every(table => take(([first]) => first === NAME.exec(table)?.[1]))
    const [, table = '', where = ''] = ROW.exec(command) ?? []
    const conditions = where.split(/ and /i).map(condition => CONDITION.exec(condition))
    const values = conditions.flatMap(found => found?.[2] ?? found?.[3] ?? [])
    const isOfTable = conditions.every(found => found && [undefined, table].includes(found[1]))
    // Another column may hold the number of another row.
    const isRow = (row: readonly string[]) =>
      values.includes(row[0] ?? '') && values.every(value => row.includes(value))
    return isOfTable && page.split(/: | » /).includes(table) && take(isRow)
  }
  const [verb = '', ...others] = new Set(commands.map(command => wordsOf(command)[0] ?? ''))
  return others.length === 0 && says(name, verb) && commands.every(isTold) && left.length === 0
}

/** Whether a line is an SQL command that deletes a row or whole tables. "Delete invoice 5?" is none. */
export function isDeletion(line: string): boolean {
  return ROW.test(line) || TABLES.test(line)
}

/** "Delete" and "Löschen" are said of rows and tables, but who agrees to "Empty" keeps the table. */
function says(name: string, verb: string): boolean {
  const words = wordsOf(name)
  const isSaid = LINK_VOCABULARY.some(([cls, holds]) => cls === 'delete' && holds(normalizeLabel(name)))
  const empties = () => words.some(word => deedsOf(word).some(({ cls }) => cls === 'delete'))
  return isSaid || words.includes(verb) || (verb === 'truncate' && empties())
}

const NAME = /^[`"]?([^`"\s.]+)[`"]?$/
const TABLES = /^(?:drop table|truncate(?: table)?) ([^;]+);?$/i
const ROW = /^delete from [`"]?([^`"\s.]+)[`"]? where ([^;]+?)(?: limit 1)?;?$/i
const CONDITION = /^(?:[`"]?([^`"\s.]+)[`"]?\.)?[`"]?[^`"\s.]+[`"]? = (?:(\d+(?:\.\d+)?)|'([^'\\]*)')$/
