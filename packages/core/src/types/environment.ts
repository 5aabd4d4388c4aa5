/** What the system prompt says about this computer. */
export interface EnvironmentRecord {
  readonly os: string
  readonly locale: string
  readonly displays: readonly DisplayRecord[]
  /** The user's folders that aren't in the user's own folder under their English names. */
  readonly folders?: readonly FolderRecord[]
}

export interface FolderRecord {
  /** In English, such as "Downloads". */
  readonly name: string
  readonly path: string
}

export interface DisplayRecord {
  readonly id: string
  readonly primary: boolean
  /** In physical pixels, the coordinates of the desktop tools. */
  readonly bounds: { readonly x: number; readonly y: number; readonly width: number; readonly height: number }
  readonly scaleFactor: number
}
