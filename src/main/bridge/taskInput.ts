import { TASK_STATES, type TaskFilter, type TaskInput, TERMINAL_TASK_STATES } from '@velmora/core'
import { CRITERIA_LIST, REQUEST_LIMIT, TASK_BUDGET_RANGE } from '@velmora/core/types'
import {
  entityId,
  InvalidInput,
  int2,
  num2,
  oneOf,
  optionalRecord,
  record2,
  str,
  strArray,
  whenSent,
} from '@velmora/ground/validate'
import { DONE_PAGE } from '../../shared/bridge/index.ts'
import { PAGE_AUTONOMIES } from '../settings/settingsPatch.ts'
import { agentId } from './ids.ts'

/** A new task from the page. It always starts at once, and can't ask for trusted autonomy. */
export function parseCreateTask(value: unknown): TaskInput {
  const fields = record2(value, 'The task', [
    'intent',
    'successCriteria',
    'autonomy',
    'budgetUsd',
    'agentId',
    'follows',
  ])
  return {
    intent: str(fields.intent, 'The request', { max: REQUEST_LIMIT }),
    successCriteria:
      fields.successCriteria === undefined
        ? []
        : strArray(fields.successCriteria, 'Success criteria', ...CRITERIA_LIST),
    origin: { kind: 'local' },
    execution: 'auto',
    start: true,
    ...whenSent(fields, { autonomy: pageAutonomy }),
    ...(fields.budgetUsd !== undefined && { budget: { maxCostUsd: taskBudget(fields.budgetUsd) } }),
    ...whenSent(fields, { agentId, follows: value => entityId(value, 'Task id') }),
  }
}

/** The filter of the task list, which shows no delegated tasks. */
export function parseTaskQuery(value: unknown): TaskFilter {
  const fields = optionalRecord(value, 'The task filter', ['states', 'limit'])
  return {
    parentId: null,
    limit: 200,
    ...whenSent(fields, { states: taskStates, limit: value => int2(value, 'The task limit', 1, 500) }),
  }
}

export function parseDoneQuery(value: unknown) {
  const fields = optionalRecord(value, 'The task filter', ['state', 'after'])
  return {
    limit: DONE_PAGE,
    ...(fields.state !== undefined && { as: oneOf(fields.state, 'Task state', TERMINAL_TASK_STATES) }),
    ...(fields.after !== undefined && { after: lastKnown(fields.after) }),
  }
}

function lastKnown(value: unknown) {
  const { id, updatedAt } = record2(value, 'The last task', ['id', 'updatedAt'])
  return { id: entityId(id, 'Task id'), updatedAt: str(updatedAt, 'The time', { max: 24 }) }
}

export function pageAutonomy(value: unknown) {
  return oneOf(value, 'Autonomy', PAGE_AUTONOMIES)
}

export function taskBudget(value: unknown): number {
  return num2(value, 'The budget', ...TASK_BUDGET_RANGE)
}

function taskStates(value: unknown) {
  if (!Array.isArray(value) || value.length > TASK_STATES.length)
    throw new InvalidInput('The task filter states must be a list.')
  return value.map(state => oneOf(state, 'Task state', TASK_STATES))
}
