import { lstat, realpath } from 'node:fs/promises'
import { shareBehind, systemPath } from '@velmora/ground'
import type { GitLine } from './gitLine.ts'

/** Given a path, these show the file that is there now. */
const SHOWS_FILES = new Set(['blame', 'diff'])

/** Where the files really are that a command shows as they are now. What isn't there is the name of a version. */
export async function shownFiles({ command, rest }: GitLine, folder: string): Promise<readonly string[]> {
  const names = SHOWS_FILES.has(command) ? rest.filter(arg => !arg.startsWith('-')) : []
  const places = await Promise.all(names.map(name => placeOfFile(systemPath().resolve(folder, name))))
  return places.filter(place => place !== undefined)
}

/** Git goes through linked folders, and shows of a link itself only where that leads. */
async function placeOfFile(path: string): Promise<string | undefined> {
  const { basename, dirname, join } = systemPath()
  // Windows signs the user in wherever it only looks at a share.
  const share = await shareBehind(path)
  if (share !== undefined) return share
  const isThere = await lstat(path).catch(() => undefined)
  return isThere && join(await realpath(dirname(path)), basename(path))
}
