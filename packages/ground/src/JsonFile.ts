import { mkdir, readFile, rename } from 'node:fs/promises'
import { ifPresent } from './ifPresent.ts'
import { systemPath } from './operatingSystem.ts'
import { Queue } from './Queue.ts'
import { writeFileAtomic } from './writeWhole.ts'

const FOR_THE_USER_ALONE = 0o600

/**
 * A small state file that one service owns: it reads the file when it starts, keeps the state itself and writes it
 * whole after a change. A crash leaves the old state or the new one, and a damaged file is never lost.
 */
export class JsonFile<State> {
  readonly #path: string
  readonly #check: (content: unknown) => State | undefined
  readonly #queue = new Queue()
  #condition: 'unread' | 'sound' | 'damaged' = 'unread'
  #text = ''
  #waiting: Promise<void> | undefined

  /** `check` throws, or gives nothing, for content that it can't take, such as that of a newer version. */
  constructor(path: string, check: (content: unknown) => State | undefined) {
    this.#path = path
    this.#check = check
  }

  /** Nothing when there is no file, or a damaged one. Fails when the file can't be read at all. */
  read(): Promise<State | undefined> {
    return this.#queue.run(() => this.#read())
  }

  /** Whether the last reading found a file that `check` can't take. The next write sets it aside. */
  get damaged(): boolean {
    return this.#condition === 'damaged'
  }

  /** Keeps the file under another name, which it gives, and leaves its place empty. */
  setAside(): Promise<string> {
    return this.#queue.run(() => this.#setAside())
  }

  /** Done when this state, or one that was given after it, is safely on the disk. */
  write(state: State): Promise<void> {
    this.#text = `${JSON.stringify(state, null, 2)}\n`
    this.#waiting ??= this.#queue.run(() => {
      this.#waiting = undefined
      return this.#replace(this.#text)
    })
    return this.#waiting
  }

  async #read(): Promise<State | undefined> {
    const text = await ifPresent(readFile(this.#path, 'utf8'))
    const state = text === undefined ? undefined : this.#parse(text)
    this.#condition = text !== undefined && state === undefined ? 'damaged' : 'sound'
    return state
  }

  #parse(text: string): State | undefined {
    try {
      return this.#check(JSON.parse(text))
    } catch {
      return undefined
    }
  }

  async #replace(text: string): Promise<void> {
    if (this.#condition === 'unread') await this.#read()
    if (this.damaged) await this.#setAside()
    await mkdir(systemPath().dirname(this.#path), { recursive: true })
    await writeFileAtomic(this.#path, text, FOR_THE_USER_ALONE)
  }

  async #setAside(): Promise<string> {
    const kept = `${this.#path}.corrupt-${Date.now()}`
    await rename(this.#path, kept)
    this.#condition = 'sound'
    return kept
  }
}
