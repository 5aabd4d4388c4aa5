import { open, readdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { ifPresent, programOnPath, systemPath } from '@velmora/ground'
import type { Lead } from './Lead.ts'
import { OWN_MODULES } from './pythonModules.ts'

/** Finds the files that Python would load for a module, as its own search does: a folder that it can't read is empty. */
export class PythonFolders {
  readonly #listed = new Map<string, Promise<readonly string[]>>()

  async leadsOf({ kind, path, top = path, python }: Lead): Promise<readonly Lead[]> {
    const { basename, dirname } = systemPath()
    if (kind === 'beside')
      return [...(await this.#atStart(python)), ...(await this.#named(path, name => OWN_MODULES.has(name)))]
    const name = basename(path)
    const found = await this.#module(dirname(path), name, top)
    if (kind !== 'package') return found
    const installed = await this.#installed(python)
    const isThere = (
      await Promise.all(found.map(lead => ifPresent(stat(lead.path)).catch(() => undefined)))
    ).some(Boolean)
    // A plain folder of that name comes last.
    const isFolder = found.length > 0 && !installed.has(name)
    if (isThere || isFolder) return found
    return [
      ...found,
      { path: top, kind: 'installed' },
      ...(await this.#named(top, each => installed.has(each))),
    ]
  }

  /** What stands in `folder` for a module: its text, what was compiled from it, or a folder with more of them. */
  async #module(folder: string, name: string, top: string): Promise<readonly Lead[]> {
    const { join } = systemPath()
    const entries = (await this.#list(folder)).filter(entry => nameOf(entry) === name)
    const kept = join(folder, '__pycache__')
    const made =
      entries.length > 0 ? (await this.#list(kept)).filter(entry => entry.split('.')[0] === name) : []
    const unchecked = await Promise.all(
      made.map(async entry => ((await isUnchecked(join(kept, entry))) ? [join(kept, entry)] : [])),
    )
    return [
      ...entries.map(entry => {
        if (entry === name) return { path: join(folder, name, '__init__.py'), kind: 'python', top } as const
        return { path: join(folder, entry), kind: entry.endsWith('.py') ? 'python' : 'whole', top } as const
      }),
      ...unchecked.flat().map(path => ({ path, kind: 'whole' }) as const),
    ]
  }

  async #installed(python: string | undefined): Promise<ReadonlySet<string>> {
    const entries = await Promise.all((await this.#places(python)).map(place => this.#list(place)))
    return new Set(entries.flat().map(nameOf))
  }

  /** The folders out of which Python runs files at each start, before the script. */
  async #atStart(python: string | undefined): Promise<readonly Lead[]> {
    const places = await this.#places(python)
    const entries = await Promise.all(places.map(place => this.#list(place)))
    return places.filter((_, index) => entries[index]?.length).map(path => ({ path, kind: 'place' }))
  }

  async #named(folder: string, isMeant: (name: string) => boolean): Promise<readonly Lead[]> {
    const { join } = systemPath()
    const names = new Set((await this.#list(folder)).map(nameOf).filter(isMeant))
    const leads = [...names].map(async name => {
      // Others load its parts, too.
      const parts = await this.#list(join(folder, name))
      const isPackage = parts.includes('__init__.py')
      const inside = isPackage ? parts.filter(part => part.endsWith('.py')) : []
      return [
        ...(await this.#module(folder, name, folder)),
        ...inside.map(part => ({ path: join(folder, name, part), kind: 'python', top: folder }) as const),
      ]
    })
    return (await Promise.all(leads)).flat()
  }

  /** Where installed modules are: those of the given Python, else of the one that a bare name starts. */
  async #places(python: string | undefined): Promise<readonly string[]> {
    const { dirname, join } = systemPath()
    const file = python ?? (await programOnPath('python3')) ?? (await programOnPath('python'))
    const own = file === undefined ? [] : [dirname(file), dirname(dirname(file))]
    // Some keep several versions side by side, and choose one at the start.
    const versions = await Promise.all(own.map(place => this.#inside(join(place, 'versions'))))
    const home = homedir()
    const libraries = [
      ...[...own, ...versions.flat()].flatMap(place => [
        join(place, 'Lib'),
        join(place, 'lib'),
        join(place, 'local', 'lib'),
      ]),
      join(home, '.local', 'lib'),
      join(home, 'Library', 'Python'),
      join(home, 'AppData', 'Roaming', 'Python'),
    ]
    const places = libraries.map(async library => {
      const inside = (await this.#inside(library)).filter(place => /[\\/](?:python)?\d[^\\/]*$/i.test(place))
      return [library, ...inside, ...inside.map(place => join(place, 'lib', 'python'))]
    })
    const folders = (await Promise.all(places)).flat()
    return folders.flatMap(place => [join(place, 'site-packages'), join(place, 'dist-packages')])
  }

  async #inside(folder: string): Promise<readonly string[]> {
    return (await this.#list(folder)).map(entry => systemPath().join(folder, entry))
  }

  #list(folder: string): Promise<readonly string[]> {
    const known = this.#listed.get(folder)
    if (known) return known
    const entries = readdir(folder).then(
      names => names.sort(),
      () => [],
    )
    this.#listed.set(folder, entries)
    return entries
  }
}

/** By what an entry of a folder is imported: a file, or maybe a folder. Nothing where it can't be. */
function nameOf(entry: string): string {
  return /^([\p{L}\p{N}_]+)(?:\.pyc?|(?:\.[\w-]+)?\.(?:pyd|so))?$/u.exec(entry)?.[1] ?? ''
}

/** Whether Python runs what it has once compiled without a look at the text that it came from. */
async function isUnchecked(file: string): Promise<boolean> {
  const opened = await open(file).catch(() => undefined)
  if (!opened) return false
  try {
    const { buffer, bytesRead } = await opened.read(Buffer.alloc(8), 0, 8, 0)
    return bytesRead === 8 && buffer.readUInt32LE(4) === 1
  } catch {
    return false
  } finally {
    await opened.close()
  }
}
