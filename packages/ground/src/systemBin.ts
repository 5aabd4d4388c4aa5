import { access, constants, lstat, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { ifPresent } from './ifPresent.ts'
import { isWindows, systemPath } from './operatingSystem.ts'

/**
 * Whether the system keeps what is deleted there, as far as one can tell before. `place` is where links lead. Drives on
 * the network have no bin, nor has an account without a home. What lies in a bin would only get another name there.
 */
export async function hasBin(place: string): Promise<boolean> {
  if (IN_BIN.test(place)) return false
  const { dirname, join, parse } = systemPath()
  if (isWindows())
    // Anywhere else Windows deletes at once, without a word.
    return /^[A-Z]:/i.test(place) && (await isThere(join(parse(place).root, '$Recycle.Bin')))
  if (process.platform === 'darwin') return true
  const [home, folder] = await Promise.all([homedir(), dirname(place)].map(each => ifPresent(stat(each))))
  if (!home || !folder) return false
  if (home.dev === folder.dev) return mayWrite(homedir())
  let top = dirname(place)
  while (dirname(top) !== top && (await stat(dirname(top))).dev === folder.dev) top = dirname(top)
  return mayWrite(top)
}

/** The bins of Windows, macOS and Linux, there also those of other drives. */
const IN_BIN = /[\\/](?:\$Recycle\.Bin|\.Trash(?:es|-\d+)?|share[\\/]Trash[\\/]files)[\\/]/i

/** Moves a file or folder there. When that fails, it is still in its place. */
export async function moveToBin(place: string): Promise<void> {
  const { default: trash } = await import('trash')
  await trash(place, { glob: false })
  if (await isThere(place)) throw new Error('The bin of this computer did not take it.')
}

async function isThere(path: string): Promise<boolean> {
  return (await ifPresent(lstat(path))) !== undefined
}

function mayWrite(folder: string): Promise<boolean> {
  return access(folder, constants.W_OK).then(
    () => true,
    () => false,
  )
}
