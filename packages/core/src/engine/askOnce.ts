import { UserError } from '@velmora/ground'
import type { ModelProvider, ModelRequest, ModelStep } from '../agent/contract.ts'
import { causeWords } from './causeWords.ts'
import { judgeFailure } from './modelErrors.ts'

/** One answer of a model outside of all tasks. A failure says what it is, since nothing waits for it to pass. */
export async function askOnce(
  model: ModelProvider,
  request: ModelRequest,
  signal: AbortSignal,
): Promise<ModelStep> {
  try {
    return await model.step(request, signal)
  } catch (error) {
    signal.throwIfAborted()
    const { told, waiting } = causeWords(judgeFailure(error, model).cause)
    // The others say what to do already.
    const isBare = waiting !== undefined && !waiting.includes('Try again')
    throw new UserError(isBare ? `${waiting} Try again.` : (waiting ?? told), { cause: error })
  }
}
