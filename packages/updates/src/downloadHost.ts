import settings from '../downloadHost.json' with { type: 'json' }
import type { TrustedKey } from './signedManifest.ts'

/** Where releases, interfaces and Velmora's own model are published. */
export const DOWNLOAD_ORIGIN: string = settings.origin

/** Whose releases are installed. Without a key here, none is. `npm run release` makes one. */
export const RELEASE_KEYS: readonly TrustedKey[] = settings.keys
