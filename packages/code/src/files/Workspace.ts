import { existsSync, lstatSync, realpathSync } from 'node:fs'
import { lstat, mkdir, rename, rm, rmdir, writeFile } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, relative, resolve } from 'node:path'
import { hasBin, ifPresent, isWindows, isWithin, moveToBin } from '@velmora/ground'
import { InvalidInput } from '@velmora/ground/validate'
import type {
  FileContent,
  FileEntry,
  FileKept,
  FileList,
  FileVersion,
  ItemKind,
  SearchResult,
} from '../types/index.ts'
import { listFolder } from './listFolder.ts'
import { projectFiles } from './projectFiles.ts'
import { SavedFiles } from './SavedFiles.ts'
import { type SearchOptions, search } from './search.ts'
import { type TextSaved, type TextTurn, textTurn } from './TextTurn.ts'
import { editableText, MAX_READ } from './text.ts'

const DRIVE_CLOCK_MS = 2_500
const OUTSIDE = 'That path is outside the open folder.'

/** The open project folder. Nothing outside it can be read or changed through it. */
export class Workspace {
  readonly root: string
  readonly name: string
  readonly #realRoot: string
  readonly #saved: SavedFiles
  /** When each file was last saved through here. */
  readonly #savedAt = new Map<string, number>()
  /** Those that were made for a file that was written. */
  readonly #madeFolders = new Set<string>()

  /** Fails when the folder doesn't exist. `saved` is shared by all that work on the same files. */
  constructor(folder: string, saved = new SavedFiles()) {
    this.#saved = saved
    this.root = resolve(folder)
    this.#realRoot = realpathSync.native(this.root)
    this.name = basename(this.root) || this.root
  }

  /**
   * Where a path of the project is on this computer. One from "/" is a whole path if it leads into the project, else it
   * counts from the project's top.
   */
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
    const target = this.#placeOf(path)
    const below = relative(this.root, target)
    if (isOutside(below)) throw new InvalidInput(OUTSIDE)
    const real = relative(this.#realRoot, realpathSync.native(this.#nearestExisting(followed(target))))
    if (write && (isInGit(below) || isInGit(real)))
      throw new InvalidInput('Velmora does not write inside .git.')
    if (isOutside(real)) throw new InvalidInput('That path leads outside the open folder.')
    return target
  }

  /** Models copy whole paths from what commands print, where links may have been followed. */
  #placeOf(path: string): string {
    const fromTop = toPosix(path).replace(/^\.?\/+/, '')
    if (isAbsolute(path)) {
      const top = [this.root, this.#realRoot].find(folder => isWithin(resolve(path), folder))
      if (top !== undefined) return resolve(this.root, relative(top, resolve(path)))
      const [folder = '', ...rest] = fromTop.split('/')
      // Another place of this computer, of which the project would get a copy.
      if (rest.length > 0 && !existsSync(resolve(this.root, folder))) throw new InvalidInput(OUTSIDE)
    }
    return resolve(this.root, fromTop)
  }

  /** The path as the project names it, with "/" between its parts. */
  rel(absolute: string): string {
    return toPosix(relative(this.root, absolute))
  }

  /** Folders first, each in natural order. */
  list(dir: string): Promise<readonly FileEntry[]> {
    const folder = this.resolve(dir)
    return listFolder(folder, this.rel(folder))
  }

  files(): Promise<FileList> {
    return projectFiles(this.root)
  }

  search(query: string, options: SearchOptions): Promise<SearchResult> {
    return search(this.root, query, options)
  }

