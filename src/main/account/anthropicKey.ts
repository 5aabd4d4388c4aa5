import type { ApiKeyStatus } from '../../shared/bridge/index.ts'
import { type SecretStore, secretHint } from './secrets.ts'

export const ANTHROPIC_KEY = 'anthropic.apiKey'

/** The user's own key: the stored one, else the environment's. Ask at every use; it can change. */
export function anthropicKey(secrets: Pick<SecretStore, 'get'>): string | undefined {
  return secrets.get(ANTHROPIC_KEY) || environmentKey()
}

/** Why the saved key can't be read now, and what to do about it. */
export function keyTrouble(secrets: Pick<SecretStore, 'isLocked' | 'status'>): string | undefined {
  const { problem } = secrets.status(ANTHROPIC_KEY)
  if (!problem) return undefined
  return `${problem} ${secrets.isLocked(ANTHROPIC_KEY) ? 'Unlock it if it is locked.' : 'See Settings → Account and AI.'}`
}

export function environmentKey(): string | undefined {
  return process.env.ANTHROPIC_API_KEY?.trim() || undefined
}

export function apiKeyStatus(secrets: Pick<SecretStore, 'status' | 'storage'>): ApiKeyStatus {
  const { storage } = secrets
  const stored = secrets.status(ANTHROPIC_KEY)
  const { problem } = stored
  if (stored.set) return { set: true, source: 'stored', hint: stored.hint, storage, problem }
  const key = environmentKey()
  return key
    ? { set: true, source: 'environment', hint: secretHint(key), storage, problem }
    : { set: false, source: null, hint: null, storage, problem }
}
