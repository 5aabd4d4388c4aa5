import type { Stats } from 'node:fs'
import {
  lstat,
  mkdir,
  readdir,
  readFile,
  readlink,
  rm,
  stat,
  statfs,
  symlink,
  unlink,
  utimes,
} from 'node:fs/promises'
import {
  defaultRedactor,
  digestOf,
  ifPresent,
  newId,
  replaceFile,
  systemPath,
  textOfFile,
  writeFileAtomic,
  writeNew,
} from '@velmora/ground'
import { type Clock, systemClock } from '@velmora/ground/clock'
import type { ApprovalDetail } from '../../../types/approval.ts'
import {
  type EarlierFile,
  earlierFileIn,
  FOR_THE_USER_ALONE,
  KEPT_MS,
  type KeptForStep,
  together,
  untilOf,
} from './EarlierFile.ts'
import { MAX_BYTES, mustBe, versionOf, versionOfBytes } from './fileVersion.ts'
import type { Place } from './guardPath.ts'
import { openItself } from './heldPath.ts'
import { whatGoes } from './whatGoes.ts'

/** What nobody was told of is kept for the latest steps on a file only: a schedule may write one every minute. */
const MAX_UNTOLD = 20

/** What came into files later, and would go with what their earlier text takes the place of. */
export interface Later {
  readonly value: string
  readonly version: string
}

/** The step, the path, or both. */
interface Wanted {
  readonly id?: string | undefined
  readonly path?: string
  /** The step that looks for it, which may have kept something itself by now. */
  readonly not?: string
}

/**
 * Keeps what agents replace or delete for a month, for the user alone. It lies in Velmora's own data, which no agent may
 * read.
 */
export class EarlierFiles {
  readonly #folder: string
  readonly #clock: Clock

  constructor(folder: string, clock: Clock = systemClock) {
    this.#folder = folder
    this.#clock = clock
  }

