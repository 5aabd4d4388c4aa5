import type { Backend } from './catalog.ts'

/** Where a model runs: on the graphics card, partly there, on the processor, or not at all. */
export type Fit = 'gpu' | 'split' | 'cpu' | 'no'
export type Speed = 'fast' | 'moderate' | 'slow'

/** How one variant would run on this computer. */
export interface VariantFit {
  readonly modelId: string
  readonly variantId: string
  readonly fit: Fit
  readonly memoryBytes: number
  /** Null when it doesn't fit. */
  readonly speed: Speed | null
  /** Sentences for the user; the first is the headline. */
  readonly reasons: readonly string[]
}

export interface Recommendation {
  readonly primary: VariantFit | null
  /** Of other models, the best first. */
  readonly alternatives: readonly VariantFit[]
  /** Every variant of the catalogue, in its order. */
  readonly all: readonly VariantFit[]
  readonly summary: string
  /** Whether any model could ever run here. */
  readonly isPossible: boolean
  readonly runtime: {
    /** Null when no model can run here. */
    readonly backend: Backend | null
    readonly supported: boolean
    readonly reason: string
  }
}
