import { isRecord } from './json.ts'
import { numberIn, textIn } from './members.ts'

/** What SQLite says of a file that can't be read or written, and of a full disk. The high bits tell details. */
const SQLITE_FAULTS = [10, 13]

/** A file has no room to grow, or its drive is gone; of the database's file, too. */
export function isDiskFault(error: unknown): boolean {
  if (!isRecord(error)) return false
  return (
    SQLITE_FAULTS.includes((numberIn(error, 'errcode') ?? 0) & 0xff) ||
    ['ENOSPC', 'EIO'].includes(textIn(error, 'code'))
  )
}
