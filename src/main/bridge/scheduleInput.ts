import {
  CRITERIA_LIST,
  DEFAULT_AGENT_ID,
  MISSED_POLICIES,
  REQUEST_LIMIT,
  SCHEDULE_LIMITS,
} from '@velmora/core/types'
import { InvalidInput, oneOf, record2, str, strArray, whenSent } from '@velmora/ground/validate'
import { agentId } from './ids.ts'
import { pageAutonomy, taskBudget } from './taskInput.ts'

/** A change to a schedule. A budget of null takes the schedule's own budget away. */
export function parseSchedulePatch(value: unknown, name = 'The change') {
  const fields = record2(value, name, [
    'name',
    'prompt',
    'cron',
    'missed',
    'autonomy',
    'budgetUsd',
    'successCriteria',
    'agentId',
  ])
  return whenSent(fields, {
    name: value => str(value, 'The name', { max: SCHEDULE_LIMITS.name }),
    prompt: value => str(value, 'The request', { max: REQUEST_LIMIT }),
    cron: value => str(value, 'The timetable', { max: SCHEDULE_LIMITS.cron }),
    missed: value => oneOf(value, 'Missed runs', MISSED_POLICIES),
    autonomy: pageAutonomy,
    budgetUsd: value => (value === null ? null : taskBudget(value)),
    successCriteria: value => strArray(value, 'Success criteria', ...CRITERIA_LIST),
    agentId,
  })
}

/** A new schedule; the built-in operator runs it unless another agent is named. */
export function parseScheduleInput(value: unknown) {
  const { name, prompt, cron, ...rest } = parseSchedulePatch(value, 'The schedule')
  if (name === undefined || prompt === undefined || cron === undefined)
    throw new InvalidInput('A schedule needs a name, a request and a timetable.')
  return { agentId: DEFAULT_AGENT_ID, ...rest, name, prompt, cron }
}
