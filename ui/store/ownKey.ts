import type { AccountStatus } from '../../src/shared/bridge/index.ts'

export const OWN_KEY_LABEL = 'Claude · your Anthropic key'
export const ADD_KEY = 'Add your Anthropic key'

/** Whether tasks are sent to Anthropic. The key may also come from the environment, so that none is stored. */
export function runsOnOwnKey(account: AccountStatus | null): boolean {
  return account?.aiSource === 'byok'
}
