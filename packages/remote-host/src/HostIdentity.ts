import {
  exportKeyPair,
  generateSigningKeyPair,
  importSigningPrivateKey,
  importSigningPublicKey,
  type KeyPair,
  publicKeyRaw,
  type StoredKeyPair,
} from '@velmora/protocol'

/** This computer as its devices, the relay and the account know it. */
export interface HostIdentity {
  readonly hostId: string
  readonly hostName: string
  readonly signingKey: KeyPair
  readonly publicKeyRaw: string
}

export interface HostKeyStore {
  hostId(): string
  hostName(): string
  loadHostKey(): Promise<StoredKeyPair | undefined>
  /** Fails when secrets can't be saved: then there is no identity either. */
  saveHostKey(keys: StoredKeyPair): Promise<void>
}

/** The key is made at the first use, and never changes after that. */
export async function loadOrCreateHostIdentity(keys: HostKeyStore): Promise<HostIdentity> {
  const stored = (await keys.loadHostKey()) ?? (await createKey(keys))
  const [publicKey, privateKey] = await Promise.all([
    importSigningPublicKey(stored.publicKey),
    importSigningPrivateKey(stored.privateKey),
  ])
  return {
    hostId: keys.hostId(),
    hostName: keys.hostName(),
    signingKey: { publicKey, privateKey },
    publicKeyRaw: await publicKeyRaw(publicKey),
  }
}

async function createKey(keys: HostKeyStore): Promise<StoredKeyPair> {
  const made = await exportKeyPair(await generateSigningKeyPair())
  await keys.saveHostKey(made)
  return made
}
