import { randomBytes } from 'node:crypto'
import { open, rm } from 'node:fs/promises'
import { isRecord } from './json.ts'
import { systemPath } from './operatingSystem.ts'
import { renameWhenFree } from './renameWhenFree.ts'

// Each of these writes a text whole, and safe from a power cut, or leaves the disk as it was.

/** Whoever reads the file meanwhile sees the old content or the new, never a part. */
export async function writeFileAtomic(
  target: string,
  content: string | Uint8Array,
  permissions?: number,
): Promise<void> {
  const { basename, dirname, join } = systemPath()
  const name = basename(target)
  // A file may have the longest name that there can be.
  const start = Buffer.byteLength(name) > 200 ? name.slice(0, 50) : name
  const draft = join(dirname(target), `.${start}.velmora-${randomBytes(6).toString('hex')}.tmp`)
  await writeNew(draft, content, permissions)
  await renameWhenFree(draft, target).catch(error => removeAfter(error, draft))
}

/** Gives false when the file exists already. One that can't be written whole is removed again. */
export async function writeNew(
  path: string,
  content: string | Uint8Array,
  permissions?: number,
): Promise<boolean> {
  const file = await open(path, 'wx', permissions).catch(error => {
    if (isRecord(error) && error.code === 'EEXIST') return undefined
    throw error
  })
  if (!file) return false
  const write = async () => {
    // Opening gave at most these. Drives that know no permissions refuse to set them.
    if (permissions !== undefined) await file.chmod(permissions).catch(() => {})
    await file.writeFile(content)
    await file.sync()
  }
  const writing = write().finally(() => file.close())
  await writing.catch(error => removeAfter(error, path))
  return true
}

async function removeAfter(error: unknown, path: string): Promise<never> {
  await rm(path, { force: true }).catch(() => {})
  throw error
}
