import type { ApiKeyStatus } from '../../shared/bridge/index.ts'
import { type SecretStore, secretHint } from './secrets.ts'

export const ANTHROPIC_KEY = 'anthropic.apiKey'

/** The user's own key: the stored one, else the environment's. Ask at every use; it can change. */
export function anthropicKey(secrets: Pick<SecretStore, 'get'>): string | undefined {
  return secrets.get(ANTHROPIC_KEY) || environmentKey()
}

/** Why the saved key can't be used now, and what to do about it; nothing where none is saved. */
export function keyTrouble(secrets: Pick<SecretStore, 'has' | 'status' | 'storage'>): string | undefined {
  const { set, problem } = secrets.status(ANTHROPIC_KEY)
  if (set || !problem || !secrets.has(ANTHROPIC_KEY)) return undefined
  return secrets.storage.available ? problem : `${problem} Unlock it if it is locked.`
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
