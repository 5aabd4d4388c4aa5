import { couldRun } from '../policy/couldRun.ts'
import { decidedAnew } from '../policy/decisionReason.ts'
import type { PolicyDecision } from '../policy/rules.ts'
import type { Action } from '../types/action.ts'
import type { RunPermission, StepPermission } from '../types/runPermission.ts'
import type { Task } from '../types/task.ts'
import type { EngineContext } from './EngineContext.ts'
import { rootOrigin } from './family.ts'

/** What every run of the task's schedule may do. Looked up at every use: taken back, it counts no more. */
export function runPermissions(engine: EngineContext, task: Task): readonly RunPermission[] {
  const origin = rootOrigin(engine, task)
  if (origin.kind !== 'schedule') return []
  return engine.store.getSchedule(origin.scheduleId)?.allowed ?? []
}

/** The permission that covers an action, if it still leads to what it led to then: that the tool has to tell. */
export function permissionFor(
  { tool, inEachRun }: Action,
  permissions: readonly RunPermission[],
): StepPermission | undefined {
  return permissions
    .filter(each => each.kind === 'step')
    .find(each => each.tool === tool && inEachRun?.includes(each.sentence))
}

/** Whether an action writes a text that some schedule runs something with that could follow it. */
export function feedsPrograms({ store }: EngineContext, { lasting }: Action): boolean {
  if (!lasting?.texts || lasting.program) return false
  const allowed = store.listSchedules().flatMap(schedule => schedule.allowed ?? [])
  return allowed.some(each => each.kind === 'step' && couldRun(each, lasting))
}

/** Stands in for the usual question only: what always asks and what a rule asks about still need the user. */
export function asPermitted(decision: PolicyDecision): PolicyDecision {
  return decision.effect === 'ask' && decision.layer === 'default'
    ? decidedAnew(decision, 'allow', 'rule', { kind: 'allowed_in_runs' })
    : decision
}
