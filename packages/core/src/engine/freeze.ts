import { withAbort } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import type { ModelProvider } from '../agent/contract.ts'
import {
  buildSystemPrompt,
  buildTaskMessage,
  CARRY_OUT,
  DO_IT_BUTTON,
  ONLY_LOOK,
  screensAre,
  todayIs,
  writtenAt,
} from '../agent/prompt.ts'
import { sharesOf, tellWords } from '../conversation/longWords.ts'
import { conversationBefore } from '../conversation/readConversation.ts'
import { requestOf } from '../conversation/requestText.ts'
import { tellChanges } from '../conversation/tellChanges.ts'
import { tellConversation } from '../conversation/tellConversation.ts'
import { DELEGATE_TOOL } from '../tools/builtin/task/taskToolList.ts'
import type { ToolDescriptor } from '../tools/contract.ts'
import type { Agent } from '../types/agent.ts'
import type { EnvironmentRecord } from '../types/environment.ts'
import type { ModelToolSpec, Task } from '../types/task.ts'
import { delegationTargets } from './delegation.ts'
import type { EngineContext } from './EngineContext.ts'
import { toolsFor } from './effectiveGrants.ts'
import { scheduledRun } from './scheduledRun.ts'
import { taskRoom } from './taskRoom.ts'

/** Fixes what every model request of a task begins with, at its first run, and writes the first message. */
export async function freeze(
  engine: EngineContext,
  task: Task,
  agent: Agent,
  model: ModelProvider,
  signal: AbortSignal,
): Promise<Task> {
  const { environment, tools, systemPrompt, toolSpecs } = await beginningFor(engine, task, agent, signal)
  return engine.atomic(() => {
    const earlier = [...conversationBefore(engine, task)]
    // The other half is for the task itself.
    const room = taskRoom(engine, model, { systemPrompt, toolSpecs })
    const told = tellConversation(earlier, room / 2, (part, number) => tellChanges(engine, part, number))
    const opening = [
      buildTaskMessage(toldRequest(task, room, earlier.length + 1), task.successCriteria),
      aboutNow(engine, task, environment, tools),
      ...aboutPlans(engine, task),
      scheduledRun(engine, task),
    ]
    for (const text of [...told, opening.filter(Boolean).join('\n\n')])
      engine.store.appendMessage(task.id, model.userMessage(text))
    const toolNames = tools.map(tool => tool.name)
    return engine.updateTask(task.id, { systemPrompt, toolNames, toolSpecs, model: model.model })
  })
}

/** What every model request of a task begins with. */
export async function beginningFor(engine: EngineContext, task: Task, agent: Agent, signal: AbortSignal) {
  const environment = await withAbort(Promise.resolve(engine.environment()), signal)
  const specialists = delegationTargets(engine, task, agent)
  const tools = toolsFor(engine, task, agent).filter(
    ({ name }) => name !== DELEGATE_TOOL || specialists.length > 0,
  )
  const systemPrompt = buildSystemPrompt({
    agent,
    environment,
    tools,
  })
  const toolSpecs = engine.registry
    .toModelSpecs(tools)
    .map(spec => (spec.name === DELEGATE_TOOL ? withSpecialists(spec, specialists) : spec))
  return { environment, tools, systemPrompt, toolSpecs }
}

/** A goal that another agent set is short. */
function toldRequest(task: Task, room: number, number: number): string {
  const request = requestOf(task)
  if (task.parentId !== null) return request
  const [share = 0] = sharesOf([request], room)
  return tellWords(request, share, { number })
}

/** What may be another thing tomorrow. */
function aboutNow(
  { clock }: EngineContext,
  { parentId, origin, createdAt }: Task,
  { displays }: EnvironmentRecord,
  tools: readonly ToolDescriptor[],
): string {
  const now = clock.now()
  return [
    todayIs(now),
    ...(parentId === null && origin.kind !== 'schedule' ? [writtenAt(new Date(createdAt), now)] : []),
    ...(tools.some(({ category }) => category === 'desktop') ? [screensAre(displays)] : []),
  ].join(' ')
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
