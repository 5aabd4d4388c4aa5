import { realpath } from 'node:fs/promises'
import { basename, dirname, join, sep } from 'node:path'
import { SavedFile, type SaveHook } from './SavedFile.ts'

type StartHookFor = (project: { readonly root: string }, path: string) => Promise<SaveHook | undefined>

/** The files that were changed here, each under one name, however it was reached. */
export class SavedFiles {
  /** Lets a plug-in work on a file that was just saved, if one wants to. */
  readonly startHook: StartHookFor
  readonly #files = new Map<string, SavedFile>()
  readonly #ofProject = new Set<SaveHook>()

  constructor(startHook: StartHookFor = async () => undefined) {
    this.startHook = startHook
  }

  async at(path: string): Promise<SavedFile> {
    const place = await realpath(path).catch(() => path)
    const known = this.#files.get(place)
    if (known) return known
    const file = new SavedFile(place, this.#ofProject)
    this.#files.set(place, file)
    return file
  }

  /** Waits until every file is whole. */
  async settle(): Promise<void> {
    await Promise.all([...this.#files.values()].map(file => file.settle()))
  }

  /** Lets nothing that works on an item, or on what is below it, bring it back once it is gone. */
  async leave(path: string): Promise<void> {
    // The item may itself be a link, which is not what it leads to.
    const parent = await realpath(dirname(path)).catch(() => dirname(path))
    const item = join(parent, basename(path))
    const below = [...this.#files].filter(([place]) => place === item || place.startsWith(item + sep))
    await Promise.all(below.map(([, file]) => file.settle()))
  }
}
