import { networkTrouble } from '@velmora/ground'
import type { KeyCheckFailure, KeyCheckResult } from '../../shared/bridge/index.ts'

const MESSAGES: Readonly<Record<KeyCheckFailure, string>> = {
  malformed:
    "That doesn't look like an Anthropic API key. Keys start with sk-ant- and are a single line with no spaces.",
  rejected:
    "Anthropic didn't accept this key. Check that you copied all of it, or create a new key in the Anthropic Console.",
  forbidden:
    "This key isn't allowed to use the Anthropic API. Check its permissions in the Anthropic Console.",
  rate_limited: 'Anthropic is limiting requests for this key right now. Wait a moment, then try again.',
  unavailable: "Anthropic's service isn't answering properly right now. Try again in a minute.",
  network: "Velmora couldn't reach Anthropic. Check your internet connection, then try again.",
}
const KEY_SHAPE = /^sk-ant-[A-Za-z0-9_-]{16,}$/

/** Asks Anthropic whether it accepts the key, with one small request. Never fails. */
export async function checkAnthropicKey(
  key: string,
  { timeoutMs = 10_000, baseUrl = 'https://api.anthropic.com' } = {},
): Promise<KeyCheckResult> {
  if (!KEY_SHAPE.test(key)) return keyCheckFailure('malformed')
  try {
    const { ok, status, body } = await fetch(`${baseUrl}/v1/models?limit=1`, {
      headers: { 'x-api-key': key, 'anthropic-version': '2023-06-01' },
      redirect: 'error',
      signal: AbortSignal.timeout(timeoutMs),
    })
    await body?.cancel()
    return ok ? { ok } : keyCheckFailure(failureOf(status))
  } catch (error) {
    const failure = keyCheckFailure('network')
    return { ...failure, message: networkTrouble(error) ?? failure.message }
  }
}

/** For trying the page in development: the answer that `mode` names, or nothing when it names none. */
export function simulatedKeyCheck(mode: string, key: string): KeyCheckResult | undefined {
  if (!KEY_SHAPE.test(key)) return keyCheckFailure('malformed')
  if (mode === 'ok') return { ok: true }
  return isFailure(mode) && mode !== 'malformed' ? keyCheckFailure(mode) : undefined
}

export function keyCheckFailure(reason: KeyCheckFailure): Extract<KeyCheckResult, { readonly ok: false }> {
  return { ok: false, reason, message: MESSAGES[reason] }
}

function failureOf(status: number): KeyCheckFailure {
  if (status === 403) return 'forbidden'
  if (status === 429) return 'rate_limited'
  return status >= 500 ? 'unavailable' : 'rejected'
}

function isFailure(text: string): text is KeyCheckFailure {
  return Object.hasOwn(MESSAGES, text)
}
