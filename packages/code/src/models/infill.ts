import { type LocalEndpoint, withoutThoughts } from '@velmora/core/types'
import { askLocal, fillIn, ModelFailure, NO_THINKING } from '@velmora/inference'
import { fencedCode } from '../types/fencedCode.ts'

export interface Infill {
  readonly text: string
  /** Whether the model can fill in by itself, and not only when it is asked to in words. */
  readonly infillWorked: boolean
}

/** What a local model would write between two texts. */
export async function infill(
  target: LocalEndpoint,
  prefix: string,
  suffix: string,
  signal: AbortSignal,
  canInfill: boolean,
): Promise<Infill> {
  const filled = canInfill ? await complete(target, prefix, suffix, signal) : undefined
  if (filled !== undefined) return { text: filled, infillWorked: true }
  return { text: await askInWords(target, prefix, suffix, signal), infillWorked: false }
}

/** Nothing when the server can't do that for this model. */
async function complete(
  target: LocalEndpoint,
  prefix: string,
  suffix: string,
  signal: AbortSignal,
): Promise<string | undefined> {
  const body = {
    input_prefix: prefix,
    input_suffix: suffix,
    n_predict: 96,
    temperature: 0.1,
    top_k: 40,
    stop: ['\n\n\n'],
    cache_prompt: true,
  }
  try {
    return await fillIn(target, body, signal)
  } catch (error) {
    if (error instanceof ModelFailure && isForGood(error)) return undefined
    throw error
  }
}

/** Other failures pass, as while the model still loads, and the next completion tries again. */
function isForGood({ refusal }: ModelFailure): boolean {
  return refusal !== undefined && (refusal.status < 500 || refusal.status === NOT_SUPPORTED)
}

const NOT_SUPPORTED = 501

const INSTRUCTIONS =
  'You complete code. Reply with ONLY the text that goes at <CURSOR> — no explanation, no code fences, no repetition of the text around it. Keep it short: finish the current line or the next few lines.'

async function askInWords(
  target: LocalEndpoint,
  prefix: string,
  suffix: string,
  signal: AbortSignal,
): Promise<string> {
  const body = {
    messages: [
      { role: 'system', content: INSTRUCTIONS },
      { role: 'user', content: `${prefix.slice(-3_000)}<CURSOR>${suffix.slice(0, 1_200)}` },
    ],
    max_tokens: 80,
    temperature: 0.1,
    ...NO_THINKING,
    mayRepeat: true,
  } as const
  try {
    const { message } = await askLocal(target, body, signal)
    return withoutBegun(fencedCode(withoutThoughts(message.content ?? '', 'begun')), prefix)
  } catch (error) {
    if (error instanceof ModelFailure && error.kind === 'refused') return ''
    throw error
  }
}

/** Many models write the cursor's line again from its beginning. Two letters may also be part of a longer word. */
function withoutBegun(code: string, prefix: string): string {
  const begun = prefix.slice(prefix.lastIndexOf('\n') + 1).trimStart()
  const written = code.trimStart()
  return begun.length > 2 && written.startsWith(begun) ? written.slice(begun.length) : code
}
