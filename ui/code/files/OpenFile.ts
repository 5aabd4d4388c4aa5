import type { ChangeDesc, EditorState, StateEffect, Text } from '@codemirror/state'
import type { FileVersion } from '../../../src/shared/bridge/index.ts'
import type { DiskFile } from './diskFile.ts'

/** A text that the user looks through beside an earlier one. */
export interface Review {
  /** What it is compared with; none when the file has no earlier version. */
  readonly original: Text | null
  readonly label: string
  /** It is the user's own, and no proposal: to look at it changes nothing, and only a question may put it back. */
  readonly isOwn: boolean
}

/** The code that an inline edit will replace. It moves along with what is typed around it. */
export interface EditedRange {
  readonly from: number
  readonly to: number
  readonly text: string
}

/** One open file: its editor state, and what we know of the disk. */
export class OpenFile {
  /** Changes when the file is renamed here. */
  path: string
  state: EditorState
  /** Where the editor stood when another file took its place, and the offset of the first line that it showed. */
  scroll: StateEffect<unknown> | null = null
  top = 0
  /** What unsaved changes are told by. */
  saved: Text
  /** What the disk held when we last read or wrote it; none without a file. */
  version: FileVersion | null
  /** When that was changed last, if we have read it. */
  readAt: number | undefined
  dirty = false
  /** Why it could not be saved, until it is. */
  problem: string | null = null
  /** Something else has changed the file, which isn't saved here. */
  changedElsewhere = false
  /** Something else has taken the file away. */
  gone = false
  /** A plug-in works on what was saved last, or did since. */
  formatted = false
  review: Review | null = null
  edited: EditedRange | null = null
  /** Ends with the last write; two at once could leave a mixed file. */
  writing: Promise<unknown> = Promise.resolve()

  constructor(path: string, state: EditorState, version: FileVersion | null) {
    this.path = path
    this.state = state
    this.saved = state.doc
    this.version = version
  }

  get clean(): boolean {
    return !this.dirty && this.review?.isOwn !== false
  }

  /** This text was read from the disk, or written to it. */
  tookDisk({ text, version, mtime }: DiskFile): void {
    this.readAt = mtime
    this.saved = text
    this.version = version
    this.problem = null
    this.changedElsewhere = false
    this.gone = false
    this.formatted = false
  }

  /** Takes in a change of the document. */
  follow(changes: ChangeDesc): void {
    this.dirty = !this.state.doc.eq(this.saved)
    if (!this.dirty) this.problem = null
    if (!this.edited) return
    const from = changes.mapPos(this.edited.from, 1)
    this.edited = { ...this.edited, from, to: Math.max(from, changes.mapPos(this.edited.to, -1)) }
  }
}
