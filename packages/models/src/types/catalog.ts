import type { Arch, Os } from './hardware.ts'

/** What llama.cpp computes on. */
export type Backend = 'metal' | 'cuda' | 'vulkan' | 'cpu'

/** The models that Velmora offers, and the release of llama.cpp that runs them. */
export interface Catalog {
  readonly catalogVersion: string
  readonly generatedAt: string
  readonly models: readonly CatalogModel[]
  readonly runtime: RuntimeRelease
}

export interface CatalogModel {
  readonly id: string
  readonly name: string
  readonly family: string
  readonly publisher: string
  readonly upstream: {
    readonly repo: string
    readonly revision: string
    readonly baseModel: string
    readonly url: string
  }
  readonly license: ModelLicense
  readonly parameters: number
  /** Null for a dense model. */
  readonly moe: { readonly experts: number; readonly activePerToken: number } | null
  readonly layers: number
  /** The longest conversation that it understands, in tokens. */
  readonly nativeContext: number
  readonly defaultContext: number
  readonly capabilities: readonly string[]
  readonly tradeoffs: string
  readonly notes: readonly string[]
  readonly variants: readonly CatalogVariant[]
  /** Memory that each token of conversation takes; null when nobody measured it. */
  readonly kvBytesPerToken: number | null
  /** Velmora's own model, which comes with the application. */
  readonly builtIn?: true
  /** Its publisher removed what it would refuse. */
  readonly uncensored?: true
  readonly coding?: true
}

export interface ModelLicense {
  readonly id: string
  readonly name: string
  readonly summary: string
  readonly restrictions: readonly string[]
  readonly requiresAcceptance: boolean
  readonly redistribution: string
  readonly url: string
}

/** One file of a model. */
export interface CatalogVariant {
  readonly id: string
  readonly quant: string
  readonly file: string
  readonly url: string
  readonly sizeBytes: number
  readonly sha256: string
  readonly qualityNote: string
}

export interface RuntimeRelease {
  readonly name: string
  /** The release's tag: "b" and its build number. */
  readonly build: string
  readonly version: string
  readonly releaseUrl: string
  readonly builds: readonly RuntimeBuild[]
}

/** The archives of one release for one kind of computer. */
export interface RuntimeBuild {
  readonly id: string
  readonly os: Os
  readonly arch: Arch
  readonly backend: Backend
  readonly assets: readonly RuntimeAsset[]
  readonly supportedByVelmora: boolean
}

export interface RuntimeAsset {
  readonly name: string
  readonly url: string
  readonly sizeBytes: number
  readonly sha256: string
}
