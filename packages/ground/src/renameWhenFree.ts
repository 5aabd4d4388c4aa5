import { rename } from 'node:fs/promises'
import { isRecord } from './json.ts'
import { isWindows } from './operatingSystem.ts'
import { pause } from './waiting.ts'

const MAX_WAIT_MS = 3_000
const TRY_EVERY_MS = 50

/** Like `rename`, but on Windows, where virus scanners and others hold a file for a moment, it waits for them. */
export async function renameWhenFree(from: string, to: string): Promise<void> {
  const deadline = Date.now() + MAX_WAIT_MS
  for (;;) {
    try {
      return await rename(from, to)
    } catch (error) {
      if (!isHeld(error) || Date.now() > deadline) throw error
    }
    await pause(TRY_EVERY_MS)
  }
}

function isHeld(error: unknown): boolean {
  return isWindows() && isRecord(error) && ['EPERM', 'EACCES', 'EBUSY'].includes(String(error.code))
}
