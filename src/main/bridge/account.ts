import { oneOf, str } from '@velmora/ground/validate'
import { type AccountMethods, API_KEY_NAME_LIMIT } from '../../shared/bridge/index.ts'
import { ACCOUNT_PAGES, type AccountManager, AI_SOURCES } from '../account/AccountManager.ts'
import type { Handlers } from './registerIpc.ts'

export function accountMethods(account: AccountManager): Handlers<AccountMethods> {
  return {
    getAccountStatus: () => account.status(),
    signIn: () => account.signIn(),
    cancelSignIn: () => account.cancelSignIn(),
    signOut: () => account.signOut(),
    refreshAccount: () => account.refresh(),
    resendVerification: () => account.resendVerification(),
    setAiSource: source => {
      account.setAiSource(oneOf(source, 'Where models come from', AI_SOURCES))
      return account.status()
    },
    openAccountPage: page => account.openPage(oneOf(page, 'The page', ACCOUNT_PAGES)),
    listApiKeys: () => account.apiKeys.list(),
    createApiKey: name => account.apiKeys.create(str(name, 'The key name', { max: API_KEY_NAME_LIMIT })),
    revokeApiKey: async keyId => {
      await account.apiKeys.revoke(apiKeyId(keyId))
      return account.apiKeys.list()
    },
  }
}

function apiKeyId(value: unknown): string {
  const pattern = /^[A-Za-z0-9_-]+$/
  return str(value, 'The key', { max: 80, pattern, patternHint: 'That is not a key id.' })
}