  /** Leaves the content out when the file was changed last at the known time. */
  async read(path: string, known?: number): Promise<FileContent> {
    const file = this.resolve(path)
    const { status, bytes, version } = await (await this.#saved.at(file)).read(MAX_READ)
    if (status.isDirectory()) throw new InvalidInput('That is a folder.')
    const about = { path: this.rel(file), size: status.size, mtime: status.mtimeMs, version }
    // Not every drive tells two changes apart that follow each other at once.
    if (status.mtimeMs === known && Date.now() - known > DRIVE_CLOCK_MS)
      return { ...about, content: null, tooLarge: false, binary: false }
    const content = editableText(bytes)?.text ?? null
    const tooLarge = bytes === null && status.isFile()
    return { ...about, content, tooLarge, binary: content === null && !tooLarge }
  }

  /** Fails when the whole project is gone, such as with its drive. */
  async isGone(path: string): Promise<boolean> {
    return (await ifPresent(lstat(this.resolve(path)))) === undefined
  }

  /** Nothing when the file can't be read as text, for whatever reason. */
  async readText(path: string): Promise<string | null> {
    const file = await this.read(path).catch(() => undefined)
    return file?.content ?? null
  }

  /**
   * Writes the whole text, unless somebody else has changed the file, or taken it away, since the version that it
   * replaces: none for a new file. Without one it replaces whatever is there.
   */
  write(path: string, text: string, replaces?: FileVersion | null): Promise<TextSaved | FileKept> {
    return this.change(path, async ({ version, holds, isText, write }) => {
      const isKnown = replaces === version || replaces === undefined || (replaces !== null && holds(replaces))
      return isKnown || (version !== null && isText(text)) ? write(text) : { present: version }
    })
  }

  /** Nobody else changes the file during the step. */
  async change<T>(path: string, step: (turn: TextTurn) => Promise<T>): Promise<T> {
    const file = this.resolve(path, true)
    const saved = await this.#saved.at(file)
    return saved.change(turn => {
      if (turn.present && !turn.present.status.isFile())
        throw new InvalidInput(`${basename(file)} is not a file.`)
      const startHook = () => {
        this.#savedAt.set(this.rel(file), Date.now())
        return this.#saved.startHook(this, this.rel(file))
      }
      return step(textTurn(turn, { file, makeFolder: () => this.#makeFolder(dirname(file)), startHook }))
    })
  }

  async #makeFolder(folder: string): Promise<void> {
    const first = await mkdir(folder, { recursive: true })
    for (let made = folder; first !== undefined && isWithin(made, first); made = dirname(made))
      this.#madeFolders.add(made)
  }

  /** Waits until plug-ins are done with what was saved. */
  finish(): Promise<void> {
    return this.#saved.finish()
  }

  savedSince(path: string, time: number): boolean {
    return (this.#savedAt.get(path) ?? 0) >= time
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
    await this.#saved.leave(source)
    await mkdir(dirname(target), { recursive: true })
    await rename(source, target)
    await this.#saved.renamed(source, target)
  }

  /** Gives false where the system has no bin for it: then it is still there. */
  async moveToBin(path: string): Promise<boolean> {
    const item = this.#removable(path)
    await this.#saved.leave(item)
    // What the name leads to stays where it is.
    const place = join(realpathSync.native(dirname(item)), basename(item))
    if (!(await hasBin(place))) return false
    return moveToBin(place).then(
      () => true,
      () => false,
    )
  }

  /** With everything below it, and on request with the folders that were made for it and are empty then. */
  async remove(path: string, withFolders = false): Promise<void> {
    const item = this.#removable(path)
    await this.#saved.leave(item)
    await rm(item, { recursive: true, force: true })
    let folder = dirname(item)
    while (withFolders && this.#madeFolders.has(folder) && (await isRemoved(folder))) folder = dirname(folder)
  }

  #removable(path: string): string {
    const item = this.#resolveItem(path)
    if (item === this.root) throw new InvalidInput('The open folder itself is not removed from here.')
    return item
  }

  /** A link counts as existing, whatever it leads to. */
  #nearestExisting(path: string): string {
    for (let place = path; ; place = dirname(place)) {
      if (lstatSync(place, { throwIfNoEntry: false })) return place
      if (place === this.root)
        throw new InvalidInput(
          `${place} is not there any more. Bring it back, or open the project's new place.`,
        )
    }
  }
}

/** Elsewhere than on Windows, a name may hold a backslash. */
function toPosix(path: string): string {
  return isWindows() ? path.replaceAll('\\', '/') : path
}

function isOutside(below: string): boolean {
  return /^\.\.(?:[\\/]|$)/.test(below) || isAbsolute(below)
}

/**
 * Git runs programs that its own files name, so whoever writes there runs commands. On some systems other spellings
 * name the same folder.
 */
function isInGit(below: string): boolean {
  return below.split(/[\\/]/).some(part => /^\.git[. ]*(?::|$)/i.test(part))
}

/** One with something in it stays. */
function isRemoved(folder: string): Promise<boolean> {
  return rmdir(folder).then(
    () => true,
    () => false,
  )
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
