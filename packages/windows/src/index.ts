// The agent's eyes and hands on the Windows desktop. A program of its own does the work there: see `helper`.

export * from './createForegroundSampler.ts'
export * from './createWindowsProvider.ts'
export * from './DesktopProvider.ts'
export * from './ensureHelperBuilt.ts'
export * from './HelperClient.ts'
export type * from './records.ts'
