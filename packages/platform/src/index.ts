export { findBrowser } from './browser/findBrowser.ts'
export { createPlatform } from './createPlatform.ts'
export * from './platform.ts'
