// Models that run on this computer: which suit it, how they get here, how they run, and how fast they are.

export { catalog, findModel } from './catalog/catalog.ts'
export { PerfService } from './performance/PerfService.ts'
export * from './runtime/backends.ts'
export * from './server/chat.ts'
export * from './server/chatStream.ts'
export * from './server/EngineError.ts'
export { LlamaServer } from './server/LlamaServer.ts'
export * from './service/AiService.ts'
export type { NodeHello } from './service/nodeHello.ts'
export type * from './types/index.ts'
