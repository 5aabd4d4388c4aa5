import type { Backend } from './catalog.ts'
import type { DownloadTaskView, LicenseView } from './downloads.ts'
import type { MoveView } from './folder.ts'
import type { Arch, GpuVendor, Os } from './hardware.ts'
import type { Fit, Recommendation, Speed, VariantFit } from './recommendation.ts'

export interface ModelChoice {
  readonly modelId: string
  readonly variantId: string
}

/** The models of this computer and all that happens to them, at one moment. */
export interface AiStatus {
  /** The folder of models and the one of runtimes are open. */
  readonly ready: boolean
  readonly dir: string
  /** Null before the first reading, like the recommendation. */
  readonly hardware: HardwareView | null
  readonly hardwareProblem: string | null
  readonly detecting: boolean
  readonly recommendation: RecommendationView | null
  readonly catalog: { readonly version: string; readonly generatedAt: string }
  readonly models: readonly ModelView[]
  readonly installed: readonly InstalledModelView[]
  readonly runtime: RuntimeView | null
  readonly server: ServerView
  /** What starts with Velmora, if `autostart` is on. */
  readonly selected: ModelChoice | null
  readonly tasks: readonly DownloadTaskView[]
  /** The model and variant whose file is being checked, joined by a colon. */
  readonly verifying: string | null
  readonly lastVerify: (ModelChoice & { readonly ok: boolean; readonly message: string }) | null
  readonly problem: string | null
  readonly autostart: boolean
  readonly companions: readonly CompanionView[]
  /** The model and variant of a companion that is being started, joined by a colon. */
  readonly companionLoading: string | null
  readonly modelsMoving: MoveView | null
}

export interface HardwareView {
  readonly os: Os
  readonly arch: Arch
  readonly cpu: string
  readonly cores: number
  readonly ramBytes: number
  readonly freeDiskBytes: number | null
  readonly gpus: readonly {
    readonly name: string
    readonly vendor: GpuVendor
    readonly vramBytes: number | null
    readonly driverVersion: string | null
  }[]
  readonly verified: boolean
  readonly detectedAt: string
}

export interface RecommendationView {
  readonly summary: string
  readonly isPossible: boolean
  readonly primary: RecommendedModel | null
  readonly alternatives: readonly RecommendedModel[]
  readonly runtime: Recommendation['runtime']
}

export type RecommendedModel = Omit<VariantFit, 'speed'>

/** A model of the catalogue. */
export interface ModelView {
  readonly id: string
  readonly name: string
  readonly family: string
  readonly publisher: string
  readonly parameters: number
  readonly capabilities: readonly string[]
  readonly tradeoffs: string
  readonly notes: readonly string[]
  readonly nativeContext: number
  readonly defaultContext: number
  readonly coding: boolean
  readonly uncensored: boolean
  /** Velmora's own model. */
  readonly builtIn: boolean
  /** Always null: Velmora's own model is shown as its own. */
  readonly madeFrom: null
  readonly upstream: { readonly repo: string; readonly revision: string; readonly baseModel: string }
  readonly license: LicenseView
  readonly variants: readonly VariantView[]
}

export interface VariantView {
  readonly id: string
  readonly quant: string
  readonly file: string
  readonly sizeBytes: number
  readonly sha256: string
  readonly qualityNote: string
  /** False while nobody has published its file. */
  readonly available: boolean
  /** "no", with 0 bytes and no reasons, before the hardware was read. */
  readonly fit: Fit
  readonly memoryBytes: number
  readonly speed: Speed | null
  readonly reasons: readonly string[]
  readonly installed: boolean
  /** It is the main model, running or starting. */
  readonly loaded: boolean
  /** It runs beside the main model. */
  readonly companion: boolean
  /** What an unfinished download has of it. */
  readonly partialBytes: number
}

export interface InstalledModelView extends ModelChoice {
  readonly name: string
  readonly quant: string
  readonly sizeBytes: number
  readonly sha256: string
  readonly installedAt: string
  readonly verifiedAt: string
  readonly loaded: boolean
  readonly selected: boolean
}

export interface RuntimeView {
  readonly build: string
  readonly version: string
  /** The build that suits this computer. */
  readonly choice: {
    readonly backend: Backend | null
    readonly buildId: string | null
    readonly supported: boolean
    readonly reason: string
    readonly downloadBytes: number
    readonly installed: boolean
  }
  readonly active: {
    readonly id: string
    readonly backend: Backend
    readonly version: string | null
    readonly devices: readonly string[]
    readonly installedAt: string
    /** It serves until the release is here that belongs to this version of Velmora. */
    readonly outdated: boolean
  } | null
  readonly installed: readonly {
    readonly id: string
    readonly backend: Backend
    readonly version: string | null
  }[]
  /** Builds that did not start here. */
  readonly failures: readonly { readonly backend: Backend; readonly reason: string; readonly at: string }[]
}

export type ServerState = 'stopped' | 'starting' | 'ready' | 'error'
/** How many layers of a model are on the graphics card. */
export type GpuLayers = number | 'all'

/** The main model. What it is and how it runs is null while it is stopped. */
export interface ServerView {
  readonly state: ServerState
  readonly modelId: string | null
  readonly variantId: string | null
  readonly context: number | null
  readonly gpuLayers: GpuLayers | null
  readonly backend: Backend | null
  readonly lastError: string | null
  readonly restarts: number
}

/** A model that runs beside the main one. */
export interface CompanionView extends ModelChoice {
  readonly name: string
  readonly state: ServerState
  readonly context: number | null
  readonly gpuLayers: GpuLayers | null
  readonly lastError: string | null
  readonly memoryBytes: number
  readonly onGraphicsBytes: number
}
