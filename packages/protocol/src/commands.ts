import { type Key, verifyValue } from './crypto.ts'

/**
 * An instruction from a device. `sig` covers all its other fields, made with the device's present key, so they stay as
 * they came: what is wrong with them is found out after it.
 */
export interface SignedCommand {
  readonly command: Readonly<Record<string, unknown>>
  readonly hostId: string
  readonly deviceId: string
  readonly counter: unknown
  readonly nonce: unknown
  readonly issuedAt: unknown
  readonly sig: string
}

export type CommandResult =
  | { readonly ok: true; readonly data?: unknown }
  | { readonly ok: false; readonly error: string; readonly code?: string }

interface Peers {
  readonly hostId: string
  readonly deviceId: string
}

/** Whether that device signed the command for that host. */
export async function verifyCommand(key: Key, signed: SignedCommand, expected: Peers): Promise<boolean> {
  const { command, hostId, deviceId, counter, nonce, issuedAt, sig } = signed
  if (hostId !== expected.hostId || deviceId !== expected.deviceId) return false
  return holds(key, 'command', { command, hostId, deviceId, counter, nonce, issuedAt }, sig)
}

/** The new key signs for itself; the command that carries this proof is signed with the old one. */
export function verifyKeyRotation(
  newKey: Key,
  proof: string,
  { hostId, deviceId, publicKey }: Peers & { readonly publicKey: string },
): Promise<boolean> {
  return holds(newKey, 'rotate-key', { hostId, deviceId, publicKey }, proof)
}

/** A value without a canonical form was signed by nobody. */
async function holds(
  key: Key,
  label: 'command' | 'rotate-key',
  value: object,
  sig: string,
): Promise<boolean> {
  return verifyValue(key, label, value, sig).catch(() => false)
}
