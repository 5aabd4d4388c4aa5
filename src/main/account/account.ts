import type { SqliteStore } from '@velmora/core'
import { ACCOUNT_ORIGIN } from '../../shared/accountService.ts'
import type { AccountStatus, AiSource } from '../../shared/bridge/index.ts'
import { ANTHROPIC_KEY, anthropicKey } from './anthropicKey.ts'
import type { SecretStore } from './secrets.ts'

const AI_SOURCE = 'ai.source'
export const AI_SOURCES: readonly AiSource[] = ['local', 'byok']

interface AccountCollaborators {
  readonly store: SqliteStore
  readonly secrets: SecretStore
  /** Runs after every change that the interface shows. */
  readonly changed: () => void
}

/** Where the agent's model runs. There is no sign-in yet, so the account is always signed out. */
export class AccountManager {
  readonly #with: AccountCollaborators

  constructor(collaborators: AccountCollaborators) {
    this.#with = collaborators
  }

  status(): AccountStatus {
    return {
      state: 'signed_out',
      apiOrigin: ACCOUNT_ORIGIN,
      aiSource: this.aiSource(),
      byokSet: this.#with.secrets.status(ANTHROPIC_KEY).set,
      signInMissing: true,
      problem: null,
    }
  }

  /** The user's choice; before there is one, whoever has a key means to use it. */
  aiSource(): AiSource {
    const { store, secrets } = this.#with
    const chosen = store.getSetting(AI_SOURCE)
    return AI_SOURCES.find(source => source === chosen) ?? (anthropicKey(secrets) ? 'byok' : 'local')
  }

  setAiSource(source: AiSource): void {
    this.#with.store.setSetting(AI_SOURCE, source)
    this.#with.changed()
  }
}
