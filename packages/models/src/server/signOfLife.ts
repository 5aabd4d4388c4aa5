import type { LocalEndpoint } from '@velmora/core/types'
import { pause, until } from '@velmora/ground'
import { countersOf } from '../performance/countersOf.ts'
import type { MetricsCounters } from '../performance/parseMetrics.ts'

const SECOND_MS = 1_000
const SHORTEST_MS = 60 * SECOND_MS
/** Less than a task waits for an answer. */
const LONGEST_MS = 540 * SECOND_MS
/** How much of a conversation a server reads in one step. */
const STEP_TOKENS = 2_048
/** Later steps take longer, and other programs want the processor too. */
const ALLOWANCE = 10

/**
 * How long a server may say nothing of itself. It speaks between two steps of its work, each of which takes a second on
 * a graphics card and minutes on a slow processor, and not at all once one of them hangs.
 */
export function longestSilence({ prompt = 0, promptSeconds = 0 }: MetricsCounters = {}): number {
  if (prompt === 0) return LONGEST_MS
  const stepMs = (STEP_TOKENS * promptSeconds * SECOND_MS) / prompt
  return Math.min(Math.max(ALLOWANCE * stepMs, SHORTEST_MS), LONGEST_MS)
}

/** What the server has counted; nothing when it was silent for too long, or doesn't run any more. */
export async function signOfLife(
  endpoint: Pick<LocalEndpoint, 'baseUrl' | 'apiKey'>,
  isRunning: () => boolean,
  timeoutMs: number,
): Promise<MetricsCounters | undefined> {
  const asked = new AbortController()
  let sign: MetricsCounters | undefined
  const hear = async () => {
    while (!asked.signal.aborted && !sign) {
      sign = await countersOf(endpoint, asked.signal)
      if (!sign) await pause(SECOND_MS)
    }
  }
  void hear()
  await until(() => sign !== undefined || !isRunning(), timeoutMs)
  asked.abort()
  return sign
}
