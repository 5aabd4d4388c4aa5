import { createHash } from 'node:crypto'
import { mkdir, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import {
  type Logger,
  messageOf,
  Queue,
  type Redactor,
  renameWhenFree,
  textIn,
  within,
  writeFileAtomic,
} from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import type { Vault } from '@velmora/platform'
import { BOXES, type Drafts } from '../../shared/bridge/index.ts'

/** A disk that was full may have room again. */
const TRY_AGAIN_MS = 5_000
/** Longer than any disk takes that still works. */
const SETTLE_MS = 5_000
/** A keyring may ask the user for its password first. */
const UNSEAL_MS = 1_000

interface Collaborators {
  readonly folder: string
  readonly vault: Vault
  readonly redactor: Pick<Redactor, 'redactValue'>
  readonly log: Pick<Logger, 'warn'>
  /** Hears of what a page can have now that it could not have when it asked. */
  readonly onFound?: (place: string, draft: unknown) => void
}

/** A text that no page has had yet, with its file. */
interface Waiting {
  readonly file: string
  readonly place: string
  /** Undefined until its seal could be opened. */
  draft?: unknown
  readonly sealed?: string
}

/**
 * What the user has begun to write and neither sent, saved nor thrown away: one file for each place, so that no end of
 * the page, the program or the computer loses it. Secrets are sealed; where that can't be, they stay in memory alone.
 * Where the user begins anew before a seal could be opened, the older text waits, and comes back after the newer one.
 */
export class DraftKeeper {
  readonly #with: Collaborators
  readonly #drafts = new Map<string, unknown>()
  readonly #files = new Map<string, string>()
  /** Oldest first. */
  #waiting: readonly Waiting[] = []
  /** The places whose files are behind. */
  readonly #behind = new Set<string>()
  readonly #loaded: Promise<void>
  readonly #turns = new Queue()
  #isWriting = false
  /** By place, the files that hold a newer text than its own until that has it, too. */
  readonly #notes = new Map<string, readonly Promise<string>[]>()
  #noteCount = 0
  #isLoaded = false
  #problem: string | undefined
  #nextTry: ReturnType<typeof setTimeout> | undefined

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
    this.#loaded = this.#load()
  }

  async list(start: string): Promise<Drafts> {
    await this.#loaded
    for (const { place, draft } of this.#waiting.toReversed())
      if (place.startsWith(start) && draft !== undefined && !this.#drafts.has(place)) this.#take(place, draft)
    return Object.fromEntries([...this.#drafts].filter(([place]) => place.startsWith(start)))
  }

  /** Null ends what was begun there. */
  async keep(place: string, draft: unknown): Promise<void> {
    await this.#loaded
    if (draft === null) this.#drafts.delete(place)
    else this.#take(place, draft)
    this.#behind.add(place)
    // A busy disk, or a keyring that asks for its password, can hold up what follows for long.
    if (this.#isWriting && this.#files.has(place))
      this.#notes.set(place, [...(this.#notes.get(place) ?? []), this.#note(place)])
    await this.#write()
    if (draft === null) this.#offer(place)
  }

  /** Whether everything is safe on the disk. */
  async settle(): Promise<boolean> {
    const isWritten = (await within(this.#write(), SETTLE_MS)) !== 'timeout'
    return isWritten && this.#behind.size === 0
  }

  /** In a file of its own, unless it is the one that was waiting there. */
  #take(place: string, draft: unknown): void {
    this.#drafts.set(place, draft)
    if (this.#files.has(place)) return
    const same = this.#waiting.findLast(each => each.place === place && isSame(each.draft, draft))
    this.#files.set(place, same?.file ?? this.#freeFile(place))
    this.#waiting = this.#waiting.filter(each => each !== same)
  }

  #freeFile(place: string): string {
    const name = createHash('sha256').update(place).digest('hex')
    const isTaken = (file: string) => this.#waiting.some(each => each.file === file)
    let file = `${name}.json`
    for (let number = 2; isTaken(file); number++) file = `${name}-${number}.json`
    return file
  }

  /** Gives the page what waits there, unless the user is writing something else. */
  #offer(place: string): void {
    const found = this.#waiting.findLast(each => each.place === place && each.draft !== undefined)
    if (found && !this.#drafts.has(place)) this.#with.onFound?.(place, found.draft)
  }

  async #load(): Promise<void> {
    const { folder, log } = this.#with
    const warn = (name: string, error: unknown) =>
      log.warn(`drafts: could not read ${join(folder, name)}: ${messageOf(error)}`)
    const names = () => readdir(folder).catch(() => [])
    for (const name of await this.#unfinished(await names()))
      await this.#finish(name).catch(error => warn(name, error))
    const texts = (await names()).filter(name => !name.endsWith('.tmp'))
    const found = await Promise.all(
      texts.map(name =>
        this.#read(name).catch(error => {
          warn(name, error)
          return undefined
        }),
      ),
    )
    this.#waiting = found
      .filter(each => each !== undefined)
      .toSorted((a, b) => a.file.length - b.file.length || (a.file < b.file ? -1 : 1))
    await within(this.#openSeals(), UNSEAL_MS)
    this.#isLoaded = true
  }

  /** What a program left that was ended while it wrote, the oldest first. */
  async #unfinished(names: readonly string[]): Promise<readonly string[]> {
    const timeOf = (name: string) => stat(join(this.#with.folder, name)).then(({ mtimeMs }) => mtimeMs)
    const found = names
      .filter(name => name.endsWith('.tmp'))
      .map(async name => ({ name, time: await timeOf(name).catch(() => 0) }))
    return (await Promise.all(found)).toSorted((a, b) => a.time - b.time).map(({ name }) => name)
  }

  /** Each is newer than the file of its place, if it is whole. */
  async #finish(name: string): Promise<void> {
    const { folder } = this.#with
    const path = join(folder, name)
    const [, file] = /^\.(\w.*\.json)\./.exec(name) ?? []
    const left = await this.#read(name).catch(() => undefined)
    if (file && left && left.draft !== null) return renameWhenFree(path, join(folder, file))
    if (file && left) await rm(join(folder, file), { force: true })
    await rm(path, { force: true })
  }

  async #read(file: string): Promise<Waiting> {
    const content: unknown = JSON.parse(await readFile(join(this.#with.folder, file), 'utf8'))
    if (!isRecord(content)) throw new Error('it is damaged')
    const waiting: Waiting = { file, place: textIn(content, 'place'), draft: content.draft }
    return typeof content.sealed === 'string' ? { ...waiting, sealed: content.sealed } : waiting
  }

  /** Tries again what could not be opened: the keyring may be open now. */
  async unseal(): Promise<void> {
    await this.#loaded
    await this.#openSeals()
  }

  /** What can't be opened stays in its file. */
  async #openSeals(): Promise<void> {
    const open = async (waiting: Waiting) => {
      if (waiting.sealed === undefined || waiting.draft !== undefined) return
      const bytes = Buffer.from(waiting.sealed, 'base64')
      const { text } = await this.#with.vault.open(bytes).catch(() => ({ text: null }))
      if (text === null) return
      waiting.draft = JSON.parse(text)
      if (this.#isLoaded) this.#offer(waiting.place)
    }
    await Promise.all(this.#waiting.map(open))
  }

  /** Writes what is behind, and tries again later what could not be written. */
  #write(): Promise<void> {
    return this.#turns.run(() => this.#writeAll())
  }

  async #writeAll(): Promise<void> {
    const { log } = this.#with
    let problem: string | undefined
    const places = [...this.#behind]
    this.#behind.clear()
    this.#isWriting = true
    const write = async (place: string) => {
      try {
        await this.#writeOne(place)
      } catch (error) {
        this.#behind.add(place)
        problem = messageOf(error)
      }
    }
    await Promise.all(places.map(write))
    this.#isWriting = false
    if (problem && problem !== this.#problem) log.warn(`drafts: could not keep what was begun: ${problem}`)
    this.#problem = problem
    clearTimeout(this.#nextTry)
    if (problem) this.#nextTry = setTimeout(() => void this.#write(), TRY_AGAIN_MS).unref()
  }

  async #writeOne(place: string): Promise<void> {
    const { folder } = this.#with
    const file = this.#files.get(place)
    if (file === undefined) return
    const path = join(folder, file)
    const notes = this.#notes.get(place) ?? []
    const content = await this.#contentOf(place)
    if (content) {
      await mkdir(folder, { recursive: true, mode: 0o700 })
      await writeFileAtomic(path, content, 0o600)
    } else {
      await rm(path, { force: true })
      if (!this.#drafts.has(place)) this.#files.delete(place)
    }
    for (const note of notes) await rm(await note, { force: true })
    const newer = this.#notes.get(place)?.slice(notes.length) ?? []
    if (newer.length > 0) this.#notes.set(place, newer)
    else this.#notes.delete(place)
  }

  /** Puts the newest text beside the place's file at once, where it outlives the program. Gives its path; never fails. */
  async #note(place: string): Promise<string> {
    const path = join(this.#with.folder, `.${this.#files.get(place)}.${++this.#noteCount}.tmp`)
    try {
      const content = (await this.#contentOf(place)) ?? JSON.stringify({ place, draft: null })
      await mkdir(this.#with.folder, { recursive: true, mode: 0o700 })
      await writeFile(path, content, { mode: 0o600 })
    } catch {
      // Its turn comes, and tells what is wrong.
    }
    return path
  }

  async #contentOf(place: string): Promise<string | undefined> {
    const draft = this.#drafts.get(place)
    const content = draft === undefined ? undefined : await this.#withoutSecrets(place, draft)
    return content && JSON.stringify({ place, ...content })
  }

  /** Nothing for a file that holds a secret which can't be sealed: with a gap in its place, it would be saved so. */
  async #withoutSecrets(place: string, draft: unknown) {
    const { redactor, vault } = this.#with
    const text = JSON.stringify(draft)
    const clean = redactor.redactValue(draft, 'model')
    if (JSON.stringify(clean) === text) return { draft }
    if (await vault.available().catch(() => false))
      return { sealed: Buffer.from(await vault.seal(text)).toString('base64') }
    return place.startsWith(BOXES) ? { draft: clean } : undefined
  }
}

function isSame(one: unknown, other: unknown): boolean {
  return JSON.stringify(one) === JSON.stringify(other)
}
