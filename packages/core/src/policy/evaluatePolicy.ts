import {
  type ActionClass,
  ALWAYS_ASK_CLASSES,
  NEVER_PREAUTHORISED_CLASSES,
  type Target,
} from '../types/action.ts'
import type { Agent } from '../types/agent.ts'
import type { DecisionCause } from '../types/decisionCause.ts'
import { decisionReason } from './decisionReason.ts'
import { targetsOutsideGrants } from './grants.ts'
import { isKept, type OwnData } from './ownData.ts'
import { isExactWorkflowRule, type RuleContext, ruleApplies } from './ruleApplies.ts'
import type { Grants, PolicyDecision, PolicyEffect, PolicyLayer, PolicyRule } from './rules.ts'
import { isPathWithin, matchAnyGlob } from './targets.ts'

export interface PolicyInput extends RuleContext {
  readonly agent: Pick<Agent, 'alwaysAsk'>
  /** The task's effective grants. */
  readonly grants: Grants
  /** Every stored rule, in the order of the store. */
  readonly rules: readonly PolicyRule[]
  readonly automationEnabled: boolean
  readonly ownData?: OwnData | undefined
}

/** From the strictest. */
export const EFFECT_RANK: Readonly<Record<PolicyEffect, number>> = { deny: 0, ask: 1, allow: 2 }

const ALLOWED_BY_DEFAULT: readonly ActionClass[] = ['observe', 'navigate', 'input']

/**
 * Judges one action of one task. The layers are asked in a fixed order, and the first that decides wins.
 * The code workspace's assistant runs no task and never comes here: its `ToolRunner` says what holds it.
 */
export function evaluatePolicy(input: PolicyInput): PolicyDecision {
  const { action, task, agent, grants, automationEnabled, ownData } = input
  const alwaysAsk = ALWAYS_ASK_CLASSES.includes(action.class) || agent.alwaysAsk.includes(action.class)
  const decide = (effect: PolicyEffect, layer: PolicyLayer, cause: DecisionCause): PolicyDecision => {
    return { effect, layer, alwaysAsk, cause, reason: decisionReason(cause, { effect, alwaysAsk }) }
  }

  if (!automationEnabled) return decide('deny', 'kill-switch', { kind: 'automation_off' })
  if (!matchAnyGlob(action.tool, grants.tools)) {
    return decide('deny', 'grant', { kind: 'tool_not_granted', tool: action.tool })
  }
  const outside = targetsOutsideGrants(action.targets, grants)
  const isOutside = outside.length > 0
  if (isOutside && grants.scope === 'strict') {
    return decide('deny', 'grant', { kind: 'outside_grants', targets: outside })
  }
  const isOwnData = ({ kind, value }: Target) =>
    ownData && kind === 'path' && isKept(value, ownData, grants.directories)
  if (action.targets.some(isOwnData)) return decide('deny', 'grant', { kind: 'own_data' })
  if (task.autonomy === 'suggest' && action.class !== 'observe') {
    return decide('deny', 'autonomy', { kind: 'only_plan' })
  }

  const rules = input.rules.filter(rule => ruleApplies(rule, input))
  const byRule = ({ id: ruleId, effect, note }: PolicyRule): PolicyDecision => {
    return { ...decide(effect, 'rule', { kind: 'rule', ...(note && { note }) }), ruleId }
  }
  const denying = rules.find(rule => rule.effect === 'deny')
  if (denying) return byRule(denying)
  if (isOutside) return decide('ask', 'grant', { kind: 'outside_grants', targets: outside })
  const ofClass = { kind: 'class', class: action.class } as const
  if (alwaysAsk) {
    const exact =
      !NEVER_PREAUTHORISED_CLASSES.includes(action.class) &&
      rules.find(rule => rule.effect === 'allow' && rule.source === 'workflow' && isExactWorkflowRule(rule))
    return exact
      ? { ...decide('allow', 'rule', { kind: 'workflow_rule' }), ruleId: exact.id }
      : decide('ask', 'always-ask', ofClass)
  }
  const deciding = rules.find(rule => rule.effect === 'ask') ?? rules.find(rule => rule.effect === 'allow')
  if (deciding) return byRule(deciding)
  if (action.onlyLooks) return decide('allow', 'default', { kind: 'only_looks' })
  const { createsIn } = action
  const folder = grants.newTextsIn?.find(each => createsIn !== undefined && isPathWithin(createsIn, each))
  if (folder !== undefined) return decide('allow', 'default', { kind: 'new_texts', folder })
  return decide(ALLOWED_BY_DEFAULT.includes(action.class) ? 'allow' : 'ask', 'default', ofClass)
}

/** The stricter of two decisions; the first when they are equally strict. */
export function stricter(a: PolicyDecision, b: PolicyDecision): PolicyDecision {
  return EFFECT_RANK[b.effect] < EFFECT_RANK[a.effect] ? b : a
}
