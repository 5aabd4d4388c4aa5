import { createHash } from 'node:crypto'
import { mkdir, readdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import {
  type Logger,
  messageOf,
  Queue,
  type Redactor,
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
}

/**
 * What the user has begun to write and neither sent, saved nor thrown away: one file for each place, so that no end of
 * the page, the program or the computer loses it. Secrets are sealed; where that can't be, they stay in memory alone.
 */
export class DraftKeeper {
  readonly #with: Collaborators
  readonly #drafts = new Map<string, unknown>()
  /** The places whose files are behind. */
  readonly #behind = new Set<string>()
  readonly #loaded: Promise<void>
  readonly #turns = new Queue()
  #problem: string | undefined
  #nextTry: ReturnType<typeof setTimeout> | undefined

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
    this.#loaded = this.#load()
  }

  async list(start: string): Promise<Drafts> {
    await this.#loaded
    return Object.fromEntries([...this.#drafts].filter(([place]) => place.startsWith(start)))
  }

  /** Null ends what was begun there. */
  async keep(place: string, draft: unknown): Promise<void> {
    await this.#loaded
    if (draft === null) this.#drafts.delete(place)
    else this.#drafts.set(place, draft)
    this.#behind.add(place)
    await this.#write()
  }

  /** Whether everything is safe on the disk. */
  async settle(): Promise<boolean> {
    const isWritten = (await within(this.#write(), SETTLE_MS)) !== 'timeout'
    return isWritten && this.#behind.size === 0
  }

  async #load(): Promise<void> {
    const { folder, log } = this.#with
    const names = await readdir(folder).catch(() => [])
    const sealed: Promise<void>[] = []
    const read = async (path: string) => {
      const content: unknown = JSON.parse(await readFile(path, 'utf8'))
      if (!isRecord(content)) throw new Error('it is damaged')
      const place = textIn(content, 'place')
      if (typeof content.sealed === 'string') sealed.push(this.#unseal(place, content.sealed))
      else this.#drafts.set(place, content.draft)
    }
    await Promise.all(
      names.map(async name => {
        const path = join(folder, name)
        try {
          // Left by a program that was ended while it wrote.
          if (name.endsWith('.tmp')) await rm(path, { force: true })
          else await read(path)
        } catch (error) {
          log.warn(`drafts: could not read ${path}: ${messageOf(error)}`)
        }
      }),
    )
    await within(Promise.all(sealed), UNSEAL_MS)
  }

  /** What can't be opened now stays in its file for the next start. */
  async #unseal(place: string, sealed: string): Promise<void> {
    const { text } = await this.#with.vault.open(Buffer.from(sealed, 'base64')).catch(() => ({ text: null }))
    // The user may have begun anew there meanwhile.
    if (text !== null && !this.#drafts.has(place)) this.#drafts.set(place, JSON.parse(text))
  }

  /** Writes what is behind, and tries again later what could not be written. */
  #write(): Promise<void> {
    return this.#turns.run(() => this.#writeAll())
  }

  async #writeAll(): Promise<void> {
    const { folder, log } = this.#with
    let problem: string | undefined
    for (const place of [...this.#behind]) {
      this.#behind.delete(place)
      try {
        await this.#writeOne(join(folder, `${createHash('sha256').update(place).digest('hex')}.json`), place)
      } catch (error) {
        this.#behind.add(place)
        problem = messageOf(error)
      }
    }
    if (problem && problem !== this.#problem) log.warn(`drafts: could not keep what was begun: ${problem}`)
    this.#problem = problem
    clearTimeout(this.#nextTry)
    if (problem) this.#nextTry = setTimeout(() => void this.#write(), TRY_AGAIN_MS).unref()
  }

  async #writeOne(path: string, place: string): Promise<void> {
    const { folder } = this.#with
    const draft = this.#drafts.get(place)
    const content = draft === undefined ? undefined : await this.#withoutSecrets(place, draft)
    if (content) {
      await mkdir(folder, { recursive: true, mode: 0o700 })
      await writeFileAtomic(path, JSON.stringify({ place, ...content }), 0o600)
    } else await rm(path, { force: true })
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
