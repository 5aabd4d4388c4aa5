import { mkdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, extname, isAbsolute, join, resolve } from 'node:path'
import { messageOf } from '@velmora/ground'
import type { FileFilter } from '../platform.ts'
import { type Entry, isDirectory, listFolder } from './folders.ts'

/** What may be chosen: a folder, which can be made on the way, or a file. */
export type Wanted =
  | { readonly kind: 'folder'; readonly mayCreate: boolean }
  | { readonly kind: 'file'; readonly filter: FileFilter }

/** Where the user is while looking for a path, what is there, and what went wrong on the way. */
export class PathSearch {
  readonly wanted: Wanted
  folder = homedir()
  /** What the user has typed and didn't lead anywhere, to be mended. */
  failed: string | null = null
  entries: readonly Entry[] = []
  /** How many entries the list leaves out. */
  more = 0
  problem = ''

  constructor(wanted: Wanted) {
    this.wanted = wanted
  }

  /** Goes to a folder. Gives the path when it is a file that can be chosen. */
  async open(text: string): Promise<string | null> {
    const chosen = await this.#attempt(() => this.#go(this.#absolute(text)))
    if (this.problem) this.failed = text
    return chosen
  }

  async createFolder(name: string): Promise<void> {
    await this.#attempt(async () => {
      if (!/[^\s.]/.test(name) || basename(name) !== name)
        throw new Error('A folder needs a name without slashes.')
      const path = join(this.folder, name)
      await mkdir(path)
      return this.#go(path)
    })
  }

  async #attempt(step: () => Promise<string | null>): Promise<string | null> {
    this.problem = ''
    this.failed = null
    try {
      return await step()
    } catch (error) {
      this.problem = explain(error)
      return null
    }
  }

  async #go(path: string): Promise<string | null> {
    if (!(await isDirectory(path))) {
      await stat(path)
      if (this.#isWanted(path)) return path
      throw new Error('This file cannot be chosen here.')
    }
    const { entries, more } = await listFolder(path, name => this.#isWanted(name))
    this.folder = path
    this.entries = entries
    this.more = more
    return null
  }

  #isWanted(file: string): boolean {
    if (this.wanted.kind === 'folder') return false
    const { extensions } = this.wanted.filter
    return extensions.length === 0 || extensions.includes(extname(file).slice(1).toLowerCase())
  }

  #absolute(text: string): string {
    const path = text.trim().replace(/^~(?=$|[/\\])/, homedir())
    return isAbsolute(path) ? resolve(path) : resolve(this.folder, path)
  }
}

function explain(error: unknown): string {
  const code = error instanceof Error && 'code' in error ? error.code : ''
  if (code === 'ENOENT') return 'There is nothing at this path.'
  if (code === 'EACCES' || code === 'EPERM') return 'You have no access to this folder.'
  if (code === 'EEXIST') return 'There is already something with this name.'
  return messageOf(error)
}
