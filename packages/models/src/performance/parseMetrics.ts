/** What a model server has counted since it started; absent where it says nothing. */
export interface MetricsCounters {
  readonly predicted?: number
  readonly predictedSeconds?: number
  readonly prompt?: number
  readonly promptSeconds?: number
  readonly requests?: number
}

const LINES = {
  predicted: 'tokens_predicted_total',
  predictedSeconds: 'tokens_predicted_seconds_total',
  prompt: 'prompt_tokens_total',
  promptSeconds: 'prompt_seconds_total',
  requests: 'requests_processing',
} as const satisfies Record<keyof MetricsCounters, string>

export function parseMetrics(text: string): MetricsCounters {
  const found = Object.entries(LINES).flatMap(([field, name]) => {
    const [, value] = new RegExp(`^llamacpp:${name}(?:\\{[^}]*\\})?\\s+([\\d.eE+-]+)`, 'm').exec(text) ?? []
    return value === undefined ? [] : [[field, Number(value)] as const]
  })
  return Object.fromEntries(found)
}
