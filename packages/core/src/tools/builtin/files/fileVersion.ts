import { createHash, type Hash } from 'node:crypto'
import type { Stats } from 'node:fs'
import { stat } from 'node:fs/promises'
import { ifPresent } from '@velmora/ground'
import { AdvisedError } from '../../problem.ts'
import { openItself } from './heldPath.ts'

/** What is longer isn't kept either, when an agent replaces it. */
export const MAX_BYTES = 64 * 1_048_576

/** Where there is no file. */
export const ABSENT = 'absent'

/** Changes with what a file holds. Nothing is told of what is long, can't be read or is no file. */
export async function versionOf(at: string): Promise<string | undefined> {
  const entry = await ifPresent(stat(at))
  if (!entry) return ABSENT
  if (!entry.isFile() || entry.size > MAX_BYTES) return undefined
  const file = await openItself(at).catch(() => undefined)
  if (!file) return undefined
  const hash = createHash('sha256')
  for await (const bytes of file.createReadStream()) hash.update(bytes)
  return versionFrom(hash)
}

export function versionOfBytes(bytes: Uint8Array): string {
  return versionFrom(createHash('sha256').update(bytes))
}

/** Changes with whatever lies there, however large it is, but also when the same is saved once more. */
export function stampOf({ ino, size, mtimeMs }: Stats): string {
  return `${ino} ${size} ${mtimeMs}`
}

/** Fails when a file isn't that version any more: somebody may save it while a step is about to replace it. */
export async function mustBe(version: string | undefined, at: string): Promise<void> {
  if ((await versionOf(at)) !== version)
    throw new AdvisedError('it has just been changed. Nothing was done.', 'Read it again.')
}

function versionFrom(hash: Hash): string {
  return hash.digest('hex').slice(0, 16)
}
