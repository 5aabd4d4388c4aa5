import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Platform } from '../platform.ts'
import type { LoginOptions } from '../system/loginItem.ts'
import { createVault } from '../system/vault.ts'
import { keychain } from './keychain.ts'
import { createLaunchAgent } from './launchAgent.ts'
import { notices } from './notices.ts'

interface Options extends Pick<LoginOptions, 'command' | 'settings'> {
  readonly warn: (text: string) => void
}

/** What macOS offers besides windows, as far as it works without a program of its own. */
export function createMacServices({
  warn,
  ...starts
}: Options): Pick<Platform, 'vault' | 'notices' | 'login'> {
  return {
    vault: createVault(keychain, warn),
    notices,
    login: createLaunchAgent({ ...starts, folder: join(homedir(), 'Library/LaunchAgents') }),
  }
}
