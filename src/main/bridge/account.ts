import { oneOf } from '@velmora/ground/validate'
import type { AccountMethods } from '../../shared/bridge/index.ts'
import { type AccountManager, AI_SOURCES } from '../account/account.ts'
import type { Handlers } from './registerIpc.ts'

export function accountMethods(
  account: AccountManager,
): Handlers<Pick<AccountMethods, 'getAccountStatus' | 'setAiSource'>> {
  return {
    getAccountStatus: () => account.status(),
    setAiSource: source => {
      account.setAiSource(oneOf(source, 'Where models come from', AI_SOURCES))
      return account.status()
    },
  }
}
