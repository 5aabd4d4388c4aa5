/** A file or folder of the open project. Every path is relative to it, with "/" between its parts. */
export interface FileEntry {
  readonly name: string
  readonly path: string
  readonly kind: ItemKind
  /** In bytes; none for a folder, or when it can't be read. */
  readonly size: number | null
}

export type ItemKind = 'file' | 'dir'

/** Every file of the project but those in folders that programs fill, such as node_modules. */
export interface FileList {
  readonly files: readonly string[]
  /** There are more files than are listed. */
  readonly truncated: boolean
}

export interface FileContent {
  readonly path: string
  /** None for a binary file, one that is too large, or one that the reader knows already. An empty file has an empty text. */
  readonly content: string | null
  readonly binary: boolean
  readonly tooLarge: boolean
  readonly size: number
  /** When it was changed last, in milliseconds since 1970. */
  readonly mtime: number
  readonly version: FileVersion
}

/** Tells one content of a file from another. */
export type FileVersion = string

export interface FileSaved {
  readonly mtime: number
  /** The plug-in that now works on the file, if one does. */
  readonly ranOnSave: string | null
  /** Why a plug-in that would doesn't, with what the user can do about it. */
  readonly heldBack?: string
  readonly version: FileVersion
}

/** Nothing was written: since the version that the text was to replace, somebody else has changed the file. */
export interface FileKept {
  /** None when they have taken it away. */
  readonly present: FileVersion | null
}

export interface SearchMatch {
  readonly path: string
  /** Line and column count from 1, the column in UTF-16 units. */
  readonly line: number
  readonly col: number
  /** The line, or the part around the match when it is long. */
  readonly text: string
}

export interface SearchResult {
  readonly matches: readonly SearchMatch[]
  readonly truncated: boolean
}
