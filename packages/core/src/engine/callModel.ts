import { sleep2 } from '@velmora/ground'
import type { ModelProvider, ModelRequest, ModelStep } from '../agent/contract.ts'
import type { EngineContext } from './EngineContext.ts'
import { pauseNow } from './lifecycle.ts'
import { classifyModelError, judgeFailure } from './modelErrors.ts'

const RETRY_WAIT_MS = 1_500

/**
 * One step of the model, asked once more after a failure that may pass. Gives nothing when the run must stop: it was
 * aborted, or the failure paused the task, with `passingReason` when it passes by itself. A request that can never
 * work throws.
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
        const failure = judgeFailure(error, model)
        const message = engine.redactor.redact(failure.message)
        if (failure.next === 'give_up') throw new Error(message)
        pauseNow(engine, taskId, 'error', message, failure.next === 'wait' ? failure.passes : null)
        return undefined
      }
    }
    await sleep2(RETRY_WAIT_MS * (retries + 1), signal).catch(() => {})
    if (signal.aborted) return undefined
  }
}
