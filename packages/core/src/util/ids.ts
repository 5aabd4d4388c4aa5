import { randomBytes } from 'node:crypto'

let lastMillisecond = 0
let counter = 0

/**
 * A new record identifier: the prefix, the time, a counter within the millisecond and a random part. The text
 * order of one process's identifiers is the order in which they were made.
 */
export function newId(prefix = ''): string {
  const now = Date.now()
  counter = now === lastMillisecond ? counter + 1 : 0
  lastMillisecond = now
  const id = base36(now, 9) + base36(counter, 3) + randomBytes(6).toString('hex')
  return prefix ? `${prefix}_${id}` : id
}

function base36(value: number, length: number): string {
  return value.toString(36).padStart(length, '0')
}
