export interface UiStatus {
  readonly build: number
  readonly bridge: number
  readonly source: 'bundled' | 'downloaded' | 'dev'
  /** A newer interface build that waits for a reload. */
  readonly pending: number | null
}

export interface LiveInterfaceMethods {
  getUiStatus(): Promise<UiStatus>
  uiReady(): Promise<void>
  reloadUi(): Promise<void>
}
