import { existsSync } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, join, parse } from 'node:path'
import { userFolders } from '../system/userFolders.ts'

export interface Entry {
  readonly name: string
  readonly path: string
  readonly isFolder: boolean
}

const MAX_ENTRIES = 2000

/** What a folder shows: folders first, then the files that may be chosen. Hidden entries stay hidden. */
export async function listFolder(
  folder: string,
  isWanted: (file: string) => boolean,
): Promise<{ readonly entries: readonly Entry[]; readonly more: number }> {
  const found = await readdir(folder, { withFileTypes: true })
  const entries = await Promise.all(
    found
      .filter(({ name }) => !name.startsWith('.'))
      .map(async entry => {
        const path = join(folder, entry.name)
        const isFolder = entry.isSymbolicLink() ? await isDirectory(path) : entry.isDirectory()
        return { name: entry.name, path, isFolder }
      }),
  )
  const shown = entries.filter(({ name, isFolder }) => isFolder || isWanted(name))
  const { compare } = new Intl.Collator(undefined, { numeric: true })
  shown.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || compare(a.name, b.name))
  return { entries: shown.slice(0, MAX_ENTRIES), more: Math.max(0, shown.length - MAX_ENTRIES) }
}

export async function isDirectory(path: string): Promise<boolean> {
  return stat(path).then(
    status => status.isDirectory(),
    () => false,
  )
}

/** Where most searches begin. */
export function listPlaces(): readonly Entry[] {
  const home = homedir()
  const own = userFolders().map(({ path }) => path)
  const drives =
    process.platform === 'win32'
      ? [...'CDEFGHIJKLMNOPQRSTUVWXYZ'].map(letter => `${letter}:\\`)
      : [parse(home).root]
  return [
    { name: 'Home', path: home, isFolder: true },
    ...[...own, ...drives]
      .filter(path => path !== home && existsSync(path))
      .map(path => ({ name: basename(path) || rootName(path), path, isFolder: true })),
  ]
}

function rootName(path: string): string {
  return path === '/' ? 'Computer' : path
}
