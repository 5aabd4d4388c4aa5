import { type LinkAddress, wordsOf } from './linkAddress.ts'
import { phrasesOf } from './phrases.ts'
import type { RequestSaying } from './toldCommands.ts'

/** What stands in the field of a form where one writes to a database. */
export function queriesIn(body: string): readonly string[] {
  return fieldsIn(body)
    .filter(isQuery)
    .map(([, text]) => text)
}

/** Whether an address has rows of a database shown: "/sql?table=guests&sql_query=SELECT+*+FROM+guests". */
export function showsRows({ parameters }: LinkAddress): boolean {
  const queries = parameters
    .map(([name, text = '']) => [name, text.replaceAll('+', ' ')] as const)
    .filter(isQuery)
  return queries.length > 0 && queries.every(([, text]) => onlyReads(text))
}

/** Whether a command is only laid out or checked for mistakes, as by "/sql/format", and not run. */
export function worksOnQuery({ end }: RequestSaying, body: string): boolean {
  return /^(?:format|lint)$/.test(end.join()) && fieldsIn(body).some(([name]) => isForQuery(name))
}

/** A button beside it may be called "SQL", too. */
function isQuery([name, text]: readonly [name: string, text: string]): boolean {
  return isForQuery(name) && /\s/.test(text.trim())
}

function isForQuery(name: string): boolean {
  return NAME.test(wordsOf(name).join(' '))
}

/** What a form brings, each with the name of its field. */
export function fieldsIn(body: string): readonly (readonly [name: string, text: string])[] {
  const parts = [...body.matchAll(/; name="([^"\r\n]+)"\r?\n\r?\n([\s\S]*?)\r?\n--/g)]
  return parts.length > 0
    ? parts.map(([, name = '', text = '']) => [name, text])
    : [...new URLSearchParams(body)]
}

const NAME = /^(?:sql|query|sql query)$/

/**
 * Whether an SQL command only reads. One that can't be told from others, as there may be a second one in it or a function of the
 * database's own, may do anything.
 */
export function onlyReads(sql: string): boolean {
  // That only reads what came before, though others may do anything.
  const command = sql.trim().replace(/;$|\sprocedure\s+analyse\s*\(\)$/i, '')
  // They hide what follows from some databases, and not from others.
  if (/[;\\@#$]|--|\/\*|:=/.test(command)) return false
  const rest = command.replace(/'[^']*'|"[^"]*"|`[^`]*`|\[[^\]]*\]/g, ' x ')
  if (/['"`[\]]/.test(rest) || !/^(?:explain\s+)?(?:select|show|describe|desc)\s/i.test(rest)) return false
  const words = rest.toLowerCase().match(/[\p{L}\p{N}_.]+/gu) ?? []
  const called = [...rest.toLowerCase().matchAll(/([\p{L}\p{N}_.]+)\s*\(/gu)].map(([, name = '']) => name)
  return !words.some(word => WRITING.has(word)) && called.every(name => READING.has(name) || /^\d/.test(name))
}

/** Whether one of several SQL commands takes something away, be it rows, a table or one of its columns. */
export function deletes(sql: string): boolean {
  return /(?:^|;)\s*(?:delete|drop|truncate|alter\s[^;]*\sdrop)\s/i.test(sql)
}

/** Whether a text begins as an SQL command does that changes something. */
export function writes(text: string): boolean {
  const [first = ''] = text.trim().toLowerCase().split(/\s+/, 1)
  return WRITING.has(first) && /\s/.test(text.trim())
}

/** Some databases take several commands without a sign between them. */
const WRITING: ReadonlySet<string> = new Set(
  phrasesOf(`
    into, insert, update, delete, replace, merge, drop, alter, create, truncate, rename, grant, revoke, deny, set, call, do,
    exec, execute, use, kill, shutdown, backup, restore, declare, begin, commit, rollback, lock, unlock, load, copy, handler,
    procedure, waitfor, dbcc, reconfigure, bulk, writetext, updatetext, print, raiserror, throw, if, while, share, next, save
  `),
)

/** What may stand before a bracket: functions that every database has, and parts of the command. */
const READING: ReadonlySet<string> = new Set(
  phrasesOf(`
    count, sum, avg, min, max, round, abs, floor, ceil, ceiling, lower, upper, length, char_length, trim, substr, substring,
    concat, coalesce, ifnull, nullif, year, month, day, date, now, cast, convert, group_concat,
    select, distinct, from, join, where, and, or, not, in, exists, on, as, by, having, any, all, union, over, using, then,
    else, when, case, between, like, x
  `),
)
