import { copyFile, rm, stat, utimes } from 'node:fs/promises'
import { ifPresent, systemPath } from '@velmora/ground'
import { placeOf } from './entries.ts'
import type { Repository } from './Repository.ts'
import { stampOf } from './settings.ts'

interface LookIndex {
  readonly stamp: string
  readonly file: Promise<string>
  /** A look that began before may still write to it. */
  readonly before?: Promise<string> | undefined
}

const known = new Map<string, LookIndex>()
let count = 0

/**
 * A copy of the index, in which git notes which files it has read and found unchanged. Without it every look at a
 * project that was unpacked or moved would read all files again, and the project's own index is the user's to change.
 */
export async function lookIndexOf(repository: Repository, folder: string): Promise<string> {
  const { join } = systemPath()
  const { own } = repository
  const index = placeOf(repository, 'index')
  const stamp = `${folder} ${await stampOf(index)}`
  const present = known.get(own)
  if (present?.stamp === stamp) return present.file
  void present?.before?.then(file => rm(file, { force: true })).catch(() => {})
  const file = copyOf(index, join(folder, `index-${++count}`))
  known.set(own, { stamp, file, before: present?.file })
  file.catch(() => known.delete(own))
  return file
}

async function copyOf(index: string, copy: string): Promise<string> {
  const status = await ifPresent(stat(index))
  if (!status?.isFile()) return copy
  await copyFile(index, copy)
  // Git reads again what changed when the index was written or later, so the copy must not seem newer.
  await utimes(copy, status.atime, (status.mtimeMs - 1) / 1000)
  return copy
}
