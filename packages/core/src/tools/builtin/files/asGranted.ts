import { realpath } from 'node:fs/promises'
import { isWithin, systemPath } from '@velmora/ground'

/** A place with all links followed, by the name under which it was allowed: that may be one of a link or a drive. */
export async function asGranted(place: string, directories: readonly string[]): Promise<string> {
  const { join, relative } = systemPath()
  for (const folder of directories) {
    const real = await realpath(folder).catch(() => undefined)
    if (real !== undefined && isWithin(place, real)) return join(folder, relative(real, place))
  }
  return place
}
