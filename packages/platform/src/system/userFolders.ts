import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { isAbsolute, join } from 'node:path'
import { isWindows } from '@velmora/ground'
import type { UserFolder } from '../platform.ts'
import { readText } from '../win32/registry.ts'

/** Where the user's own folders are. Linux names them in the user's language, and on Windows they may be in OneDrive. */
export function userFolders(env: NodeJS.ProcessEnv = process.env): readonly UserFolder[] {
  const placeOf = isWindows() ? onWindows : process.platform === 'linux' ? onLinux(env) : () => undefined
  return FOLDERS.map(folder => {
    const place = placeOf(folder)
    return { name: folder.name, path: place && isAbsolute(place) ? place : join(homedir(), folder.name) }
  })
}

const FOLDERS = [
  { name: 'Desktop', linux: 'DESKTOP', windows: 'Desktop' },
  { name: 'Documents', linux: 'DOCUMENTS', windows: 'Personal' },
  { name: 'Downloads', linux: 'DOWNLOAD', windows: '{374DE290-123F-4565-9164-39C4925E467B}' },
  { name: 'Pictures', linux: 'PICTURES', windows: 'My Pictures' },
  { name: 'Music', linux: 'MUSIC', windows: 'My Music' },
  { name: 'Videos', linux: 'VIDEOS', windows: 'My Video' },
] as const

type Known = (typeof FOLDERS)[number]

const SHELL_FOLDERS = 'Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders'

function onWindows({ windows }: Known): string | undefined {
  return readText(SHELL_FOLDERS, windows)
}

/** The file has a line for each, such as XDG_DOWNLOAD_DIR="$HOME/Téléchargements". */
function onLinux(env: NodeJS.ProcessEnv): (folder: Known) => string | undefined {
  const file = join(env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs')
  const places = new Map<string, string>()
  for (const [, name = '', home, path = ''] of textOf(file).matchAll(LINE))
    places.set(name, join(home ? homedir() : '', path.replace(/\\(.)/g, '$1')))
  return ({ linux }) => places.get(linux)
}

const LINE = /^\s*XDG_([A-Z]+)_DIR\s*=\s*"(\$HOME(?=[/"]))?((?:\\.|[^"\\\n])*)"/gm

function textOf(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}