  /** Whether it can be kept as it is now. A full disk must not fill up with what the user deletes for that reason. */
  async canKeep(entry: Stats): Promise<boolean> {
    if (entry.isSymbolicLink()) return true
    if (!entry.isFile() || entry.size > MAX_BYTES) return false
    await this.#makeFolder()
    const { bavail, bsize } = await statfs(this.#folder)
    return bavail * bsize > entry.size + 4 * MAX_BYTES
  }

  /** Keeps what lies at a place for the step that is about to change it. */
  async keep(
    id: string,
    { abs: path, real: place }: Pick<Place, 'abs' | 'real'>,
    at: string,
    isTold: boolean,
  ): Promise<void> {
    const name = entryName(path, id)
    // A step that was cut off and runs again finds its own work there.
    if (await this.#read(`${name}.json`)) return
    const kept = await this.#copy(at)
    const keptAt = this.#clock.now().toISOString()
    await this.#write(name, { id, path, place, keptAt, isTold, isBack: false, canUndo: false, ...kept })
    if (!isTold) await this.#thinOut(path)
  }

  /** Notes the version that the step put there, so that it shows when something came later. */
  async noteLeft(id: string, path: string, left: string): Promise<void> {
    const name = entryName(path, id)
    const kept = await this.#read(`${name}.json`)
    if (kept) await this.#write(name, { ...kept, left })
  }

  /** The same, unless the step has left the file as it was: then nothing needs to be kept. Gives whether it is. */
  async settle(id: string, path: string): Promise<boolean> {
    const name = entryName(path, id)
    const kept = await this.#read(`${name}.json`)
    if (!kept) return false
    const content = this.#at(kept.content)
    const left = await versionOf(path)
    const isSame = kept.isLink
      ? (await readlink(path).catch(() => undefined)) === (await readFile(content, 'utf8'))
      : left !== undefined && left === (await versionOf(content))
    if (isSame) await this.#forget(kept)
    else await this.#write(name, { ...kept, left })
    return !isSame
  }

  /** What is kept for a step, or for the latest step on a path. */
  async find(wanted: Wanted): Promise<EarlierFile | undefined> {
    return (await this.#all(wanted))[0]
  }

  /** What a file held in those of its versions that are kept. */
  async textsOf(path: string, versions: ReadonlySet<string>): Promise<readonly string[]> {
    const texts = new Map<string, string>()
    for (const { content, isLink } of versions.size > 0 ? await this.#all({ path }) : []) {
      const bytes = isLink ? undefined : await ifPresent(readFile(this.#at(content)))
      const version = bytes && versionOfBytes(bytes)
      if (version && versions.has(version)) texts.set(version, textOfFile(bytes).text)
    }
    return [...texts.values()]
  }

  async ofStep(id: string): Promise<KeptForStep | undefined> {
    return together(await this.#all({ id }))
  }

  /** The latest first. */
  async #all({ id, path, not }: Wanted): Promise<readonly EarlierFile[]> {
    const names = (await this.#names()).filter(
      name =>
        (id === undefined || name.endsWith(`-${id}.json`)) &&
        (!path || name.startsWith(nameOf(path))) &&
        (!not || !name.endsWith(`-${not}.json`)),
    )
    const found = (await Promise.all(names.map(name => this.#read(name)))).filter(each => each !== undefined)
    return found.sort((a, b) => b.keptAt.localeCompare(a.keptAt))
  }

  /** Writes it to a place that holds `present`, which may be something else by now. Gives the version that is there then. */
  async write(
    { content, isLink, permissions, changedAt }: EarlierFile,
    at: string,
    present: string | undefined,
  ): Promise<string | undefined> {
    const bytes = await readFile(this.#at(content))
    if (isLink) {
      if (await ifPresent(lstat(at))) await unlink(at)
      await symlink(bytes.toString(), at)
      return undefined
    }
    if (!(await writeNew(at, bytes, permissions))) await replaceFile(at, bytes, () => mustBe(present, at))
    // Photos are found by it. Not every drive lets it be set.
    await utimes(at, new Date(changedAt), new Date(changedAt)).catch(() => {})
    return versionOfBytes(bytes)
  }

  /** What would be gone from a place if it were put back there. */
  async whatGoes({ content, isLink }: EarlierFile, at: string): Promise<ApprovalDetail | undefined> {
    const present = await ifPresent(lstat(at))
    if (!present?.isFile()) return undefined
    const { text } = isLink ? { text: '' } : textOfFile(await readFile(this.#at(content)))
    return whatGoes(at, present.size, await defaultRedactor.redactLong(text, 'model'))
  }

  /**
   * Puts back for the user what a step took. What is there now is kept in its stead, so that this can be undone, too.
   * Where something came into a file since the step, it only tells that, unless the user has agreed to that version.
   */
  async putBack(id: string, agreed?: string): Promise<KeptForStep | Later> {
    const all = await this.#all({ id })
    const step = together(all)
    if (!step) throw new Error('What the file held before is no longer kept.')
    // Some may be back already, if the others failed.
    const due = all.filter(({ isBack }) => isBack === step.isBack)
    const later: string[] = []
    const versions: (string | undefined)[] = []
    for (const earlier of due) {
      const { path, place, left } = earlier
      const present = await ifPresent(lstat(place))
      if (present && !(await this.canKeep(present)))
        throw new Error(`Something else lies at ${path} now. Move it away first.`)
      const version = await versionOf(place)
      const goes = version === left ? undefined : await this.whatGoes(earlier, place)
      if (goes) later.push(due.length > 1 ? `${path}:\n${goes.value}` : goes.value)
      versions.push(version)
    }
    const version = digestOf(versions.map(each => each ?? null))
    if (later.length > 0 && version !== agreed) return { value: later.join('\n\n'), version }
    for (const [index, earlier] of due.entries()) await this.#exchange(earlier, versions[index])
    return together(await this.#all({ id })) ?? step
  }

  async #exchange(earlier: EarlierFile, present: string | undefined): Promise<void> {
    const { id, path, place } = earlier
    const replaced = (await ifPresent(lstat(place))) && (await this.#copy(place))
    await mkdir(systemPath().dirname(place), { recursive: true })
    const left = await this.write(earlier, place, present)
    const keptAt = this.#clock.now().toISOString()
    await this.#write(entryName(path, id), {
      ...earlier,
      ...(replaced && { ...replaced, keptAt }),
      isBack: !earlier.isBack,
      canUndo: replaced !== undefined,
      left,
    })
  }

  /** Deletes what has been kept for a month. */
  async expire(): Promise<void> {
    const now = this.#clock.now().getTime()
    for (const name of (await ifPresent(readdir(this.#folder))) ?? []) {
      const file = await ifPresent(stat(this.#at(name)))
      if (file && now - file.mtimeMs > KEPT_MS) await rm(this.#at(name), { force: true })
    }
  }

  async #copy(at: string): Promise<Pick<EarlierFile, 'content' | 'isLink' | 'permissions' | 'changedAt'>> {
    await this.#makeFolder()
    const entry = await lstat(at)
    const isLink = entry.isSymbolicLink()
    const content = newId('kept')
    const file = isLink ? undefined : await openItself(at)
    const bytes = file ? await file.readFile().finally(() => file.close()) : await readlink(at)
    await writeNew(this.#at(content), bytes, FOR_THE_USER_ALONE)
    return { content, isLink, permissions: entry.mode & 0o777, changedAt: entry.mtime.toISOString() }
  }

  async #thinOut(path: string): Promise<void> {
    const names = (await this.#names()).filter(name => name.startsWith(nameOf(path)))
    if (names.length <= MAX_UNTOLD) return
    const kept = (await Promise.all(names.map(name => this.#read(name)))).filter(each => each !== undefined)
    const untold = kept.filter(({ isTold }) => !isTold).sort((a, b) => b.keptAt.localeCompare(a.keptAt))
    for (const each of untold.slice(MAX_UNTOLD)) await this.#forget(each)
  }

  async #forget({ id, path, content }: EarlierFile): Promise<void> {
    for (const name of [`${entryName(path, id)}.json`, content]) await rm(this.#at(name), { force: true })
  }

  async #names(): Promise<readonly string[]> {
    return ((await ifPresent(readdir(this.#folder))) ?? []).filter(name => name.endsWith('.json'))
  }

  async #read(name: string): Promise<EarlierFile | undefined> {
    const text = await ifPresent(readFile(this.#at(name), 'utf8'))
    const earlier = text === undefined ? undefined : earlierFileIn(text)
    return earlier && untilOf(earlier) > this.#clock.now() ? earlier : undefined
  }

  #write(name: string, earlier: EarlierFile): Promise<void> {
    return writeFileAtomic(this.#at(`${name}.json`), JSON.stringify(earlier), FOR_THE_USER_ALONE)
  }

  async #makeFolder(): Promise<void> {
    await mkdir(this.#folder, { recursive: true, mode: 0o700 })
  }

  #at(name: string): string {
    return systemPath().join(this.#folder, name)
  }
}

/** Names of one path begin alike, so that its steps are found without reading all. */
function nameOf(path: string): string {
  return digestOf(path).slice(0, 16)
}

function entryName(path: string, id: string): string {
  return `${nameOf(path)}-${id}`
}
