import { randomBytes } from 'node:crypto'
import type { KeyPlace } from '../system/vault.ts'

const KEY_BYTES = 32
const SERVICE = 'Velmora'
const ACCOUNT = 'master-key'

/** The user's own Keychain, which opens when they log in. */
export const keychain: KeyPlace = {
  reachable: async () => true,
  hasKey: async () => (await readKey()) !== null,
  async readKeys() {
    const known = await readKey()
    if (known) return [known]
    await (await entry()).setSecret(randomBytes(KEY_BYTES))
    const made = await readKey()
    return made ? [made] : []
  },
}

async function readKey(): Promise<Buffer | null> {
  const secret = await (await entry()).getSecret()
  return secret?.length === KEY_BYTES ? Buffer.from(secret) : null
}

/** Loaded when it is first needed: it is native, and only Macs use it. */
async function entry() {
  const { AsyncEntry } = await import('@napi-rs/keyring')
  return new AsyncEntry(SERVICE, ACCOUNT)
}
