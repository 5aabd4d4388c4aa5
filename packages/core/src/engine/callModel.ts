import { sleep2 } from '@velmora/ground'
import type { ModelProvider, ModelStep } from '../agent/contract.ts'
import { crowdedOut } from './crowding.ts'
import type { EngineContext } from './EngineContext.ts'
import { failTask, pauseNow } from './lifecycle.ts'
import { classifyModelError, judgeFailure } from './modelErrors.ts'
import { recordUsage } from './recordStep.ts'

const RETRY_WAIT_MS = 1_500
/** Answers that break off one after the other, each of them paid for. Then the user decides. */
const MAX_BROKEN_ANSWERS = 6

/**
 * One step of the model, asked once more after a failure that may pass. Gives nothing when the run must stop: it was
 * aborted, or the failure paused the task, with `passingReason` when it passes by itself, or ended it.
 */
export async function callModel(
  engine: EngineContext,
  taskId: string,
  model: ModelProvider,
  ask: () => Promise<ModelStep>,
  signal: AbortSignal,
): Promise<ModelStep | undefined> {
  for (let retries = 0; ; retries++) {
    try {
      const step = await ask()
      engine.brokenAnswers.delete(taskId)
      return step
    } catch (error) {
      const cost = model.costOfFailure?.(error)
      if (cost) engine.atomic(() => recordUsage(engine, taskId, cost, 0))
      if (signal.aborted) return undefined
      if (cost && isLastBroken(engine, taskId)) {
        pauseNow(engine, taskId, 'error', { kind: 'answers_break_off', times: MAX_BROKEN_ANSWERS })
        return undefined
      }
      const crowded = model.isTooLong?.(error) ? crowdedOut(engine, taskId, model) : undefined
      if (crowded) {
        pauseNow(engine, taskId, 'error', crowded)
        return undefined
      }
      const kind = classifyModelError(error)
      const mayPass = kind === 'network' || kind === 'overloaded'
      if (!mayPass || retries >= engine.options.modelRetryLimit) {
        const failure = judgeFailure(error, model)
        const cause = engine.redactor.redactValue(failure.cause)
        if (failure.next === 'give_up') failTask(engine, taskId, cause)
        else pauseNow(engine, taskId, 'error', cause, failure.next === 'wait' ? failure.passes : null)
        return undefined
      }
    }
    await sleep2(RETRY_WAIT_MS * (retries + 1), signal).catch(() => {})
    if (signal.aborted) return undefined
  }
}

function isLastBroken({ brokenAnswers }: EngineContext, taskId: string): boolean {
  const count = (brokenAnswers.get(taskId) ?? 0) + 1
  if (count < MAX_BROKEN_ANSWERS) brokenAnswers.set(taskId, count)
  else brokenAnswers.delete(taskId)
  return count >= MAX_BROKEN_ANSWERS
}
