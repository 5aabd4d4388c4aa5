import type { Action } from '../types/action.ts'
import type { Task } from '../types/task.ts'
import type { PolicyRule } from './rules.ts'
import { matchAnyGlob, matchTarget } from './targets.ts'

export interface RuleContext {
  readonly action: Action
  readonly task: Pick<Task, 'id' | 'agentId' | 'autonomy' | 'origin'>
  readonly now: Date
}

/** Whether every condition of the rule holds for this action of this task. */
export function ruleApplies(rule: PolicyRule, { action, task, now }: RuleContext): boolean {
  const { origin } = task
  return (
    isInForce(rule, now) &&
    (rule.source !== 'workflow' || (task.autonomy === 'trusted' && isGiven(rule.agentIds))) &&
    allows(rule.agentIds, task.agentId) &&
    allows(rule.origins, origin.kind) &&
    (!isGiven(rule.deviceIds) || (origin.kind === 'remote' && rule.deviceIds.includes(origin.deviceId))) &&
    (!rule.taskId || rule.taskId === task.id) &&
    (!isGiven(rule.tools) || matchAnyGlob(action.tool, rule.tools)) &&
    allows(rule.classes, action.class) &&
    (rule.targets ?? []).every(pattern => action.targets.some(target => matchTarget(target, pattern)))
  )
}

/** Whether a rule is narrow enough to allow, in advance, an action that otherwise always asks. */
export function isExactWorkflowRule({ tools, classes, targets, agentIds }: PolicyRule): boolean {
  return (
    isGiven(tools) &&
    isGiven(classes) &&
    isGiven(targets) &&
    isGiven(agentIds) &&
    !tools.some(tool => /[*?]/.test(tool)) &&
    targets.every(({ pattern }) => /[^*?\s]/.test(pattern))
  )
}

/** An expiry that can't be read switches a permission off, but never a prohibition or a question. */
function isInForce({ effect, expiresAt }: PolicyRule, now: Date): boolean {
  if (expiresAt === undefined) return true
  const expiry = Date.parse(expiresAt)
  return Number.isNaN(expiry) ? effect !== 'allow' : expiry > now.getTime()
}

/** An absent or empty list is no condition. */
function allows<T>(list: readonly T[] | undefined, value: T): boolean {
  return !isGiven(list) || list.includes(value)
}

function isGiven<T>(list: readonly T[] | undefined): list is readonly T[] {
  return list !== undefined && list.length > 0
}
