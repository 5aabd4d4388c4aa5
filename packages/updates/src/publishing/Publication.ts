import { mkdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { writeFileAtomic } from '@velmora/ground'
import type { Channel, Expected, ManifestCheck, SignedManifest } from '../signedManifest.ts'
import type { SigningKey } from './SigningKey.ts'

/** Where something is published, and in whose name. */
export interface Publication {
  /** A copy of what the download host serves. */
  readonly out: string
  /** The host's address. */
  readonly origin: string
  readonly channel: Channel
  readonly key: SigningKey
}

/** Announces what the other files hold, so it comes last, and only when Velmora will take it. */
export async function announce<Body>(
  path: string,
  manifest: SignedManifest<Body>,
  { out, origin, channel, key }: Publication,
  verify: (data: unknown, expected: Expected) => Promise<ManifestCheck<Body>>,
): Promise<void> {
  const expected = { channel, keys: [key], allowedHosts: [new URL(origin).host] }
  const check = await verify(manifest, expected)
  if (!check.ok) throw new Error(`${path} would be refused: ${check.reason}`)
  const file = join(out, path)
  await mkdir(dirname(file), { recursive: true })
  await writeFileAtomic(file, `${JSON.stringify(manifest, null, 2)}\n`, 0o644)
}
