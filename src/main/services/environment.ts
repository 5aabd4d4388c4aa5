import { readFileSync } from 'node:fs'
import { arch, homedir, release, version } from 'node:os'
import { isAbsolute, join, relative, sep } from 'node:path'
import type { DisplayRecord, EnvironmentRecord, FolderRecord } from '@velmora/core/types'
import type { Host, Platform, UserFolder } from '@velmora/platform'

/** What the agent is told about this computer; without displays when they can't be read. */
export async function environment(
  platform: Pick<Platform, 'screens'> & { readonly host: Pick<Host, 'locale' | 'userFolders'> },
): Promise<EnvironmentRecord> {
  const { system, app } = platform.host.locale()
  return {
    os: systemLabel(),
    locale: system || app || 'en-US',
    displays: await displays(platform).catch(() => []),
    folders: renamedFolders(platform.host.userFolders()),
  }
}

/** Models know the English names, and guess that the folders are there. */
export function renamedFolders(folders: readonly UserFolder[]): readonly FolderRecord[] {
  return folders
    .filter(({ name, path }) => ASKED_FOR.has(name) && path !== join(homedir(), name))
    .map(({ name, path }) => ({ name, path: fromHome(path) }))
}

const ASKED_FOR: ReadonlySet<string> = new Set(['Desktop', 'Documents', 'Downloads', 'Pictures'])

function fromHome(path: string): string {
  const way = relative(homedir(), path)
  return way.startsWith('..') || isAbsolute(way) ? path : `~/${way.split(sep).join('/')}`
}

/** In physical pixels, the coordinates of the desktop tools. */
export async function displays(platform: Pick<Platform, 'screens'>): Promise<readonly DisplayRecord[]> {
  const screens = await platform.screens()
  return screens.map(({ id, primary, physical, scale }) => ({
    id,
    primary,
    bounds: physical,
    scaleFactor: scale,
  }))
}

/** The operating system's version, release and processor architecture. */
export function systemLabel(): string {
  return `${process.platform === 'linux' ? distribution() : version()} (${release()}, ${arch()})`
}

/** What Linux itself calls its version says only how the kernel was built. */
function distribution(): string {
  try {
    const [, name] = /^PRETTY_NAME=["']?([^"'\n]+)/m.exec(readFileSync('/etc/os-release', 'utf8')) ?? []
    return name ?? 'Linux'
  } catch {
    return 'Linux'
  }
}
