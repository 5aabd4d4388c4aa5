export { createPlatform } from './createPlatform.ts'
export * from './platform.ts'
