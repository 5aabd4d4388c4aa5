interface ModelPrices {
  readonly input: number
  readonly output: number
  readonly cacheWrite: number
  readonly cacheRead: number
}

/** A model missing from the table costs as much as the dearest one, so that spending is never undercounted. */
const DEAREST: ModelPrices = { input: 10, output: 50, cacheWrite: 12.5, cacheRead: 0.25 }

/** US dollars per million tokens. */
export const MODEL_PRICES: Readonly<Record<string, ModelPrices>> = {
  'claude-opus-5-5': { input: 4, output: 20, cacheWrite: 5, cacheRead: 0.2 },
  'claude-opus-5': { input: 5, output: 25, cacheWrite: 6.25, cacheRead: 0.5 },
  'claude-sonnet-5-5': { input: 2, output: 10, cacheWrite: 2.5, cacheRead: 0.2 },
  'claude-haiku-5-5': { input: 0.1, output: 0.5, cacheWrite: 0.125, cacheRead: 0.01 },
  'claude-fable-5-1': DEAREST,
  'claude-opus-4-8': { input: 5, output: 25, cacheWrite: 6.25, cacheRead: 0.5 },
}

export interface StepTokens {
  readonly inputTokens: number
  readonly outputTokens: number
  readonly cacheWriteTokens: number
  readonly cacheReadTokens: number
}

/** US dollars of one model step, to the millionth. */
export function costOf(model: string, usage: StepTokens): number {
  const prices = Object.hasOwn(MODEL_PRICES, model) ? (MODEL_PRICES[model] ?? DEAREST) : DEAREST
  const millionths =
    usage.inputTokens * prices.input +
    usage.outputTokens * prices.output +
    usage.cacheWriteTokens * prices.cacheWrite +
    usage.cacheReadTokens * prices.cacheRead
  return Math.round(millionths) / 1_000_000
}

/** To a millionth of a dollar, so that sums of many small amounts still meet their limits. */
export function roundUsd(amount: number): number {
  return Math.round(amount * 1_000_000) / 1_000_000
}
