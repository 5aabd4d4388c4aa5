export interface UpdateStatus {
  /** Updates are looked for without being asked. */
  readonly automatic: boolean
  readonly canInstall: boolean
  readonly state: { readonly phase: string; readonly version?: string }
  readonly notice:
    | { readonly kind: 'updated'; readonly from: string; readonly to: string }
    | {
        readonly kind: 'not_installed'
        readonly from: string
        readonly to: string
        readonly canRetry: boolean
      }
    | null
}

export interface UpdateMethods {
  getUpdateStatus(): Promise<UpdateStatus>
  installUpdate(): Promise<UpdateStatus>
  dismissUpdateNotice(): Promise<UpdateStatus>
}
