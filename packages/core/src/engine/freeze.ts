import { withAbort } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import type { ModelProvider } from '../agent/contract.ts'
import { buildSystemPrompt, buildTaskMessage, CARRY_OUT, DO_IT_BUTTON, ONLY_LOOK } from '../agent/prompt.ts'
import { DELEGATE_TOOL } from '../tools/builtin/task/taskToolList.ts'
import type { Agent } from '../types/agent.ts'
import type { ModelToolSpec, Task } from '../types/task.ts'
import { delegationTargets } from './delegation.ts'
import type { EngineContext } from './EngineContext.ts'
import { earlierSteps } from './earlierSteps.ts'
import { toolsFor } from './effectiveGrants.ts'
import { scheduledRun } from './scheduledRun.ts'

/** Fixes what every model request of a task begins with, at its first run, and writes the first message. */
export async function freeze(
  engine: EngineContext,
  task: Task,
  agent: Agent,
  model: ModelProvider,
  signal: AbortSignal,
): Promise<Task> {
  const environment = await withAbort(Promise.resolve(engine.environment()), signal)
  const specialists = delegationTargets(engine, task, agent)
  const tools = toolsFor(engine, task, agent).filter(
    tool => tool.name !== DELEGATE_TOOL || specialists.length > 0,
  )
  const systemPrompt = buildSystemPrompt({
    agent,
    environment,
    date: engine.clock.now(),
    tools,
  })
  const toolSpecs = engine.registry
    .toModelSpecs(tools)
    .map(spec => (spec.name === DELEGATE_TOOL ? withSpecialists(spec, specialists) : spec))
  return engine.atomic(() => {
    const opening = [
      buildTaskMessage(task.intent, task.successCriteria),
      ...aboutPlans(engine, task),
      earlierSteps(engine, task.follows),
      scheduledRun(engine, task),
    ]
    engine.store.appendMessage(task.id, model.userMessage(opening.filter(Boolean).join('\n\n')))
    const toolNames = tools.map(tool => tool.name)
    return engine.updateTask(task.id, { systemPrompt, toolNames, toolSpecs, model: model.model })
  })
}

function aboutPlans({ store }: EngineContext, { autonomy, parentId, follows }: Task): readonly string[] {
  if (autonomy === 'suggest') return parentId === null ? [ONLY_LOOK, DO_IT_BUTTON] : [ONLY_LOOK]
  const wasPlan = follows !== undefined && store.getTask(follows)?.autonomy === 'suggest'
  return wasPlan ? [CARRY_OUT] : []
}

function withSpecialists(spec: ModelToolSpec, specialists: readonly Agent[]): ModelToolSpec {
  const lines = specialists.map(({ id, name, purpose }) => `- ${id}: ${name} — ${purpose}`)
  const properties = isRecord(spec.inputSchema.properties) ? spec.inputSchema.properties : {}
  const agent = { type: 'string', enum: specialists.map(({ id }) => id) }
  return {
    ...spec,
    description: `${spec.description}\n\nSpecialists you may delegate to:\n${lines.join('\n')}`,
    inputSchema: { ...spec.inputSchema, properties: { ...properties, agent } },
  }
}
