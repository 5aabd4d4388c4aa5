import { randomBytes } from 'node:crypto'
import type { Stats } from 'node:fs'
import { access, chown, constants, open, rm, stat } from 'node:fs/promises'
import { ifPresent } from './ifPresent.ts'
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
  const draft = draftBeside(target)
  await writeNew(draft, content, permissions)
  await takePlace(draft, target).catch(error => removeAfter(error, draft))
}

/**
 * Writes a file of the user's, which stays the file that it was: all its names show the new content, and its rights and
 * owner remain. The path must be that of the file itself, not of a link. `check` runs right before, since a slow disk takes its
 * time to get there: what it throws leaves the file as it is.
 */
export async function replaceFile(
  path: string,
  content: string | Uint8Array,
  check = async () => {},
): Promise<void> {
  const present = await ifPresent(stat(path))
  if (!present) return writeFileAtomic(path, content)
  // Another file could take the place of one that may not be written.
  await access(path, constants.W_OK)
  const draft = draftBeside(path)
  try {
    if (await replaceBy(draft, path, present, content, check)) return
    await check()
    await writeOver(path, content)
  } finally {
    await rm(draft, { force: true }).catch(() => {})
  }
}

/** Gives false where no other file can take its place. The draft then still holds the new content, if there can be one. */
async function replaceBy(
  draft: string,
  path: string,
  { mode, uid, gid, nlink }: Stats,
  content: string | Uint8Array,
  check: () => Promise<void>,
): Promise<boolean> {
  try {
    await writeNew(draft, content, mode & 0o7777)
    if (nlink > 1) return false
    const made = await stat(draft)
    if (made.uid !== uid || made.gid !== gid) await chown(draft, uid, gid)
    await check()
    await takePlace(draft, path)
    return true
  } catch (error) {
    // Nothing may be added to its folder, the file belongs to somebody else, or it is itself mounted there.
    if (isRecord(error) && ['EACCES', 'EPERM', 'EBUSY'].includes(String(error.code))) return false
    throw error
  }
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

/** Where no other file can take its place. What can't be written whole gives way to the old content again. */
async function writeOver(path: string, content: string | Uint8Array): Promise<void> {
  const file = await open(path, constants.O_RDWR | (constants.O_NOFOLLOW ?? 0))
  const put = async (bytes: Uint8Array) => {
    let written = 0
    while (written < bytes.length)
      written += (await file.write(bytes, written, bytes.length - written, written)).bytesWritten
    await file.truncate(bytes.length)
    await file.sync()
  }
  try {
    const old = await file.readFile()
    await put(typeof content === 'string' ? Buffer.from(content) : content).catch(async error => {
      await put(old)
      throw error
    })
  } finally {
    await file.close()
  }
}

async function takePlace(draft: string, target: string): Promise<void> {
  await renameWhenFree(draft, target)
  // The new name is safe, too. Not every system lets a folder be opened, nor every drive.
  const folder = await open(systemPath().dirname(target)).catch(() => undefined)
  await folder
    ?.sync()
    .catch(() => {})
    .finally(() => folder.close())
}

function draftBeside(target: string): string {
  const { basename, dirname, join } = systemPath()
  const name = basename(target)
  // A file may have the longest name that there can be.
  const start = Buffer.byteLength(name) > 200 ? name.slice(0, 50) : name
  return join(dirname(target), `.${start}.velmora-${randomBytes(6).toString('hex')}.tmp`)
}

async function removeAfter(error: unknown, path: string): Promise<never> {
  await rm(path, { force: true }).catch(() => {})
  throw error
}
