import {
  ACTION_CLASSES,
  AGENT_LIMITS,
  AGENT_LISTS,
  AGENT_RANGES,
  AUTONOMIES,
  CRITERIA_LIST,
  EFFORTS,
  MEMORY_SCOPES,
} from '@velmora/core/types'
import {
  bool,
  entityId,
  int2,
  num2,
  oneOf,
  optionalStr,
  record2,
  str,
  strArray,
  whenSent,
} from '@velmora/ground/validate'
import { agentId } from './ids.ts'

/** An agent from the page's editor. What was not sent is left out, so that its service keeps or defaults it. */
export function parseAgentInput(value: unknown) {
  const fields = record2(value, 'The agent', [
    'name',
    'purpose',
    'instructions',
    'grants',
    'autonomy',
    'alwaysAsk',
    'memoryScope',
    'model',
    'budget',
    'notifications',
    'outputFormat',
    'successCriteria',
    'delegation',
    'accounts',
  ])
  return {
    name: str(fields.name, 'The name', { max: AGENT_LIMITS.name }),
    purpose: optionalStr(fields.purpose, 'The purpose', { max: AGENT_LIMITS.purpose }) ?? '',
    ...whenSent(fields, {
      instructions: value => optionalStr(value, 'The instructions', { max: AGENT_LIMITS.instructions }) ?? '',
      grants,
      autonomy: value => oneOf(value, 'Autonomy', AUTONOMIES),
      alwaysAsk: value =>
        strArray(value, 'Always ask', 20, 40).map(item => oneOf(item, 'Action type', ACTION_CLASSES)),
      memoryScope: value => oneOf(value, 'Memory', MEMORY_SCOPES),
      model,
      budget,
      notifications,
      outputFormat: value =>
        optionalStr(value, 'The output format', { max: AGENT_LIMITS.outputFormat }) ?? '',
      successCriteria: value => strArray(value, 'Success criteria', ...CRITERIA_LIST),
      accounts: value =>
        strArray(value, 'Connections', ...AGENT_LISTS.accounts).map(item => entityId(item, 'Connection id')),
      delegation,
    }),
  }
}

function grants(value: unknown) {
  const fields = record2(value, 'The permissions', ['tools', 'apps', 'directories', 'domains', 'scope'])
  return whenSent(fields, {
    tools: value => strArray(value, 'Tools', ...AGENT_LISTS.tools),
    apps: value => strArray(value, 'Apps', ...AGENT_LISTS.apps),
    directories: value => strArray(value, 'Folders', ...AGENT_LISTS.directories),
    domains: value => strArray(value, 'Websites', ...AGENT_LISTS.domains),
    scope: value => oneOf(value, 'Scope', ['strict', 'open']),
  })
}

function model(value: unknown) {
  const fields = record2(value, 'The model', ['model', 'effort'])
  return whenSent(fields, {
    model: value => str(value, 'The model', { max: 64 }),
    effort: value => oneOf(value, 'Effort', EFFORTS),
  })
}

function budget(value: unknown) {
  const fields = record2(value, 'The budget', ['perRunUsd', 'perDayUsd', 'maxSteps', 'maxDurationMs'])
  return whenSent(fields, {
    perRunUsd: value => num2(value, 'The per-run budget', ...AGENT_RANGES.perRunUsd),
    perDayUsd: value => num2(value, 'The daily budget', ...AGENT_RANGES.perDayUsd),
    maxSteps: value => int2(value, 'The step limit', ...AGENT_RANGES.maxSteps),
    maxDurationMs: value => int2(value, 'The time limit', ...AGENT_RANGES.maxDurationMs),
  })
}

function notifications(value: unknown) {
  const fields = record2(value, 'Notifications', ['onComplete', 'onApproval', 'onFailure'])
  return whenSent(fields, {
    onComplete: value => bool(value, 'Notify on completion'),
    onApproval: value => bool(value, 'Notify on approvals'),
    onFailure: value => bool(value, 'Notify on failure'),
  })
}

function delegation(value: unknown) {
  const fields = record2(value, 'Delegation', ['canDelegateTo', 'maxDepth'])
  return whenSent(fields, {
    canDelegateTo: value => strArray(value, 'Delegation targets', ...AGENT_LISTS.canDelegateTo).map(agentId),
    maxDepth: value => int2(value, 'The delegation depth', ...AGENT_RANGES.delegationDepth),
  })
}
