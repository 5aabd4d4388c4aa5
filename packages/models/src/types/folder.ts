/** Model files on their way to another folder, in bytes. */
export interface MoveView {
  readonly done: number
  readonly total: number
  readonly to: string
}

/** Where new model files go. */
export interface ModelsFolderView {
  readonly path: string
  /** Whether the user chose it. */
  readonly custom: boolean
  readonly defaultPath: string
  /** Null when the drive can't say. */
  readonly freeBytes: number | null
  readonly usedBytes: number
  readonly moving: MoveView | null
  /** Why a chosen folder can't be used now. */
  readonly problem: string | null
}

/** What choosing a folder would take. */
export interface ModelsFolderPreview {
  readonly path: string
  readonly freeBytes: number | null
  readonly moveBytes: number
  readonly enoughToMove: boolean
  /** Whether new files go there already. */
  readonly same: boolean
}
