import { hostOf } from '../policy/targets.ts'
import type { Target } from '../types/action.ts'
import type { GrantExtensions, Task } from '../types/task.ts'
import type { EngineContext } from './EngineContext.ts'

/** Lets a task, and with it everything that it delegates, use these targets from now on. */
export function extendTaskGrants(
  engine: EngineContext,
  { id, grantExtensions }: Task,
  targets: readonly Target[],
  newTextsIn?: string,
): void {
  const { newTextsIn: folders = [] } = grantExtensions
  const extended = { ...grantExtensions, ...withTargets(grantExtensions, targets) }
  const isNew = newTextsIn !== undefined && !folders.includes(newTextsIn)
  engine.updateTask(id, {
    grantExtensions: isNew ? { ...extended, newTextsIn: [...folders, newTextsIn] } : extended,
  })
}

/** The same for every later task of an agent. */
export function extendAgentGrants(engine: EngineContext, agentId: string, targets: readonly Target[]): void {
  const agent = engine.store.getAgent(agentId)
  if (!agent) return
  const grants = { ...agent.grants, ...withTargets(agent.grants, targets) }
  engine.store.upsertAgent({ ...agent, grants, updatedAt: engine.nowIso() })
}

export function withTargets(lists: GrantExtensions, targets: readonly Target[]): GrantExtensions {
  const { apps, directories, domains } = lists
  return targets.reduce(addGrantTarget, { apps, directories, domains })
}

/**
 * Programs and sites are granted by pattern, so a value that would work as a wildcard is never added: the
 * approval then covers its one call.
 */
function addGrantTarget(lists: GrantExtensions, { kind, value }: Target): GrantExtensions {
  const add = (list: readonly string[], entry: string) => (list.includes(entry) ? list : [...list, entry])
  const isPattern = (entry: string) => /[*?]/.test(entry)
  switch (kind) {
    case 'app':
      return isPattern(value) ? lists : { ...lists, apps: add(lists.apps, value.toLowerCase()) }
    case 'path':
      return { ...lists, directories: add(lists.directories, value) }
    case 'url':
    case 'domain': {
      const host = hostOf(value)
      return !host || isPattern(host) ? lists : { ...lists, domains: add(lists.domains, host) }
    }
    default:
      return lists
  }
}
