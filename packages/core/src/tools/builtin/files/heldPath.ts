import { constants } from 'node:fs'
import { type FileHandle, open, readlink } from 'node:fs/promises'
import { posix } from 'node:path'
import { READ_AT_ONCE } from '@velmora/ground'

interface HeldPath {
  /** Where to work on the place. */
  readonly at: string
  release(): Promise<void>
}

/** Opens a folder only to hold it, which needs no right to read it. Node has no name for this first flag of Linux. */
const HOLD = 0o10000000 | constants.O_DIRECTORY | constants.O_NOFOLLOW

/**
 * Keeps a checked place what it was while a tool uses it: somebody could put a link where one of its folders stood.
 * Linux has paths that lead through an open folder, wherever the folder's name leads by then. Elsewhere there are none,
 * and the place is used by its name. A place without a folder can't be held: what appears there wasn't checked.
 */
export async function holdPlace(place: string): Promise<HeldPath | 'no folder' | 'replaced'> {
  const byName = { at: place, release: async () => {} }
  if (process.platform !== 'linux') return byName
  const itself = await open(place, HOLD).catch(() => undefined)
  const folder = itself ?? (await open(posix.dirname(place), HOLD).catch(() => undefined))
  const name = itself ? '.' : posix.basename(place)
  if (!folder) return 'no folder'
  const path = `/proc/self/fd/${folder.fd}`
  const release = () => folder.close()
  const found = await readlink(path).catch(() => undefined)
  if (found === undefined) return { at: place, release }
  // Some drives don't tell small letters from capitals.
  if (posix.join(found, name).toLowerCase() === posix.join(place, itself ? '.' : '').toLowerCase())
    return { at: `${path}/${name}`, release }
  await release()
  return 'replaced'
}

/** Opens a file, and no link that has taken its place. It waits for no pipe. */
export function openItself(path: string, flags = constants.O_RDONLY): Promise<FileHandle> {
  return open(path, flags | READ_AT_ONCE | (constants.O_NOFOLLOW ?? 0))
}
