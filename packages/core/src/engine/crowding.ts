import type { ModelProvider } from '../agent/contract.ts'
import type { ConnectionName } from '../types/task.ts'
import type { ModelTrouble } from '../types/taskCause.ts'
import type { EngineContext } from './EngineContext.ts'
import { CHARS_PER_TOKEN, USUAL_CONTEXT } from './taskRoom.ts'

/** Tells the task's page which connection crowds the model that the task runs with from now on. */
export function noteCrowding(engine: EngineContext, taskId: string, model: ModelProvider): void {
  const crowdedBy = crowdingConnection(engine, taskId, model)
  if (crowdedBy?.id !== engine.mustTask(taskId).crowdedBy?.id) engine.updateTask(taskId, { crowdedBy })
}

/** Why a task doesn't fit into its model, where that is for the tools of connections. */
export function crowdedOut(
  engine: EngineContext,
  taskId: string,
  model: ModelProvider,
): ModelTrouble | undefined {
  const crowding = crowdingConnection(engine, taskId, model)
  if (!crowding) return undefined
  const message = `The tools of ${crowding.name} leave the model too little room for this task. Allow fewer of them under Settings → Connections, then ask again.`
  return { kind: 'model', message }
}

/** Where the tools of connections leave less than half of a model's room, the one whose tools take the most. */
function crowdingConnection(
  engine: EngineContext,
  taskId: string,
  { context = USUAL_CONTEXT }: ModelProvider,
): ConnectionName | null {
  const sizes = new Map<string, { readonly name: string; readonly size: number }>()
  for (const spec of engine.mustTask(taskId).toolSpecs) {
    const { tool, provider } = engine.registry.resolve(spec.name) ?? {}
    const id = tool?.connectionId
    if (!id || !provider) continue
    const size = (sizes.get(id)?.size ?? 0) + JSON.stringify(spec).length
    sizes.set(id, { name: provider.title, size })
  }
  const all = [...sizes.values()].reduce((sum, { size }) => sum + size, 0)
  const [largest] = [...sizes].sort(([, a], [, b]) => b.size - a.size)
  if (!largest || all / CHARS_PER_TOKEN <= context / 2) return null
  const [id, { name }] = largest
  return { id, name }
}
