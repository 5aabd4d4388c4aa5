import { isRecord } from './json.ts'
import { textIn } from './members.ts'

/** A file has no room to grow, or its drive is gone; of the database's file, too. */
export function isDiskFault(error: unknown): boolean {
  return isRecord(error) && /^(?:SQLITE_(?:FULL|IOERR)|ENOSPC|EIO)/.test(textIn(error, 'code'))
}
