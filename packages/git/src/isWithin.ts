import { systemPath } from '@velmora/ground'

/** Whether a place is a folder or lies in it. Both have all links followed. */
export function isWithin(place: string, folder: string): boolean {
  const { isAbsolute, relative, sep } = systemPath()
  const below = relative(folder, place)
  return below !== '..' && !below.startsWith(`..${sep}`) && !isAbsolute(below)
}
