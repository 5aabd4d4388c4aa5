import type { BenchmarkResult } from '../../src/shared/bridge/index.ts'

const MAX_RESULTS = 8

/** Speed tests that can stand side by side: those without another model beside, unless a model has no such test. */
export function comparableResults(results: readonly BenchmarkResult[]): readonly BenchmarkResult[] {
  const aloneOnce = new Set(results.filter(isAlone).map(({ modelId }) => modelId))
  return results.filter(result => isAlone(result) || !aloneOnce.has(result.modelId)).slice(0, MAX_RESULTS)
}

const isAlone = ({ alongside }: BenchmarkResult): boolean => alongside === 0
