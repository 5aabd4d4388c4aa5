import { constants } from 'node:fs'
import { access, mkdir, rmdir, stat } from 'node:fs/promises'
import { ifPresent, systemPath } from '@velmora/ground'
import { holdPlace } from './heldPath.ts'

/** The folders that a file would need and that aren't there, the outermost first. Throws when nothing can be made there. */
export async function missingFolders(file: string): Promise<readonly string[]> {
  const { dirname } = systemPath()
  const missing: string[] = []
  let folder = dirname(file)
  for (; !(await ifPresent(stat(folder))); folder = dirname(folder)) {
    // A drive that isn't there.
    if (dirname(folder) === folder) throw new Error('its folder does not exist.')
    missing.unshift(folder)
  }
  await access(folder, constants.W_OK)
  return missing
}

/** Makes them, and gives what takes them away again while they are empty. */
export async function makeFolders(missing: readonly string[]): Promise<() => Promise<void>> {
  const made: string[] = []
  const undo = async () => {
    for (const folder of made.toReversed()) await rmdir(folder).catch(() => {})
  }
  try {
    for (const folder of missing) {
      const held = await holdPlace(folder)
      if (typeof held === 'string') throw new Error('its folder was replaced while it was used.')
      await mkdir(held.at).finally(() => held.release())
      made.push(folder)
    }
    return undo
  } catch (error) {
    await undo()
    throw error
  }
}
