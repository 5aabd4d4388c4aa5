import { lstat } from 'node:fs/promises'
import { ifPresent, systemPath } from '@velmora/ground'

/**
 * The path as the disk has it. Names from a Mac have their accents as characters of their own, but models write them
 * the usual way, and only a Mac takes both for one name.
 */
export async function asOnDisk(path: string): Promise<string> {
  const { dirname, basename, join } = systemPath()
  const [parent, name] = [dirname(path), basename(path)]
  if (path.normalize('NFD') === path || parent === path || (await exists(path))) return path
  const folder = await asOnDisk(parent)
  const apart = join(folder, name.normalize('NFD'))
  return (await exists(apart)) ? apart : join(folder, name)
}

async function exists(path: string): Promise<boolean> {
  return (await ifPresent(lstat(path)).catch(() => undefined)) !== undefined
}
