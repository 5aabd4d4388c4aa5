// For tests of whatever uses local models.

export * from './catalog.ts'
export * from './hardware.ts'
export { playedCatalog } from './playedCatalog.ts'
export * from './realLlama.ts'
export * from './standInServer.ts'
export * from './writeAiFolder.ts'
