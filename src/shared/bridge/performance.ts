import type { PerfView } from '@velmora/models/types'

export type { BenchmarkResult, ModelSpeed, PerfSample, PerfView } from '@velmora/models/types'

export interface PerformanceMethods {
  /** Keeps the measuring going for some seconds; ask every two. */
  getPerf(): Promise<PerfView>
  /** Runs a speed test on that running model, or on the main one. */
  benchmarkModel(modelId?: string, variantId?: string): Promise<PerfView>
}
