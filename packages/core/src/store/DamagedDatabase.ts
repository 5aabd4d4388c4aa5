import { isRecord, UserError } from '@velmora/ground'

/** A part of the database can't be read. The next start rescues the rest. */
export class DamagedDatabase extends UserError {
  constructor(cause: unknown) {
    super(
      'Velmora’s database is damaged. Quit Velmora and open it again: it then goes on with all that can still be read, and keeps the damaged file.',
      { cause },
    )
  }
}

/** What SQLite calls a damaged page, a file that is no database any more, and a length beyond all bounds. */
const DAMAGED = [11, 26, 18]
/** The file ends within a page. */
const CUT_OFF = 522

/** Of a table or a column that every file has. */
const LOST_NAME = /^no such (?:table|column): /

/** Also where only a stored text or number isn't what it was when it was written. */
export function isDamage(error: unknown): boolean {
  if (error instanceof SyntaxError) return true
  if (!isRecord(error)) return false
  if (error.code === 'ERR_OUT_OF_RANGE' || error.message === 'malformed JSON') return true
  if (LOST_NAME.test(String(error.message))) return true
  const { errcode } = error
  return typeof errcode === 'number' && (DAMAGED.includes(errcode & 0xff) || errcode === CUT_OFF)
}
