import type { UpdateTarget } from './releases/Updater.ts'
import type { Channel } from './signedManifest.ts'

export type { Channel, UpdateTarget }

/** Everything the page shows about updates. Times are ISO-8601 texts in UTC. */
export interface UpdateStatus {
  /** The one that runs. */
  readonly version: string
  /** Somebody offers new versions. */
  readonly isHosted: boolean
  readonly channel: Channel
  /** An installed build, no checkout. */
  readonly packaged: boolean
  /** Updates are looked for without being asked. */
  readonly automatic: boolean
  readonly canInstall: boolean
  readonly state: UpdateState
  /** The version that can be gone back to. */
  readonly rollback: BuildView | null
  /** How the last installation went, until the user has read it. */
  readonly notice:
    | { readonly kind: 'updated'; readonly from: string; readonly to: string }
    | {
        readonly kind: 'not_installed'
        readonly from: string
        readonly to: string
        /** The installer is still here. */
        readonly canRetry: boolean
      }
    | null
  readonly lastCheckedAt: string | null
}

export interface BuildView {
  readonly version: string
  readonly notes: readonly string[]
  readonly publishedAt: string
  /** Of its installer, in bytes. */
  readonly size: number
}

export type UpdateState =
  | { readonly phase: 'idle' | 'checking' }
  | { readonly phase: 'up_to_date'; readonly checkedAt: string; readonly message: string }
  | (BuildView & {
      readonly phase: 'available'
      /** Why it can't simply replace this version. */
      readonly reinstall: string | null
      readonly checkedAt: string
    })
  | {
      readonly phase: 'downloading'
      readonly version: string
      readonly received: number
      readonly total: number
    }
  | { readonly phase: 'ready'; readonly version: string; readonly notes: readonly string[] }
  | { readonly phase: 'installing'; readonly version: string }
  | { readonly phase: 'error'; readonly message: string; readonly retryable: boolean }

/** The interface in use. */
export interface UiStatus {
  readonly build: number
  readonly bridge: number
  readonly source: 'bundled' | 'downloaded' | 'dev'
  /** A newer build that waits for a reload. */
  readonly pending: number | null
}
