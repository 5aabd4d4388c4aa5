import { homedir } from 'node:os'
import { isWithin, programFolders, realpathEffective } from '@velmora/ground'

/**
 * Whether the system starts programs from a folder by their names alone, or follows what lies there, as in the user's
 * home. Whoever may bring files there at any time could have anything run, also behind a look.
 */
export async function startsPrograms(folder: string): Promise<boolean> {
  const [home, ...others] = await Promise.all([homedir(), ...(await programFolders())].map(realpathEffective))
  const holds = (place: string | undefined) => place !== undefined && isWithin(place, folder)
  return holds(home) || others.some(place => holds(place) || (place !== undefined && isWithin(folder, place)))
}
