import {
  exportKeyPair,
  generateSigningKeyPair,
  importSigningPrivateKey,
  publicKeyRaw,
  type SignatureLabel,
  type StoredKeyPair,
  signValue,
} from '@velmora/protocol'
import type { SignedManifest, TrustedKey } from '../signedManifest.ts'

/** A key that releases are signed with, as its owner keeps it: never in the repository. */
export interface SigningKey extends TrustedKey {
  readonly privateKey: StoredKeyPair['privateKey']
}

export async function createSigningKey(kid: string): Promise<SigningKey> {
  const pair = await generateSigningKeyPair()
  const { privateKey } = await exportKeyPair(pair)
  return { kid, publicKey: await publicKeyRaw(pair.publicKey), privateKey }
}

export async function signManifest<Body>(
  label: SignatureLabel,
  body: Body,
  { kid, privateKey }: SigningKey,
): Promise<SignedManifest<Body>> {
  return { body, kid, sig: await signValue(await importSigningPrivateKey(privateKey), label, body) }
}
