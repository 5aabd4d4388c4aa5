// What the page may import: records and limits, without any code.

export type * from './catalog.ts'
export type * from './downloads.ts'
export type * from './folder.ts'
export type * from './hardware.ts'
export * from './limits.ts'
export type * from './performance.ts'
export type * from './recommendation.ts'
export type * from './status.ts'
export type * from './tryOut.ts'
