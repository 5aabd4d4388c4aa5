/** The load of this computer at one moment. */
export interface PerfSample {
  /** Milliseconds since 1970. */
  readonly t: number
  /** In percent, like `gpu`. */
  readonly cpu: number
  readonly ramBytes: number
  /** Null, like `vramBytes`, when no graphics card can be read. */
  readonly gpu: number | null
  readonly vramBytes: number | null
  /** Tokens per second of all running models; null when none runs. */
  readonly tps: number | null
}

/** How fast a running model reads and writes, in tokens per second. */
export interface ModelSpeed {
  readonly modelId: string
  readonly variantId: string
  readonly name: string
  /** The main model, not one that runs beside it. */
  readonly primary: boolean
  /** Null while it writes nothing. */
  readonly nowTps: number | null
  /** On average since it was loaded; null before it wrote anything. */
  readonly genTps: number | null
  readonly promptTps: number | null
  readonly tokensTotal: number
  readonly busy: boolean
}

/** One speed test. */
export interface BenchmarkResult {
  readonly modelId: string
  readonly variantId: string
  readonly name: string
  readonly genTps: number
  readonly promptTps: number | null
  readonly firstTokenMs: number | null
  readonly tokens: number
  readonly at: string
  /** How many other models were running. */
  readonly alongside: number
}

export interface PerfView {
  /** Of the last three minutes of watching, the oldest first. */
  readonly samples: readonly PerfSample[]
  readonly ramTotalBytes: number
  readonly gpu: { readonly name: string; readonly totalBytes: number; readonly tempC: number | null } | null
  readonly models: readonly ModelSpeed[]
  /** The newest first. */
  readonly benchmarks: readonly BenchmarkResult[]
  /** The model and variant under test, joined by a colon. */
  readonly benchmarking: string | null
  readonly intervalMs: number
}
