import { plainLine } from '@velmora/ground'
import {
  type ActionClass,
  ALWAYS_ASK_CLASSES,
  NEVER_PREAUTHORISED_CLASSES,
  type Target,
} from '../types/action.ts'
import type { Agent } from '../types/agent.ts'
import { targetsOutsideGrants } from './grants.ts'
import { isKept, OWN_DATA_KEPT, type OwnData } from './ownData.ts'
import { isExactWorkflowRule, type RuleContext, ruleApplies } from './ruleApplies.ts'
import type { Grants, PolicyDecision, PolicyEffect, PolicyLayer, PolicyRule } from './rules.ts'
import { matchAnyGlob } from './targets.ts'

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
  const decide = (effect: PolicyEffect, layer: PolicyLayer, reason: string): PolicyDecision => {
    return { effect, layer, alwaysAsk, reason }
  }

  if (!automationEnabled) {
    const reason = 'Automation is turned off (global stop). Nothing may run until the user turns it back on.'
    return decide('deny', 'kill-switch', reason)
  }
  if (!matchAnyGlob(action.tool, grants.tools)) {
    return decide('deny', 'grant', `The tool "${action.tool}" is not granted to this agent.`)
  }
  const outside = targetsOutsideGrants(action.targets, grants)
    .map(({ kind, value }) => `${kind} "${plainLine(value)}"`)
    .join(', ')
  if (outside && grants.scope === 'strict') {
    return decide('deny', 'grant', `This agent is not allowed to use ${outside}.`)
  }
  const isOwnData = ({ kind, value }: Target) =>
    ownData && kind === 'path' && isKept(value, ownData, grants.directories)
  if (action.targets.some(isOwnData)) return decide('deny', 'grant', OWN_DATA_KEPT)
  if (task.autonomy === 'suggest' && action.class !== 'observe') {
    const reason =
      'This task runs in Suggest mode: only observation is allowed; prepare a plan or draft instead of acting.'
    return decide('deny', 'autonomy', reason)
  }

  const rules = input.rules.filter(rule => ruleApplies(rule, input))
  const byRule = (rule: PolicyRule, reason: string): PolicyDecision => {
    return { ...decide(rule.effect, 'rule', reason), ruleId: rule.id }
  }
  const denying = rules.find(rule => rule.effect === 'deny')
  if (denying) {
    return byRule(
      denying,
      denying.note ? `Denied by a rule: ${denying.note}` : 'Denied by a permission rule.',
    )
  }
  if (outside) {
    return decide('ask', 'grant', `First use of ${outside}, which is not in this agent's allowed list.`)
  }
  if (alwaysAsk) {
    if (NEVER_PREAUTHORISED_CLASSES.includes(action.class)) {
      return decide('ask', 'always-ask', `"${action.class}" actions always need the user's approval.`)
    }
    const exact = rules.find(
      rule => rule.effect === 'allow' && rule.source === 'workflow' && isExactWorkflowRule(rule),
    )
    if (exact) {
      return byRule(exact, 'Pre-authorised by a trusted-workflow rule for this exact action.')
    }
    return decide('ask', 'always-ask', `"${action.class}" actions need the user's approval.`)
  }
  const asking = rules.find(rule => rule.effect === 'ask')
  if (asking) {
    return byRule(asking, asking.note ? `A rule asks first: ${asking.note}` : 'A permission rule asks first.')
  }
  const allowing = rules.find(rule => rule.effect === 'allow')
  if (allowing) {
    return byRule(
      allowing,
      allowing.note ? `Allowed by a rule: ${allowing.note}` : 'Allowed by a permission rule.',
    )
  }
  if (action.onlyLooks) return decide('allow', 'default', 'It only looks, within what this agent may use.')
  return ALLOWED_BY_DEFAULT.includes(action.class)
    ? decide('allow', 'default', `"${action.class}" is allowed by default within this agent's grants.`)
    : decide('ask', 'default', `"${action.class}" asks first by default.`)
}

/** The stricter of two decisions; the first when they are equally strict. */
export function stricter(a: PolicyDecision, b: PolicyDecision): PolicyDecision {
  return EFFECT_RANK[b.effect] < EFFECT_RANK[a.effect] ? b : a
}
