// Models that run on this computer: which suit it, how they get here, how they run, and how fast they are.

export { detectHardware } from './hardware/detectHardware.ts'
export { PerfService } from './performance/PerfService.ts'
export type { ChatChunk } from './server/chat.ts'
export * from './service/AiService.ts'
export type { NodeHello } from './service/nodeHello.ts'
export type * from './types/index.ts'
