import { isUtf8 } from 'node:buffer'
import { lstatSync, realpathSync } from 'node:fs'
import { lstat, mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, relative, resolve } from 'node:path'
import { ifPresent } from '@velmora/ground'
import { InvalidInput } from '@velmora/ground/validate'
import type { FileContent, FileEntry, FileList, ItemKind, SearchResult } from '../types/index.ts'
import { type SearchOptions, search } from './search.ts'
import { isBinary, MAX_READ } from './text.ts'
import { walk } from './walk.ts'

const HIDDEN = ['.git', '.DS_Store']
const REPLACEMENT = '\uFFFD'

/** The open project folder. Nothing outside it can be read or changed through it. */
export class Workspace {
  readonly root: string
  readonly name: string
  readonly #realRoot: string

  /** Fails when the folder doesn't exist. */
  constructor(folder: string) {
    this.root = resolve(folder)
    this.#realRoot = realpathSync.native(this.root)
    this.name = basename(this.root) || this.root
  }

  /** Where a path of the project is on this computer. A path from "/" counts from the project's top. */
  resolve(path: unknown, write = false): string {
    return this.#confine(path, write, target => target)
  }

  /** Where an item is that is itself moved or removed: it may be a link that leads anywhere. */
  #resolveItem(path: string): string {
    return this.#confine(path, true, target => (target === this.root ? target : dirname(target)))
  }

  /** `followed` gives the place that has to lie inside the project with all links followed. */
  #confine(path: unknown, write: boolean, followed: (target: string) => string): string {
    if (typeof path !== 'string' || path.includes('\0')) throw new InvalidInput('That path is not valid.')
    const target = resolve(this.root, path.replaceAll('\\', '/').replace(/^\.?\/+/, ''))
    const below = relative(this.root, target)
    if (isOutside(below)) throw new InvalidInput('That path is outside the open folder.')
    const real = relative(this.#realRoot, realpathSync.native(this.#nearestExisting(followed(target))))
    if (write && (isInGit(below) || isInGit(real)))
      throw new InvalidInput('Velmora does not write inside .git.')
    if (isOutside(real)) throw new InvalidInput('That path leads outside the open folder.')
    return target
  }

  /** The path as the project names it, with "/" between its parts. */
  rel(absolute: string): string {
    return toPosix(relative(this.root, absolute))
  }

  /** Folders first, each in natural order. */
  async list(dir: string): Promise<readonly FileEntry[]> {
    const folder = this.resolve(dir)
    const entries = (await readdir(folder, { withFileTypes: true })).filter(
      ({ name }) => !HIDDEN.includes(name),
    )
    const items = entries.map(async (entry): Promise<FileEntry> => {
      const { name } = entry
      const path = this.rel(join(folder, name))
      if (entry.isDirectory()) return { name, path, kind: 'dir', size: null }
      const status = await stat(join(folder, name)).catch(() => undefined)
      if (status?.isDirectory()) return { name, path, kind: 'dir', size: null }
      return { name, path, kind: 'file', size: status?.size ?? null }
    })
    return (await Promise.all(items)).sort(byKindAndName)
  }

  files(): Promise<FileList> {
    return walk(this.root)
  }

  search(query: string, options: SearchOptions): Promise<SearchResult> {
    return search(this.root, query, options)
  }

  async read(path: string): Promise<FileContent> {
    const file = this.resolve(path)
    const status = await stat(file)
    if (status.isDirectory()) throw new InvalidInput('That is a folder.')
    const { size, mtimeMs: mtime } = status
    const about = { path: this.rel(file), size, mtime }
    if (size > MAX_READ) return { ...about, content: null, binary: false, tooLarge: true }
    // Reading a pipe or a device may never end.
    const content = status.isFile() ? await readFile(file) : undefined
    if (!content || isBinary(content)) return { ...about, content: null, binary: true, tooLarge: false }
    return { ...about, content: content.toString('utf8'), binary: false, tooLarge: false }
  }

  async exists(path: string): Promise<boolean> {
    return (await ifPresent(lstat(this.resolve(path)))) !== undefined
  }

  /** Nothing when the file can't be read as text, for whatever reason. */
  async readText(path: string): Promise<string | null> {
    const file = await this.read(path).catch(() => undefined)
    return file?.content ?? null
  }

  /** Gives the time of the change. */
  async write(path: string, text: string): Promise<number> {
    const file = this.resolve(path, true)
    // What stands for characters that could not be read must not replace them.
    if (text.includes(REPLACEMENT)) {
      const present = await ifPresent(readFile(file))
      if (present && !isUtf8(present))
        throw new InvalidInput(
          `${basename(file)} is not saved as UTF-8, so saving it here would lose some of its characters. Convert it to UTF-8 first.`,
        )
    }
    await mkdir(dirname(file), { recursive: true })
    await writeFile(file, text)
    return (await stat(file)).mtimeMs
  }

  async create(path: string, kind: ItemKind): Promise<FileEntry> {
    const item = this.resolve(path, true)
    await refuseExisting(item)
    await mkdir(kind === 'dir' ? item : dirname(item), { recursive: true })
    if (kind === 'file') await writeFile(item, '', { flag: 'wx' })
    return { name: basename(item), path: this.rel(item), kind, size: kind === 'file' ? 0 : null }
  }

  async rename(from: string, to: string): Promise<void> {
    const [source, target] = [this.#resolveItem(from), this.#resolveItem(to)]
    if (!(await differsInCaseOnly(source, target))) await refuseExisting(target)
    await mkdir(dirname(target), { recursive: true })
    await rename(source, target)
  }

  /** With everything below it. */
  async remove(path: string): Promise<void> {
    const item = this.#resolveItem(path)
    if (item === this.root) throw new InvalidInput('The open folder itself is not removed from here.')
    await rm(item, { recursive: true, force: true })
  }

  /** A link counts as existing, whatever it leads to. */
  #nearestExisting(path: string): string {
    let place = path
    while (place !== this.root && !lstatSync(place, { throwIfNoEntry: false })) place = dirname(place)
    return place
  }
}

export function toPosix(path: string): string {
  return path.replaceAll('\\', '/')
}

function isOutside(below: string): boolean {
  return below.startsWith('..') || isAbsolute(below)
}

/**
 * Git runs programs that its own files name, so whoever writes there runs commands. On some systems other spellings
 * name the same folder.
 */
function isInGit(below: string): boolean {
  return below.split(/[\\/]/).some(part => /^\.git[. ]*(?::|$)/i.test(part))
}

async function refuseExisting(path: string): Promise<void> {
  if (await ifPresent(lstat(path))) throw new InvalidInput(`${basename(path)} already exists.`)
}

/** Where names differ by more than their case, the new spelling of a name seems to exist already. */
async function differsInCaseOnly(source: string, target: string): Promise<boolean> {
  if (source === target || source.toLowerCase() !== target.toLowerCase()) return false
  const [before, after] = await Promise.all([ifPresent(lstat(source)), ifPresent(lstat(target))])
  return before !== undefined && before.ino === after?.ino && before.dev === after.dev
}

const names = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })

function byKindAndName(a: FileEntry, b: FileEntry): number {
  return a.kind === b.kind ? names.compare(a.name, b.name) : a.kind === 'dir' ? -1 : 1
}
