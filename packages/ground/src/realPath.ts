import { readlink, realpath } from 'node:fs/promises'
import { isMissing } from './ifPresent.ts'
import { systemPath } from './operatingSystem.ts'

const MAX_MISSING_LINK_TARGETS = 40

/**
 * Where a path really leads, links followed, also when nothing is there yet: a file written to it would appear at
 * this place. Nothing when the system can't tell.
 */
export async function realpathEffective(abs: string): Promise<string | undefined> {
  const { dirname, basename, join, isAbsolute, sep } = systemPath()
  let links = 0
  const follow = async (path: string): Promise<string> => {
    try {
      return await realpath(path)
    } catch (error) {
      if (!isMissing(error)) throw error
    }
    const parent = dirname(path)
    if (parent === path) return path
    const folder = await follow(parent)
    const place = join(folder, basename(path))
    const target = await readlink(place).catch(() => undefined)
    if (target === undefined) return place
    // The link's target is missing, and writing to the link would create it there.
    if (++links > MAX_MISSING_LINK_TARGETS) throw new Error('Too many links.')
    // Not joined: that would drop a ".." together with the link before it.
    return follow(isAbsolute(target) ? target : `${folder}${sep}${target}`)
  }
  return follow(abs).catch(() => undefined)
}
