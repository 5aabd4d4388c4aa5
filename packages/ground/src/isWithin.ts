import { systemPath } from './operatingSystem.ts'

/** Whether a place is a folder or lies in it, as this system compares paths. Links are not followed. */
export function isWithin(place: string, folder: string): boolean {
  const { isAbsolute, relative, sep } = systemPath()
  const below = relative(folder, place)
  return below !== '..' && !below.startsWith(`..${sep}`) && !isAbsolute(below)
}
