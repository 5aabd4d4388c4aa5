// New versions of Velmora and of its interface: found on the download host, trusted only when signed.

export * from './downloadHost.ts'
export { LiveUi } from './interface/LiveUi.ts'
export { type ReleasePlatform, releasePlatformOf } from './releases/platforms.ts'
export { type UpdatesOptions, UpdatesService } from './releases/UpdatesService.ts'
export type { TrustedKey } from './signedManifest.ts'
export type * from './types.ts'
