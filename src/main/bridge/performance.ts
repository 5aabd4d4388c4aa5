import type { PerfService } from '@velmora/models'
import type { PerformanceMethods } from '../../shared/bridge/index.ts'
import { catalogId } from './ids.ts'
import type { Handlers } from './registerIpc.ts'

export function performanceMethods(perf: PerfService): Handlers<PerformanceMethods> {
  const optionalId = (value: unknown, name: string) =>
    value === undefined || value === null ? undefined : catalogId(value, name)
  return {
    getPerf: () => perf.view(),
    benchmarkModel: (modelId, variantId) =>
      perf.benchmark(optionalId(modelId, 'The model'), optionalId(variantId, 'The variant')),
  }
}
