import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { pause, Queue } from '@velmora/ground'

/** A PIN as it is kept: both in base64. */
export interface PinHash {
  readonly salt: string
  readonly hash: string
}

export interface StepUpProof {
  readonly kind: string
  readonly value: string
}

/** Proves that whoever approves something consequential from afar knows the PIN of this computer. */
export interface StepUpVerifier {
  verify(proof: StepUpProof | undefined): Promise<boolean>
  /** Milliseconds since the epoch; 0 when there is no lock. */
  lockedUntil(): number
}

export const MAX_PIN_FAILURES = 5
export const PIN_LOCKOUT_MS = 900_000
const CHECK_DELAY_MS = 120

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt)
const COST: ScryptOptions = { N: 16_384, r: 8, p: 1 }
const HASH_BYTES = 32

export async function hashPin(pin: string): Promise<PinHash> {
  const salt = randomBytes(16)
  const hash = await derive(pin.normalize('NFKC'), salt, HASH_BYTES, COST)
  return { salt: salt.toString('base64'), hash: hash.toString('base64') }
}

export async function verifyPin(pin: string, stored: PinHash): Promise<boolean> {
  const hash = Buffer.from(stored.hash, 'base64')
  if (hash.length === 0) return false
  const salt = Buffer.from(stored.salt, 'base64')
  return timingSafeEqual(hash, await derive(pin.normalize('NFKC'), salt, hash.length, COST))
}

interface PinOptions {
  readonly now?: () => number
  readonly delayMs?: number
}

export function createPinVerifier(
  pinHash: () => PinHash | undefined,
  { now = Date.now, delayMs = CHECK_DELAY_MS }: PinOptions = {},
): StepUpVerifier {
  // One after another: of many guesses at once, each must see the failures before it.
  const checks = new Queue()
  let failures = 0
  let lockedUntil = 0
  const isLocked = () => {
    // When the clock is set back, a lock lasts no longer for that.
    lockedUntil = Math.min(lockedUntil, now() + PIN_LOCKOUT_MS)
    return lockedUntil > now()
  }

  return {
    async verify(proof) {
      if (proof?.kind !== 'pin' || !pinHash()) return false
      await pause(delayMs)
      return checks.run(async () => {
        const stored = pinHash()
        if (isLocked() || !stored) return false
        if (await verifyPin(proof.value, stored)) {
          failures = 0
          return true
        }
        failures += 1
        if (failures >= MAX_PIN_FAILURES) {
          failures = 0
          lockedUntil = now() + PIN_LOCKOUT_MS
        }
        return false
      })
    },
    lockedUntil: () => (isLocked() ? lockedUntil : 0),
  }
}
