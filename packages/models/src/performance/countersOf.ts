import type { LocalEndpoint } from '@velmora/core/types'
import { type MetricsCounters, parseMetrics } from './parseMetrics.ts'

const TIMEOUT_MS = 1_500

/** What a model's server has counted, unless it doesn't answer now. */
export async function countersOf(
  { baseUrl, apiKey }: Pick<LocalEndpoint, 'baseUrl' | 'apiKey'>,
  signal = AbortSignal.timeout(TIMEOUT_MS),
): Promise<MetricsCounters | undefined> {
  try {
    const response = await fetch(`${baseUrl.replace(/\/v1$/, '')}/metrics`, {
      headers: { authorization: `Bearer ${apiKey}` },
      signal,
    })
    const text = await response.text()
    return response.ok ? parseMetrics(text) : undefined
  } catch {
    return undefined
  }
}
