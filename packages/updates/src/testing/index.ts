export * from './macTools.ts'
export * from './releaseHost.ts'
