// How releases get onto the download host. No part of the application.

export { DOWNLOAD_ORIGIN, RELEASE_KEYS } from '../downloadHost.ts'
export type { Publication } from './Publication.ts'
export * from './publishInterface.ts'
export * from './publishRelease.ts'
export * from './SigningKey.ts'
