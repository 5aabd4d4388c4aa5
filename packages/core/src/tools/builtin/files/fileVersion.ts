import { createHash } from 'node:crypto'
import { stat } from 'node:fs/promises'
import { ifPresent } from '@velmora/ground'
import { openItself } from './heldPath.ts'

/** Of a longer file, no agent knows the whole text. */
const MAX_BYTES = 8 * 1_048_576

/** Where there is no file. */
export const ABSENT = 'absent'

/** Changes with what a file holds. Nothing is told of what is long, can't be read or is no file. */
export async function versionOf(at: string): Promise<string | undefined> {
  const entry = await ifPresent(stat(at))
  if (!entry) return ABSENT
  if (!entry.isFile() || entry.size > MAX_BYTES) return undefined
  const file = await openItself(at).catch(() => undefined)
  if (!file) return undefined
  return versionOfBytes(await file.readFile().finally(() => file.close()))
}

export function versionOfBytes(bytes: Uint8Array): string {
  return createHash('sha256').update(bytes).digest('hex').slice(0, 16)
}
