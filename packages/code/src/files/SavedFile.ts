import { createHash } from 'node:crypto'
import type { Stats } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import { ifPresent, Queue, replaceFile, within } from '@velmora/ground'
import type { FileVersion } from '../types/index.ts'

/** What a plug-in may take to end by itself. */
const PATIENCE_MS = 3_000
/** More than the longest text that can be saved, which may have been shorter when it was opened. */
const MAX_KEPT = 20 * 1024 * 1024

/** A plug-in's command that works on a file that was just saved. */
export interface SaveHook {
  /** The plug-in's. */
  readonly name: string
  /** It names no file, so it may change any of the project. */
  readonly ofProject: boolean
  /** Never fails. Gives no code when the command was ended before it was done. */
  readonly completion: Promise<{ readonly code: number | null }>
  stop(): Promise<void>
}

/** Lets a plug-in work on the file that was just saved, if one wants to. */
export type StartHook = () => Promise<SaveHook | undefined>

export interface Written {
  readonly version: FileVersion
  readonly mtime: number
  /** Works on the file now. */
  readonly hook: SaveHook | undefined
}

/** What one may do while nobody else changes the file. */
export interface Turn {
  /** None when nothing is there. */
  readonly present: Present | undefined
  /** Whether nobody but plug-ins has changed the file since that version. */
  holds(version: FileVersion): boolean
  write(content: Buffer, startHook: StartHook): Promise<Written>
}

interface Work {
  readonly hook: SaveHook
  /** The file as the plug-in got it. */
  readonly given: Present & { readonly bytes: Buffer }
  isDone: boolean
}

/**
 * A file that everybody changes in turn: the user, the agent, and the plug-ins that work on what was saved. A plug-in's
 * result counts only for the text that it was given: whoever writes next ends its work. So what is on the disk and was
 * written by none of them is known to be somebody else's.
 */
export class SavedFile {
  /** Changes when the file is renamed here. */
  path: string
  readonly #ofProject: Set<SaveHook>
  readonly #turns = new Queue()
  #work: Work | undefined
  /** The last text that a plug-in has changed, and what it made of it. Both count as one version. */
  #formatted: { readonly from: FileVersion; readonly to: FileVersion } | undefined

  /** `ofProject` is shared by all files: the commands that may change any of them. */
  constructor(path: string, ofProject: Set<SaveHook>) {
    this.path = path
    this.#ofProject = ofProject
  }

  /**
   * Fails when nothing is there. Reads no more than the given number of bytes. While a plug-in works on the file, which
   * it may empty before it writes, that is what it was given.
   */
  async read(most = MAX_KEPT): Promise<Present> {
    if (this.#work && !this.#work.isDone) {
      const { given } = this.#work
      return given.bytes.length > most ? { ...given, bytes: null } : given
    }
    const present = await presentAt(this.path, most)
    return { ...present, version: this.#saved(present.version) }
  }

  /** Waits until the plug-in that works on the file is done, or for as long as it may take. */
  async finish(): Promise<void> {
    if (this.#work) await within(this.#work.hook.completion, PATIENCE_MS)
    await this.settle()
  }

  /** Waits until the file is whole, with all that still works on it ended. */
  settle(): Promise<void> {
    return this.#turns.run(() => this.#endAll())
  }

  /** Lets nobody else change the file until the step is done. */
  change<T>(step: (turn: Turn) => Promise<T>): Promise<T> {
    return this.#turns.run(async () => {
      await this.#endAll()
      const present = await ifPresent(this.read())
      return step({
        present,
        holds: version => present?.version === this.#saved(version),
        write: (content, startHook) => this.#write(content, startHook),
      })
    })
  }

  /** The version that was saved before plug-ins changed it. */
  #saved(version: FileVersion): FileVersion {
    return version === this.#formatted?.to ? this.#formatted.from : version
  }

  async #write(content: Buffer, startHook: StartHook): Promise<Written> {
    await replaceFile(this.path, content)
    const status = await stat(this.path)
    const version = versionOf(content)
    const hook = await startHook()
    if (hook) this.#follow({ hook, given: { status, bytes: content, version }, isDone: false })
    return { version, mtime: status.mtimeMs, hook }
  }

  #follow(work: Work): void {
    const { hook } = work
    this.#work = work
    if (hook.ofProject) this.#ofProject.add(hook)
    const finish = async () => {
      if (this.#work === work) await this.#endWork()
    }
    // What can't be read now, the next change will find.
    void hook.completion
      .then(() => {
        work.isDone = true
        this.#ofProject.delete(hook)
        return this.#turns.run(finish)
      })
      .catch(() => {})
  }

  async #endAll(): Promise<void> {
    await this.#endWork()
    await Promise.all([...this.#ofProject].map(endSoon))
  }

  async #endWork(): Promise<void> {
    if (!this.#work) return
    const { hook, given } = this.#work
    this.#work = undefined
    const isUntouched = (await ifPresent(presentAt(this.path)))?.version === given.version
    // Stopped at work on another file, it might leave a part of that.
    const isStopped = isUntouched && !hook.ofProject
    if (isStopped) await hook.stop()
    else await endSoon(hook)
    const { code } = await hook.completion

    const present = await ifPresent(presentAt(this.path))
    if (!present || present.version === given.version) return
    // Ended just as it wrote, it may have left a part.
    if (code === null && isStopped) await replaceFile(this.path, given.bytes)
    else if (present.bytes && differsInLayout(given.bytes, present.bytes))
      this.#formatted = { from: given.version, to: present.version }
  }
}

/**
 * Whether one text is the other as a formatter writes it. Whatever else has come while that was at work, somebody else
 * may have written.
 */
function differsInLayout(one: Buffer, other: Buffer): boolean {
  for (let i = 0, j = 0; ; i++, j++) {
    while (LAYOUT.has(one[i])) i++
    while (LAYOUT.has(other[j])) j++
    if (one[i] !== other[j]) return false
    if (one[i] === undefined) return true
  }
}

const LAYOUT = new Set<number | undefined>(Buffer.from(' \t\r\n\'"`;,()'))

async function endSoon(hook: SaveHook): Promise<void> {
  if ((await within(hook.completion, PATIENCE_MS)) === 'timeout') await hook.stop()
}

/** What the disk holds at a path. */
export interface Present {
  readonly status: Stats
  /** None for what is too large to be read, and for what is no file. */
  readonly bytes: Buffer | null
  readonly version: FileVersion
}

async function presentAt(path: string, most = MAX_KEPT): Promise<Present> {
  const status = await stat(path)
  // Reading a pipe or a device may never end.
  const bytes = status.isFile() && status.size <= most ? await readFile(path) : null
  return { status, bytes, version: bytes ? versionOf(bytes) : `${status.size} ${status.mtimeMs}` }
}

function versionOf(content: Buffer): FileVersion {
  return createHash('sha1').update(content).digest('base64url')
}
