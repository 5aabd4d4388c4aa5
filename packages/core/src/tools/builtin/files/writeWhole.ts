import { randomBytes } from 'node:crypto'
import type { Stats } from 'node:fs'
import { open, rename, rm } from 'node:fs/promises'
import { systemPath } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'

// Each of these writes a text whole or leaves the disk as it was.

/**
 * Whoever reads the file meanwhile sees the old content or the new, never a part. Who may read and run it stays
 * as it was.
 */
export async function writeViaRename(target: string, content: string, permissions?: number): Promise<void> {
  const { basename, dirname, join } = systemPath()
  const name = basename(target)
  // A file may have the longest name that there can be.
  const start = Buffer.byteLength(name) > 200 ? name.slice(0, 50) : name
  const draft = join(dirname(target), `.${start}.velmora-${randomBytes(6).toString('hex')}.tmp`)
  await writeNew(draft, content, permissions)
  await rename(draft, target).catch(error => removeAfter(error, draft))
}

/** Gives false when the file exists already. One that can't be written whole is removed again. */
export async function writeNew(path: string, content: string, permissions?: number): Promise<boolean> {
  const file = await open(path, 'wx', permissions).catch(error => {
    if (isRecord(error) && error.code === 'EEXIST') return undefined
    throw error
  })
  if (!file) return false
  const write = async () => {
    // Only where they differ: on drives that know no permissions, setting them is refused.
    const differs = permissions !== undefined && permissionsOf(await file.stat()) !== permissions
    if (differs) await file.chmod(permissions)
    await file.writeFile(content)
  }
  const writing = write().finally(() => file.close())
  await writing.catch(error => removeAfter(error, path))
  return true
}

/** When the disk is full a part may have been written, so the file gets its old length back. */
export async function append(path: string, content: string): Promise<void> {
  const file = await open(path, 'a')
  try {
    const { size } = await file.stat()
    await file.writeFile(content).catch(async error => {
      await file.truncate(size).catch(() => {})
      throw error
    })
  } finally {
    await file.close()
  }
}

export function permissionsOf({ mode }: Stats): number {
  return mode & 0o777
}

async function removeAfter(error: unknown, path: string): Promise<never> {
  await rm(path, { force: true }).catch(() => {})
  throw error
}
