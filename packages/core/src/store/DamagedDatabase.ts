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

/** What SQLite calls a file with a damaged page, and one that is no database any more. The high bits tell details. */
const DAMAGED = [11, 26]

export function isDamage(error: unknown): boolean {
  return isRecord(error) && typeof error.errcode === 'number' && DAMAGED.includes(error.errcode & 0xff)
}
