import { type Logger, messageOf } from '@velmora/ground'
import { ServerStopped } from '../server/EngineError.ts'
import type { LlamaServer } from '../server/LlamaServer.ts'
import type { LaunchSpec } from '../server/serverArgs.ts'

/** No conversation is made shorter than this to save memory. */
export const MIN_CONTEXT = 4096

/** How llama.cpp and its drivers say that the memory is full. */
const MEMORY_FAILURE =
  /failed to create_context|GGML_ASSERT\(ctx->mem_buffer|out of memory|unable to allocate|cudaMalloc failed|ErrorOutOfDeviceMemory|failed to allocate/i

export function isMemoryFailure(text: string): boolean {
  return MEMORY_FAILURE.test(text)
}

export function halved(context: number): number {
  return Math.max(MIN_CONTEXT, Math.floor(context / 2))
}

interface Start {
  readonly server: LlamaServer
  readonly spec: LaunchSpec
  /** Fires when nothing may start any more. */
  readonly signal: AbortSignal
  readonly log: Logger
}

/** Starts a model, with a shorter conversation if the memory wants that, and gives the context that it got. */
export async function startWithFallback({ server, spec, signal, log }: Start): Promise<number> {
  let { context } = spec
  for (;;) {
    if (signal.aborted) throw new ServerStopped()
    try {
      await server.start({ ...spec, context })
      return context
    } catch (error) {
      const failure = failureOf(server, error)
      if (error instanceof ServerStopped || !isMemoryFailure(failure) || context <= MIN_CONTEXT) throw error
      await server.stop()
      const shorter = halved(context)
      log.warn(
        `models: not enough free memory for a ${context}-token context (${failure.slice(0, 120)}); trying ${shorter}`,
      )
      context = shorter
    }
  }
}

/** The server's own words where it has any. */
export function failureOf(server: LlamaServer, error: unknown): string {
  return server.status().lastError ?? messageOf(error)
}
