/** How much of the model files has reached another folder, in bytes. */
export interface MoveProgress {
  readonly done: number
  readonly total: number
}

export interface MoveView extends MoveProgress {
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
  /** What earlier downloads and versions left, which can be removed. */
  readonly leftoverBytes: number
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
