import type { LocalEndpoint } from '@velmora/core/types'
import { metricsOf } from '@velmora/inference'
import { type MetricsCounters, parseMetrics } from './parseMetrics.ts'

const TIMEOUT_MS = 1_500

/** What a model's server has counted, unless it doesn't answer now. */
export async function countersOf(
  endpoint: Pick<LocalEndpoint, 'baseUrl' | 'apiKey'>,
  signal = AbortSignal.timeout(TIMEOUT_MS),
): Promise<MetricsCounters | undefined> {
  const text = await metricsOf(endpoint, signal)
  return text === undefined ? undefined : parseMetrics(text)
}
