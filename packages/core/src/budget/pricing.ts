import { type ClaudeModelId, MODEL_PRICES } from '../types/claudeModels.ts'

/** What a model missing from the table costs, so that spending is never undercounted. */
const DEAREST = MODEL_PRICES['claude-fable-5-1']

export interface StepTokens {
  readonly inputTokens: number
  readonly outputTokens: number
  readonly cacheWriteTokens: number
  readonly cacheReadTokens: number
}

/** US dollars of one model step, to the millionth. */
export function costOf(model: string, usage: StepTokens): number {
  // An answer may name its model with the day of its release.
  const known = [model, model.replace(/-\d{8}$/, '')].find(isPriced)
  const prices = known ? MODEL_PRICES[known] : DEAREST
  const millionths =
    usage.inputTokens * prices.input +
    usage.outputTokens * prices.output +
    usage.cacheWriteTokens * prices.cacheWrite +
    usage.cacheReadTokens * prices.cacheRead
  return Math.round(millionths) / 1_000_000
}

function isPriced(model: string): model is ClaudeModelId {
  return Object.hasOwn(MODEL_PRICES, model)
}

/** To a millionth of a dollar, so that sums of many small amounts still meet their limits. */
export function roundUsd(amount: number): number {
  return Math.round(amount * 1_000_000) / 1_000_000
}
