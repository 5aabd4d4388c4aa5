// For tests of whatever uses local models.

export * from './catalog.ts'
export * from './hardware.ts'
export * from './ownModel.ts'
export { playedCatalog } from './playedCatalog.ts'
export { pack } from './runtimeArchive.ts'
export * from './standInServer.ts'
export * from './writeAiFolder.ts'
