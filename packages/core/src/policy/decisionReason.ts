import { plainLine } from '@velmora/ground'
import { NEVER_PREAUTHORISED_CLASSES } from '../types/action.ts'
import type { DecisionCause } from '../types/decisionCause.ts'
import { OWN_DATA_KEPT } from './ownData.ts'
import type { PolicyDecision } from './rules.ts'

/** The sentence that is recorded with a decision, and that the model reads of one that denies. */
export function decisionReason(
  cause: DecisionCause,
  { effect, alwaysAsk }: Pick<PolicyDecision, 'effect' | 'alwaysAsk'>,
): string {
  switch (cause.kind) {
    case 'automation_off':
      return 'Automation is turned off (global stop). Nothing may run until the user turns it back on.'
    case 'tool_not_granted':
      return `The tool "${cause.tool}" is not granted to this agent.`
    case 'outside_grants': {
      const targets = cause.targets.map(({ kind, value }) => `${kind} "${plainLine(value)}"`).join(', ')
      return effect === 'deny'
        ? `This agent is not allowed to use ${targets}.`
        : `First use of ${targets}, which is not in this agent's allowed list.`
    }
    case 'own_data':
      return OWN_DATA_KEPT
    case 'only_plan':
      return 'This task runs in Suggest mode: only observation is allowed; prepare a plan or draft instead of acting.'
    case 'rule': {
      const [verdict, alone] = BY_RULE[effect]
      return cause.note ? `${verdict}: ${cause.note}` : alone
    }
    case 'workflow_rule':
      return 'Pre-authorised by a trusted-workflow rule for this exact action.'
    case 'class': {
      const actions = `"${cause.class}" actions`
      if (effect === 'allow') return `"${cause.class}" is allowed by default within this agent's grants.`
      if (!alwaysAsk) return `"${cause.class}" asks first by default.`
      return NEVER_PREAUTHORISED_CLASSES.includes(cause.class)
        ? `${actions} always need the user's approval.`
        : `${actions} need the user's approval.`
    }
    case 'only_looks':
      return 'It only looks, within what this agent may use.'
    case 'new_texts':
      return `You allowed new files in ${plainLine(cause.folder)}.`
    case 'allowed_in_runs':
      return 'You allowed this for every run of the schedule.'
    case 'interrupts_user':
      return 'A scheduled run wants to use the mouse and keyboard, which may interrupt what you are doing.'
    case 'not_all_agreed':
      return "You haven't agreed to all of this yet."
    case 'came_late':
      return 'An earlier step causes this only now, and you are asked before it happens.'
    case 'kept_back':
      return 'The user has said no to this text going there.'
    case 'changed_since_allowed':
      return 'You allowed this for every run, but this time Velmora has to ask.'
  }
}

/** The decision of a layer that comes after the policy's own. */
export function decidedAnew(
  { alwaysAsk, ruleId }: PolicyDecision,
  effect: PolicyDecision['effect'],
  layer: PolicyDecision['layer'],
  cause: DecisionCause,
): PolicyDecision {
  const reason = decisionReason(cause, { effect, alwaysAsk })
  return { effect, layer, ...(ruleId && { ruleId }), alwaysAsk, cause, reason }
}

const BY_RULE: Readonly<Record<PolicyDecision['effect'], readonly [withNote: string, alone: string]>> = {
  deny: ['Denied by a rule', 'Denied by a permission rule.'],
  ask: ['A rule asks first', 'A permission rule asks first.'],
  allow: ['Allowed by a rule', 'Allowed by a permission rule.'],
}
