import { realpath } from 'node:fs/promises'
import { homedir } from 'node:os'
import { isWindows, isWithin, systemPath } from '@velmora/ground'
import { isInstalled } from '@velmora/programs'

/** Whether a program was installed for this computer or its user. One of a project can be anything, such as a script. */
export async function belongsToSystem(file: string): Promise<boolean> {
  const places = [file, process.execPath, homedir()].map(each => realpath(each).catch(() => each))
  const [place = file, own, home = ''] = await Promise.all(places)
  // Velmora itself runs on it.
  if (place === own) return true
  if (isInstalled(place)) return false
  // Managers of versions keep theirs in the home folder, where no project is.
  if (isWithin(place, home)) return /^(?:\.|AppData[\\/])/i.test(systemPath().relative(home, place))
  return systemFolders().some(folder => isWithin(place, folder))
}

function systemFolders(): readonly string[] {
  if (!isWindows())
    return ['/usr', '/bin', '/opt', '/snap', '/nix/store', '/Library', '/System', '/home/linuxbrew']
  const { env } = process
  const named = [env.ProgramFiles, env['ProgramFiles(x86)'], env.ProgramData, env.SystemRoot]
  return named.flatMap(folder => folder || [])
}
