import { mkdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { writeFileAtomic } from '@velmora/ground'
import type { Channel, Expected, ManifestCheck, SignedManifest, TrustedKey } from '../signedManifest.ts'
import type { SigningKey } from './SigningKey.ts'

/** Where something is published, and in whose name. */
export interface Publication {
  /** A copy of what the download host serves. */
  readonly out: string
  /** The host's address. */
  readonly origin: string
  readonly channel: Channel
  readonly key: SigningKey
  /** The keys that installed Velmoras trust. */
  readonly trusted: readonly TrustedKey[]
}

/** What tells Velmora of other files, which have to be there first. */
export interface Announcement {
  readonly path: string
  readonly text: string
}

/** Fails when an installed Velmora would refuse it. */
export async function announcement<Body>(
  path: string,
  manifest: SignedManifest<Body>,
  { origin, channel, trusted }: Publication,
  verify: (data: unknown, expected: Expected) => Promise<ManifestCheck<Body>>,
): Promise<Announcement> {
  const check = await verify(manifest, { channel, keys: trusted, allowedHosts: [new URL(origin).host] })
  if (!check.ok) throw new Error(`Nothing was published, since Velmora would refuse ${path}: ${check.reason}`)
  return { path, text: `${JSON.stringify(manifest, null, 2)}\n` }
}

export async function announce({ path, text }: Announcement, { out }: Publication): Promise<void> {
  const file = join(out, path)
  await mkdir(dirname(file), { recursive: true })
  await writeFileAtomic(file, text, 0o644)
}
