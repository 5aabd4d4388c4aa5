/** Where the agent's model runs: on this computer, or at Anthropic with the user's own key. */
export type AiSource = 'local' | 'byok'

export interface AccountStatus {
  readonly state: 'signing_in' | 'signed_out' | 'expired' | 'unreachable' | 'signed_in'
  /** Empty while there is no account service. */
  readonly apiOrigin: string
  readonly aiSource: AiSource
  readonly byokSet: boolean
  readonly problem?: string | null
  readonly user?: { readonly email: string; readonly name: string; readonly emailVerified: boolean }
  readonly device?: { readonly enrolled: boolean; readonly certExpiresAt: string | null }
}

/** How long the name of a key may be. */
export const API_KEY_NAME_LIMIT = 60

export interface ApiKeyView {
  readonly id: string
  readonly name: string
  readonly prefix: string
  readonly createdAt: string
  readonly lastUsedAt: string | null
  readonly revokedAt: string | null
}

export interface AccountMethods {
  getAccountStatus(): Promise<AccountStatus>
  signIn(): Promise<AccountStatus>
  cancelSignIn(): Promise<void>
  signOut(): Promise<AccountStatus>
  refreshAccount(): Promise<AccountStatus>
  resendVerification(): Promise<AccountStatus>
  setAiSource(source: AiSource): Promise<AccountStatus>
  openAccountPage(page: 'devices' | 'account' | 'signup'): Promise<void>
  listApiKeys(): Promise<readonly ApiKeyView[]>
  createApiKey(name: string): Promise<{ readonly key: ApiKeyView; readonly secret: string }>
  revokeApiKey(keyId: string): Promise<readonly ApiKeyView[]>
}
