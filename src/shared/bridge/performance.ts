export interface PerfView {
  readonly samples: readonly { readonly at: number; readonly cpu: number; readonly gpu: number | null }[]
  readonly models: readonly { readonly nowTps: number | null }[]
}

export interface PerformanceMethods {
  getPerf(): Promise<PerfView>
}
