// What the operating system offers: `platform.ts` says what that is, `createPlatform` makes it for this system.

export { findBrowser } from './browser/findBrowser.ts'
export { createPlatform } from './createPlatform.ts'
export * from './platform.ts'
