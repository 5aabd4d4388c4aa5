import { basename, dirname, join, sep } from 'node:path'
import { realpathEffective } from '@velmora/ground'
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
    const place = (await realpathEffective(path)) ?? path
    const known = this.#files.get(place)
    if (known) return known
    const file = new SavedFile(place, this.#ofProject)
    this.#files.set(place, file)
    return file
  }

  /** Waits until plug-ins are done with every file, or for as long as they may take. */
  async finish(): Promise<void> {
    await Promise.all([...this.#files.values()].map(file => file.finish()))
  }

  /** Waits until every file is whole. */
  async settle(): Promise<void> {
    await Promise.all([...this.#files.values()].map(file => file.settle()))
  }

  /** Lets nothing that works on an item, or on what is below it, bring it back once it is gone. */
  async leave(path: string): Promise<void> {
    const item = await itemAt(path)
    await Promise.all(this.#within(item).map(file => file.settle()))
  }

  /** An item has a new name, and what is known of the files there goes with it. */
  async renamed(from: string, to: string): Promise<void> {
    const [old, item] = await Promise.all([itemAt(from), itemAt(to)])
    for (const file of this.#within(old)) {
      this.#files.delete(file.path)
      file.path = item + file.path.slice(old.length)
      this.#files.set(file.path, file)
    }
  }

  #within(item: string): readonly SavedFile[] {
    return [...this.#files.values()].filter(({ path }) => path === item || path.startsWith(item + sep))
  }
}

/** The item may itself be a link, which is not what it leads to. */
async function itemAt(path: string): Promise<string> {
  const folder = dirname(path)
  return join((await realpathEffective(folder)) ?? folder, basename(path))
}
