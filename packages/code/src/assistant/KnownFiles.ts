import type { FileVersion } from '../types/index.ts'

interface Known {
  /** Null once the file is deleted; absent for what the user had typed and not saved. */
  readonly version: FileVersion | null | undefined
  /** The conversation still holds the whole text. */
  readonly whole: boolean
}

/** What the model knows of the project's files. It may replace only what it has read, as it is now. */
export class KnownFiles {
  readonly #files: Map<string, Known>

  constructor(earlier?: KnownFiles) {
    this.#files = new Map(earlier ? earlier.#files : [])
  }

  get paths(): readonly string[] {
    return [...this.#files.keys()]
  }

  /** Those that it could write anew. */
  get whole(): readonly string[] {
    return this.paths.filter(path => this.isWhole(path))
  }

  at(path: string): Known | undefined {
    return this.#files.get(path)
  }

  isWhole(path: string): boolean {
    return this.#files.get(path)?.whole === true
  }

  /** The model was told of this version: all of it, or else it knows the whole only if it did before. */
  read(path: string, version: Known['version'], whole: boolean): void {
    const known = this.#files.get(path)
    this.#files.set(path, { version, whole: whole || (known?.whole === true && known.version === version) })
  }

  /** The model has changed a piece of it, and knows as much of the rest as before. */
  changed(path: string, replaced: FileVersion | null, version: FileVersion): void {
    const known = this.#files.get(path)
    this.#files.set(path, { version, whole: known?.whole === true && known.version === replaced })
  }

  /** The text is no longer in the conversation. */
  shortened(path: string): void {
    const known = this.#files.get(path)
    if (known) this.#files.set(path, { ...known, whole: false })
  }

  forget(path: string): void {
    this.#files.delete(path)
  }
}
