import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { messageOf } from '@velmora/ground'
import type { Vault } from '../platform.ts'

const FORMAT = 1
const NONCE_BYTES = 12
const TAG_BYTES = 16

/** Where the system keeps Velmora's master keys. */
export interface KeyPlace {
  /** Whether there is such a place; who finds none says so once. */
  reachable(): Promise<boolean>
  /** Tells without asking the user for anything. */
  hasKey(): Promise<boolean>
  /** Whether the keys can be read without a question. */
  isOpen?(): Promise<boolean>
  /** The current one first; the first call makes one. */
  readKeys(): Promise<readonly Buffer[]>
}

/**
 * Seals texts with one random master key, which the system's own store of secrets keeps. The sealed bytes are the format's
 * number, the nonce, the tag and the AES-256-GCM ciphertext.
 */
export function createVault(place: KeyPlace, warn: (text: string) => void): Vault {
  let keys: Promise<readonly Buffer[]> | null = null

  const masterKeys = (): Promise<readonly Buffer[]> => {
    keys ??= place.readKeys().catch(error => {
      // Asked again next time: the keyring may have been locked.
      keys = null
      throw error
    })
    return keys
  }

  return {
    async available() {
      if (!(await place.reachable())) return false
      try {
        // Without a key nothing is sealed yet, and the user isn't asked for the keyring's password until something is.
        if (await place.hasKey()) await masterKeys()
        return true
      } catch (error) {
        warn(`protected storage is not available: ${messageOf(error)}`)
        return false
      }
    },
    isOpen: async () => (await place.isOpen?.().catch(() => false)) ?? false,
    async seal(text) {
      const [key] = await masterKeys().catch(error => {
        throw new Error(`Your system's secret storage cannot be used: ${messageOf(error)}.`)
      })
      if (!key) throw new Error("Your system's secret storage keeps nothing for Velmora.")
      return seal(key, text)
    },
    async open(data) {
      for (const [position, key] of (await masterKeys()).entries()) {
        const text = unseal(key, data)
        if (text !== null) return { text, sealAgain: position > 0 }
      }
      throw new Error('The data was sealed with a key that your secret storage no longer has.')
    },
  }
}

function seal(key: Buffer, text: string): Uint8Array {
  const nonce = randomBytes(NONCE_BYTES)
  const cipher = createCipheriv('aes-256-gcm', key, nonce)
  const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
  return Buffer.concat([Buffer.of(FORMAT), nonce, cipher.getAuthTag(), body])
}

/** Null when the data was not sealed with this key, or was changed since. */
function unseal(key: Buffer, data: Uint8Array): string | null {
  const bodyAt = 1 + NONCE_BYTES + TAG_BYTES
  if (data[0] !== FORMAT || data.length < bodyAt) return null
  const opening = createDecipheriv('aes-256-gcm', key, data.subarray(1, 1 + NONCE_BYTES))
  opening.setAuthTag(data.subarray(1 + NONCE_BYTES, bodyAt))
  try {
    return Buffer.concat([opening.update(data.subarray(bodyAt)), opening.final()]).toString('utf8')
  } catch {
    return null
  }
}
