import { messageOf, sleep2 } from '@velmora/ground'
import type { ModelProvider, ModelRequest, ModelStep } from '../agent/contract.ts'
import type { EngineContext } from './EngineContext.ts'
import { pauseNow } from './lifecycle.ts'
import { classifyModelError, type ModelErrorKind } from './modelErrors.ts'

const RETRY_WAIT_MS = 1_500

const LABELS = { rate_limit: 'rate limited', overloaded: 'overloaded', network: 'unreachable' } as const

/**
 * One step of the model, asked once more after a failure that may pass. Gives nothing when the run must stop:
 * it was aborted, or the failure paused the task. A failure that the user can't wait out is thrown.
 */
export async function callModel(
  engine: EngineContext,
  taskId: string,
  model: ModelProvider,
  request: ModelRequest,
  signal: AbortSignal,
): Promise<ModelStep | undefined> {
  for (let retries = 0; ; retries++) {
    try {
      return await model.step(request, signal)
    } catch (error) {
      if (signal.aborted) return undefined
      const kind = classifyModelError(error)
      const mayPass = kind === 'network' || kind === 'overloaded'
      if (!mayPass || retries >= engine.options.modelRetryLimit) {
        pauseNow(engine, taskId, 'error', explain(engine, model, error, kind))
        return undefined
      }
    }
    await sleep2(RETRY_WAIT_MS * (retries + 1), signal).catch(() => {})
    if (signal.aborted) return undefined
  }
}

/** What the user reads on the paused task. Throws when no pause would help. */
function explain(engine: EngineContext, model: ModelProvider, error: unknown, kind: ModelErrorKind): string {
  const explained = model.explainError?.(error)
  if (explained) return engine.redactor.redact(explained.message)
  switch (kind) {
    case 'auth':
      return 'The model provider rejected the API key. Update it in Settings, then resume.'
    case 'bad_request':
    case 'other':
      throw new Error(`Model request failed: ${engine.redactor.redact(messageOf(error))}`)
    default:
      return `The model provider is ${LABELS[kind]} right now. Resume to try again.`
  }
}
