import type { FileVersion } from '../types/index.ts'

interface Known {
  /** Null once the file is deleted; absent for what the user had typed and not saved. */
  readonly version: FileVersion | null | undefined
  /** All of it, as long as the conversation holds that. */
  readonly text: string | undefined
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
    return this.#files.get(path)?.text !== undefined
  }

  /** The model was told of this version: its whole text, or else it knows that only if it did before. */
  read(path: string, version: Known['version'], text?: string): void {
    const known = this.#files.get(path)
    const isSame = version !== undefined && known?.version === version
    this.#files.set(path, { version, text: text ?? (isSame ? known.text : undefined) })
  }

  /** The model has changed a piece of it, and knows as much of the rest as before. */
  changed(path: string, replaced: FileVersion | null, version: FileVersion, text: string): void {
    const known = this.#files.get(path)
    const isKnown = known?.text !== undefined && known.version === replaced
    this.#files.set(path, { version, text: isKnown ? text : undefined })
  }

  /** The text is no longer in the conversation. */
  shortened(path: string): void {
    const known = this.#files.get(path)
    if (known) this.#files.set(path, { ...known, text: undefined })
  }

  forget(path: string): void {
    this.#files.delete(path)
  }
}
