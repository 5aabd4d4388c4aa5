import type { ChangeDesc, EditorState, StateEffect, Text } from '@codemirror/state'
import type { DiskText, TextFormat } from './diskText.ts'

/** A proposed text that the user looks through before it is saved. */
export interface Review {
  /** What it is compared with; none when the file has no earlier version. */
  readonly original: Text | null
  readonly label: string
}

/** The code that an inline edit will replace. It moves along with what is typed around it. */
export interface EditedRange {
  readonly from: number
  readonly to: number
  readonly text: string
}

/** One open file: its editor state, and what we know of the disk. */
export class OpenFile {
  readonly path: string
  state: EditorState
  /** Where the editor stood when another file took its place. */
  scroll: StateEffect<unknown> | null = null
  /** What unsaved changes are told by. */
  saved: Text
  /** What the disk held when we last read or wrote it; none without a file. */
  disk: Text | null
  format: TextFormat
  dirty = false
  review: Review | null = null
  /** A plug-in works on the file that was just saved, so that the disk differs without anybody's doing. */
  formatting = false
  edited: EditedRange | null = null
  /** Ends with the last write; two at once could leave a mixed file. */
  writing: Promise<unknown> = Promise.resolve()

  constructor(path: string, state: EditorState, { text, format }: DiskText, disk: Text | null) {
    this.path = path
    this.state = state
    this.saved = text
    this.disk = disk
    this.format = format
  }

  get clean(): boolean {
    return !this.dirty && !this.review
  }

  /** This text was read from the disk, or written to it. */
  tookDisk({ text, format }: DiskText): void {
    this.saved = text
    this.disk = text
    this.format = format
    this.formatting = false
  }

  /** Takes in a change of the document. */
  follow(changes: ChangeDesc): void {
    this.dirty = !this.state.doc.eq(this.saved)
    if (!this.edited) return
    const from = changes.mapPos(this.edited.from, 1)
    this.edited = { ...this.edited, from, to: Math.max(from, changes.mapPos(this.edited.to, -1)) }
  }
}
