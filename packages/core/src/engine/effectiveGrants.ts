import { intersectGrants, targetsOutsideGrants } from '../policy/grants.ts'
import type { Grants } from '../policy/rules.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import type { ToolDescriptor } from '../tools/contract.ts'
import type { Target } from '../types/action.ts'
import type { Agent } from '../types/agent.ts'
import { type ConnectionAccess, type ConnectionCapabilities, USABLE_STATUSES } from '../types/connection.ts'
import type { Task } from '../types/task.ts'
import type { EngineContext } from './EngineContext.ts'
import { withTargets } from './extendGrants.ts'
import { chain, parentOf } from './family.ts'
import { runPermissions } from './runPermissions.ts'

/**
 * What a task may touch: its agent's grants, widened by the agent's usable connections and by what the user approved for
 * this task or for every run of its schedule, and narrowed by everything that delegated to it. Worked out at every use,
 * so that a change counts from the next call on.
 */
export function effectiveGrants(engine: EngineContext, task: Task, agent: Agent): Grants {
  const { scope } = agent.grants
  const inEachRun = runPermissions(engine, task).flatMap(each => (each.kind === 'use' ? [each.target] : []))
  const { newTextsIn } = task.grantExtensions
  const extensions = { tools: [], ...withTargets(task.grantExtensions, inEachRun) }
  const sources = [
    agent.grants,
    ...connectionCapabilities(engine.store, agent),
    ...(scope === 'open' ? [extensions] : []),
  ]
  const own: Grants = {
    tools: sources.flatMap(source => source.tools),
    apps: sources.flatMap(source => source.apps),
    directories: sources.flatMap(source => source.directories),
    domains: sources.flatMap(source => source.domains),
    ...(scope === 'open' && newTextsIn && { newTextsIn }),
    scope,
  }
  const parent = parentOf(engine, task)
  return parent ? intersectGrants(effectiveGrants(engine, parent, engine.agentFor(parent)), own) : own
}

/** The tools that a task is offered. */
export function toolsFor(engine: EngineContext, task: Task, agent: Agent): ToolDescriptor[] {
  return engine.registry
    .forGrants(effectiveGrants(engine, task, agent))
    .filter(tool => holdsConnectionOf(engine, task, agent, tool))
}

/** A grant of all tools doesn't bring in those of connections that the agent was not given. */
export function holdsConnectionOf(
  engine: EngineContext,
  task: Task,
  agent: Agent,
  { connectionId }: ToolDescriptor,
): boolean {
  return connectionId === undefined || effectiveAccounts(engine, task, agent).includes(connectionId)
}

/** The connections that the agent holds and every delegating agent holds too. */
function effectiveAccounts(engine: EngineContext, task: Task, agent: Agent): readonly string[] {
  const parent = parentOf(engine, task)
  if (!parent) return agent.accounts
  const parents = effectiveAccounts(engine, parent, engine.agentFor(parent))
  return agent.accounts.filter(id => parents.includes(id))
}

/** The targets that a delegating task has not used yet, each once. Strict ancestors ask nothing: they refuse. */
export function ancestorFirstUse(engine: EngineContext, task: Task, targets: readonly Target[]): Target[] {
  const found: Target[] = []
  for (const ancestor of chain(engine, task).slice(1)) {
    const agent = engine.agentFor(ancestor)
    if (agent.grants.scope !== 'open') continue
    for (const target of targetsOutsideGrants(targets, effectiveGrants(engine, ancestor, agent))) {
      if (!found.some(known => known.kind === target.kind && known.value === target.value)) found.push(target)
    }
  }
  return found
}

/** What an agent gains by the connections that it holds and that can be used now. */
export function connectionCapabilities(
  store: Pick<SqliteStore, 'getConnection'>,
  { accounts }: Pick<Agent, 'accounts'>,
): ConnectionCapabilities[] {
  return accounts
    .map(id => store.getConnection<ConnectionAccess>(id))
    .filter(connection => connection !== null)
    .filter(connection => USABLE_STATUSES.includes(connection.status))
    .map(connection => connection.capabilities)
}
