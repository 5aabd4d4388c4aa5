import { randomUUID } from 'node:crypto'

let lastMillisecond = 0
let time = ''
let counter = 0

/**
 * A new record identifier: the prefix, the time, a counter within the millisecond and a random part. The text
 * order of one process's identifiers is the order in which they were made.
 */
export function newId(prefix = ''): string {
  const now = Date.now()
  if (now === lastMillisecond) {
    counter++
  } else {
    lastMillisecond = now
    time = base36(now, 9)
    counter = 0
  }
  // The last twelve digits of a UUID are six random bytes, and the runtime draws those of many UUIDs at once.
  const id = time + base36(counter, 3) + randomUUID().slice(-12)
  return prefix ? `${prefix}_${id}` : id
}

function base36(value: number, length: number): string {
  return value.toString(36).padStart(length, '0')
}
