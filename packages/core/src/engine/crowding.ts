import type { ModelProvider } from '../agent/contract.ts'
import type { ModelTrouble } from '../types/taskCause.ts'
import type { EngineContext } from './EngineContext.ts'
import { CHARS_PER_TOKEN, USUAL_CONTEXT } from './taskRoom.ts'

/** Why a task doesn't fit into its model, where the tools of connections take more than half of the room. */
export function crowdedOut(
  engine: EngineContext,
  taskId: string,
  { context = USUAL_CONTEXT }: Pick<ModelProvider, 'context'>,
): ModelTrouble | undefined {
  const sizes = new Map<string, number>()
  for (const spec of engine.mustTask(taskId).toolSpecs) {
    const { tool, provider } = engine.registry.resolve(spec.name) ?? {}
    if (!tool?.connectionId || !provider) continue
    sizes.set(provider.title, (sizes.get(provider.title) ?? 0) + JSON.stringify(spec).length)
  }
  const all = [...sizes.values()].reduce((sum, size) => sum + size, 0)
  const [largest] = [...sizes].sort(([, a], [, b]) => b - a)
  if (!largest || all / CHARS_PER_TOKEN < context / 2) return undefined
  const message = `The tools of ${largest[0]} leave the model too little room for this task. Allow fewer of them under Settings → Connections, then ask again.`
  return { kind: 'model', message }
}
