import type { LocalEndpoint } from '@velmora/core/types'
import { numberIn } from '@velmora/ground'
import { askLocal, type LocalAnswer, ModelFailure, NO_THINKING } from '@velmora/inference'
import type { LocalModelEndpoint } from '../service/localEndpoints.ts'
import type { BenchmarkResult } from '../types/index.ts'
import { rounded } from './rounded.ts'

const BENCH_PROMPT =
  'Write a short, friendly paragraph of about 120 words that explains to someone who is not technical what a graphics card does.'
const TIMEOUT_MS = 180_000

/** Has a model write one paragraph, and measures it. */
export async function speedTest(
  { endpoint, modelId, variantId, name }: LocalModelEndpoint,
  alongside: number,
): Promise<BenchmarkResult> {
  const startedAt = Date.now()
  const { usage, timings } = await write(endpoint)
  const seconds = (Date.now() - startedAt) / 1000
  const tokens = usage?.outputTokens ?? 0
  // The server's own clock leaves out the way there.
  const speed = numberIn(timings, 'predicted_per_second') ?? (seconds > 0 ? tokens / seconds : 0)
  return {
    modelId,
    variantId,
    name,
    genTps: rounded(speed),
    promptTps: whole(numberIn(timings, 'prompt_per_second')),
    firstTokenMs: whole(numberIn(timings, 'prompt_ms')),
    tokens,
    at: new Date().toISOString(),
    alongside,
  }
}

async function write(endpoint: LocalEndpoint): Promise<LocalAnswer> {
  const body = {
    messages: [{ role: 'user' as const, content: BENCH_PROMPT }],
    max_tokens: 256,
    temperature: 0.7,
    ...NO_THINKING,
    mayRepeat: true,
  }
  try {
    return await askLocal(endpoint, body, AbortSignal.timeout(TIMEOUT_MS))
  } catch (error) {
    if (!(error instanceof ModelFailure) || !error.refusal) throw error
    throw new Error(`The model answered ${error.refusal.status}.`, { cause: error })
  }
}

function whole(value: number | undefined): number | null {
  return value ? Math.round(value) : null
}
