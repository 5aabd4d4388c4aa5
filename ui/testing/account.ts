import type { AccountStatus, ApiKeyStatus } from '../../src/shared/bridge/index.ts'

export const SIGNED_OUT: AccountStatus = {
  state: 'signed_out',
  apiOrigin: 'https://account.velmora.example',
  aiSource: 'local',
  byokSet: false,
}

export const SIGNED_IN: AccountStatus = {
  ...SIGNED_OUT,
  state: 'signed_in',
  user: { email: 'ana@example.com', name: 'Ana', emailVerified: true },
  device: { enrolled: true, certExpiresAt: null },
}

export const NO_KEY: ApiKeyStatus = {
  set: false,
  source: null,
  hint: null,
  storage: { available: true, label: 'the system keyring' },
  problem: null,
}

export const STORED_KEY: ApiKeyStatus = { ...NO_KEY, set: true, source: 'stored', hint: '····x4Qz' }
