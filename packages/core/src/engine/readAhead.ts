import { TASK } from '../agent/prompt.ts'
import { DEFAULT_AGENT_ID } from '../types/agent.ts'
import { taskRecord } from './createTask.ts'
import type { EngineContext } from './EngineContext.ts'
import { beginningFor } from './freeze.ts'

/**
 * Lets a model on this computer read what every request to the operator begins with, while nobody waits for it: on a slow
 * computer that takes minutes.
 */
export async function readAhead(engine: EngineContext, signal: AbortSignal): Promise<void> {
  const agent = engine.store.getAgent(DEFAULT_AGENT_ID)
  if (!agent) return
  const model = engine.modelFor(agent)
  // The first request of a task that runs already is as good.
  if (!model.readAhead || !model.ready().ok || engine.running.size > 0) return
  const task = taskRecord(engine, { intent: '' }, agent, null)
  const { systemPrompt: system, toolSpecs: tools } = await beginningFor(engine, task, agent, signal)
  // Some chat templates take no request without a user's message.
  const messages = [model.userMessage(TASK)]
  await model.readAhead({ system, tools, messages }, signal)
}
