export * from './isAlive.ts'
export * from './temporaryFolder.ts'
