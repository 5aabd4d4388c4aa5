import type { AccountStatus } from '../../src/shared/bridge/index.ts'

/** Where people sign in and their other devices find this computer; nothing while there is no account service. */
export function accountSite(account: AccountStatus | null): string | undefined {
  return URL.parse(account?.apiOrigin ?? '')?.host
}
