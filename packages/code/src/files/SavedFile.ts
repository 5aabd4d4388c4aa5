import { createHash } from 'node:crypto'
import type { Stats } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import { ifPresent, Queue, replaceFile, within } from '@velmora/ground'
import type { FileVersion } from '../types/index.ts'
import { MAX_READ } from './text.ts'

/** A formatter writes just before it ends. What was written longer before is somebody else's work. */
const SOON_MS = 3_000

/** A plug-in's command that works on a file that was just saved. */
export interface SaveHook {
  /** The plug-in's. */
  readonly name: string
  /** Never fails. Gives no code when the command was ended before it was done. */
  readonly completion: Promise<{ readonly code: number | null }>
  stop(): Promise<void>
}

/** What one may do while nobody else changes the file. */
interface Turn {
  /** None when nothing is there. */
  readonly present: Present | undefined
  /** Whether nobody but plug-ins has changed the file since that version. */
  holds(version: FileVersion): boolean
  /** Gives the plug-in's command that works on the file then, if one does. */
  write(content: Buffer, startHook: () => Promise<SaveHook | undefined>): Promise<SaveHook | undefined>
}

interface Work {
  readonly hook: SaveHook
  readonly given: Buffer
  readonly version: FileVersion
}

/**
 * A file that everybody changes in turn: the user, the agent, and the plug-ins that work on what was saved. A plug-in's
 * result counts only for the text that it was given: whoever writes next ends its work. So what is on the disk and was
 * written by none of them is known to be somebody else's.
 */
export class SavedFile {
  readonly #path: string
  readonly #turns = new Queue()
  #work: Work | undefined
  /** The last text that a plug-in has changed, and what it made of it. Both count as one version. */
  #formatted: { readonly from: FileVersion; readonly to: FileVersion } | undefined

  constructor(path: string) {
    this.#path = path
  }

  /** Lets nobody else change the file until the step is done. */
  change<T>(step: (turn: Turn) => Promise<T>): Promise<T> {
    return this.#turns.run(async () => {
      await this.#endWork()
      const found = await ifPresent(presentAt(this.#path))
      const present = found && { ...found, version: this.#saved(found.version) }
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

  async #write(
    content: Buffer,
    startHook: () => Promise<SaveHook | undefined>,
  ): Promise<SaveHook | undefined> {
    await replaceFile(this.#path, content)
    const hook = await startHook()
    if (!hook) return undefined
    const work = { hook, given: content, version: versionOf(content) }
    this.#work = work
    const finish = async () => {
      if (this.#work === work) await this.#endWork()
    }
    // What can't be read now, the next change will find.
    void hook.completion.then(() => this.#turns.run(finish)).catch(() => {})
    return hook
  }

  async #endWork(): Promise<void> {
    if (!this.#work) return
    const { hook, given, version } = this.#work
    this.#work = undefined
    const isUntouched = (await ifPresent(presentAt(this.#path)))?.version === version
    if (isUntouched || (await within(hook.completion, SOON_MS)) === 'timeout') await hook.stop()
    const { code } = await hook.completion

    const present = await ifPresent(presentAt(this.#path))
    if (!present || present.version === version) return
    if (Date.now() - present.status.mtimeMs > SOON_MS) return
    // Ended while it wrote, it may have left a part.
    if (code === null) await replaceFile(this.#path, given)
    else this.#formatted = { from: version, to: present.version }
  }
}

/** What the disk holds at a path. */
export interface Present {
  readonly status: Stats
  /** None for what is too large to be read, and for what is no file. */
  readonly bytes: Buffer | null
  readonly version: FileVersion
}

export async function presentAt(path: string): Promise<Present> {
  const status = await stat(path)
  // Reading a pipe or a device may never end.
  const bytes = status.isFile() && status.size <= MAX_READ ? await readFile(path) : null
  return { status, bytes, version: bytes ? versionOf(bytes) : `${status.size} ${status.mtimeMs}` }
}

export function versionOf(content: Buffer): FileVersion {
  return createHash('sha1').update(content).digest('base64url')
}
