import { isRecord, numberIn } from '@velmora/ground'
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
  const response = await fetch(`${endpoint.baseUrl}/chat/completions`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${endpoint.apiKey}` },
    body: JSON.stringify({
      model: endpoint.model,
      messages: [{ role: 'user', content: BENCH_PROMPT }],
      max_tokens: 256,
      temperature: 0.7,
      stream: false,
      chat_template_kwargs: { enable_thinking: false },
    }),
    signal: AbortSignal.timeout(TIMEOUT_MS),
  })
  if (!response.ok) throw new Error(`The model answered ${response.status}.`)
  const answer: unknown = await response.json()
  const seconds = (Date.now() - startedAt) / 1000
  const tokens = figure(answer, 'usage', 'completion_tokens') ?? 0
  // The server's own clock leaves out the way there.
  const speed = figure(answer, 'timings', 'predicted_per_second') ?? (seconds > 0 ? tokens / seconds : 0)
  return {
    modelId,
    variantId,
    name,
    genTps: rounded(speed),
    promptTps: whole(figure(answer, 'timings', 'prompt_per_second')),
    firstTokenMs: whole(figure(answer, 'timings', 'prompt_ms')),
    tokens,
    at: new Date().toISOString(),
    alongside,
  }
}

function figure(answer: unknown, part: string, name: string): number | undefined {
  const record = isRecord(answer) ? answer[part] : undefined
  return isRecord(record) ? numberIn(record, name) : undefined
}

function whole(value: number | undefined): number | null {
  return value ? Math.round(value) : null
}
