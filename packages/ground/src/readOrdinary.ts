import { constants } from 'node:fs'
import { open } from 'node:fs/promises'

/** Opens a file to read it, and waits for nobody who would have to write to it first. */
export const READ_AT_ONCE = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0)

/**
 * What an ordinary file holds; fails for anything else. Strangers can pack a pipe under any name: whoever reads it waits
 * for ever, and after four of them this program can read no file any more.
 */
export async function readOrdinary(path: string): Promise<Buffer> {
  const file = await open(path, READ_AT_ONCE)
  try {
    if (!(await file.stat()).isFile()) throw new Error(`"${path}" is no ordinary file.`)
    return await file.readFile()
  } finally {
    await file.close()
  }
}
