import { useEffect, useState } from 'react'
import type { ApiKeyView } from '../../src/shared/bridge/index.ts'
import { useUnsaved } from '../store/unsaved.ts'
import { useAction } from '../store/useAction.ts'
import type { Attempt } from '../store/useAttempt.ts'

export interface ApiKeys {
  /** Those that still work; null until they have been read. */
  readonly live: readonly ApiKeyView[] | null
  /** The whole of the key made last, which nobody can show again. */
  readonly secret: string | null
  /** What the next key will be called. */
  readonly name: string
  readonly busy: boolean
  setName(name: string): void
  forgetSecret(): void
  create(): Promise<void>
  revoke(id: string): Promise<void>
}

/** The account's API keys, read whenever there is an account to ask. */
export function useApiKeys(available: boolean, attempt: Attempt['attempt']): ApiKeys {
  const [keys, setKeys] = useState<readonly ApiKeyView[] | null>(null)
  const [secret, setSecret] = useState<string | null>(null)
  const [name, setName] = useState('')
  const { busy, act } = useAction(attempt)
  useUnsaved(secret !== null)

  useEffect(() => {
    if (available) attempt(async () => setKeys(await velmora.listApiKeys()))
  }, [available, attempt])

  return {
    live: keys?.filter(key => !key.revokedAt) ?? null,
    secret,
    name,
    busy,
    setName,
    forgetSecret: () => setSecret(null),
    create: () =>
      act(async () => {
        const created = await velmora.createApiKey(name.trim() || 'My key')
        setSecret(created.secret)
        setName('')
        setKeys(await velmora.listApiKeys())
      }),
    revoke: id => act(async () => setKeys(await velmora.revokeApiKey(id))),
  }
}
