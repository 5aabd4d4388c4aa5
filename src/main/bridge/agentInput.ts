import { ACTION_CLASSES, AUTONOMIES, EFFORTS, MEMORY_SCOPES } from '@velmora/core/types'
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
    name: str(fields.name, 'The name', { max: 60 }),
    purpose: optionalStr(fields.purpose, 'The purpose', { max: 300 }) ?? '',
    ...whenSent(fields, {
      instructions: value => optionalStr(value, 'The instructions', { max: 8000 }) ?? '',
      grants,
      autonomy: value => oneOf(value, 'Autonomy', AUTONOMIES),
      alwaysAsk: value =>
        strArray(value, 'Always ask', 20, 40).map(item => oneOf(item, 'Action type', ACTION_CLASSES)),
      memoryScope: value => oneOf(value, 'Memory', MEMORY_SCOPES),
      model,
      budget,
      notifications,
      outputFormat: value => optionalStr(value, 'The output format', { max: 2000 }) ?? '',
      successCriteria: value => strArray(value, 'Success criteria', 20, 500),
      accounts: value => strArray(value, 'Connections', 50, 64).map(item => entityId(item, 'Connection id')),
      delegation,
    }),
  }
}

function grants(value: unknown) {
  const fields = record2(value, 'The permissions', ['tools', 'apps', 'directories', 'domains', 'scope'])
  return whenSent(fields, {
    tools: value => strArray(value, 'Tools', 50, 64),
    apps: value => strArray(value, 'Apps', 50, 120),
    directories: value => strArray(value, 'Folders', 50, 260),
    domains: value => strArray(value, 'Websites', 50, 253),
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
    perRunUsd: value => num2(value, 'The per-run budget', 0.01, 100),
    perDayUsd: value => num2(value, 'The daily budget', 0.01, 1000),
    maxSteps: value => int2(value, 'The step limit', 1, 500),
    maxDurationMs: value => int2(value, 'The time limit', 60_000, 28_800_000),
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
    canDelegateTo: value => strArray(value, 'Delegation targets', 20, 64).map(agentId),
    maxDepth: value => int2(value, 'The delegation depth', 0, 3),
  })
}
