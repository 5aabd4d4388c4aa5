import type { Backend } from './catalog.ts'
import type { Fit } from './recommendation.ts'

/** A model's licence as the user sees it before a download. */
export interface LicenseView {
  readonly id: string
  readonly name: string
  readonly summary: string
  readonly restrictions: readonly string[]
  readonly requiresAcceptance: boolean
  readonly redistribution: string
}

/** What a download will take. Nothing is fetched before the user confirmed it. */
export interface DownloadPlan {
  readonly kind: 'model' | 'runtime'
  /** Null for a runtime. */
  readonly model: {
    readonly id: string
    readonly name: string
    readonly publisher: string
    readonly quant: string
    readonly file: string
    readonly sizeBytes: number
    readonly sha256: string
    readonly repo: string
    readonly revision: string
  } | null
  readonly license: LicenseView | null
  readonly fit: {
    readonly fit: Fit
    readonly memoryBytes: number
    readonly reasons: readonly string[]
  } | null
  /** What is still missing of the model's file. */
  readonly modelBytes: number
  /** The build of llama.cpp that comes with it; null when there is one already. */
  readonly runtime: {
    readonly backend: Backend
    readonly buildId: string
    readonly bytes: number
    readonly assets: readonly string[]
    readonly reason: string
  } | null
  readonly totalBytes: number
  /** Confirms this plan, once, for ten minutes. */
  readonly token: string
  readonly expiresAt: string
  /** Null when the drive can't say. */
  readonly freeDiskBytes: number | null
  readonly diskNeededBytes: number
  readonly freeAfterBytes: number | null
  readonly enoughDisk: boolean
}

export interface DownloadTaskView {
  /** "runtime", or "model:" with the model's and the variant's ids. */
  readonly key: string
  readonly kind: 'runtime' | 'model'
  /** Both null for the runtime. */
  readonly modelId: string | null
  readonly variantId: string | null
  readonly label: string
  /** What is being fetched, or that the runtime is unpacked and tried. */
  readonly stage: 'runtime' | 'checking' | 'model'
  readonly phase: 'downloading' | 'done' | 'paused' | 'error'
  readonly bytes: number
  readonly total: number
  /** Bytes per second. */
  readonly speed: number
  /** Why it stopped, or what it waits for while it goes on trying. */
  readonly error: DownloadFailure | null
}

/** Why a download failed, and what the user can do about it. */
export interface DownloadFailure {
  readonly code: string
  readonly message: string
  readonly retryable: boolean
}
