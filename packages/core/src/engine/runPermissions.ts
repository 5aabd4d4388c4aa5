import { decidedAnew } from '../policy/decisionReason.ts'
import type { PolicyDecision } from '../policy/rules.ts'
import type { Action } from '../types/action.ts'
import type { RunPermission } from '../types/runPermission.ts'
import type { Task } from '../types/task.ts'
import type { EngineContext } from './EngineContext.ts'
import { rootOrigin } from './family.ts'

/** What every run of the task's schedule may do. Looked up at every use: taken back, it counts no more. */
export function runPermissions(engine: EngineContext, task: Task): readonly RunPermission[] {
  const origin = rootOrigin(engine, task)
  if (origin.kind !== 'schedule') return []
  return engine.store.getSchedule(origin.scheduleId)?.allowed ?? []
}

/** Stands in for the usual question only: what always asks and what a rule asks about still need the user. */
export function asPermitted(
  decision: PolicyDecision,
  { tool, inEachRun }: Action,
  permissions: readonly RunPermission[],
): PolicyDecision {
  if (decision.effect !== 'ask' || decision.layer !== 'default') return decision
  const isPermitted = permissions.some(
    each => each.kind === 'step' && each.tool === tool && inEachRun?.includes(each.sentence),
  )
  return isPermitted ? decidedAnew(decision, 'allow', 'rule', { kind: 'allowed_in_runs' }) : decision
}
