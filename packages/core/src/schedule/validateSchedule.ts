import { DEFAULT_AGENT_ID } from '../types/agent.ts'
import { CRITERIA_LIST, REQUEST_LIMIT, SCHEDULE_LIMITS, TASK_BUDGET_RANGE } from '../types/limits.ts'
import type { CronSpec } from './cron/CronSpec.ts'
import { timetableProblem } from './cron/describeTimetable.ts'
import { nextFireAfter } from './cron/fireTimes.ts'
import { parseCron } from './cron/parseCron.ts'
import { MISSED_POLICIES, type ScheduleInput } from './records.ts'
import { ScheduleError } from './ScheduleError.ts'

const [MOST_CRITERIA] = CRITERIA_LIST
const [, MOST_USD] = TASK_BUDGET_RANGE
const AUTONOMIES: readonly string[] = ['suggest', 'guided']
const MISSED: readonly string[] = MISSED_POLICIES

interface Surroundings {
  readonly now: Date
  readonly hasAgent: (id: string) => boolean
}

/** Completes what the user gave, or throws the first thing that is wrong with it. */
export function validateSchedule(input: ScheduleInput, { now, hasAgent }: Surroundings) {
  const name = input.name.replace(/\s+/g, ' ').trim()
  refuse(!name, 'Give the schedule a name.')
  refuse(
    name.length > SCHEDULE_LIMITS.name,
    `The name is too long (${SCHEDULE_LIMITS.name} characters at most).`,
  )

  const prompt = input.prompt.trim()
  refuse(!prompt, 'Say what each run should do.')
  refuse(prompt.length > REQUEST_LIMIT, `The request is too long (${REQUEST_LIMIT} characters at most).`)

  const timetable = readTimetable(input.cron)
  mustComeAgain(timetable, now)

  const { agentId = DEFAULT_AGENT_ID, autonomy = 'guided', missed = 'skip', budgetUsd = null } = input
  refuse(!hasAgent(agentId), `Unknown agent "${agentId}".`)
  refuse(!AUTONOMIES.includes(autonomy), 'Scheduled runs use Suggest or Guided autonomy.')
  refuse(!MISSED.includes(missed), 'Missed runs are either skipped or run once.')
  const isBudget = budgetUsd === null || (budgetUsd > 0 && budgetUsd <= MOST_USD)
  refuse(!isBudget, `The per-run budget must be between $0 and $${MOST_USD}.`)

  const criteria = (input.successCriteria ?? []).map(text => text.trim()).filter(Boolean)
  const successCriteria = criteria.slice(0, MOST_CRITERIA)
  return { name, prompt, cron: timetable.source, missed, agentId, autonomy, budgetUsd, successCriteria }
}

/** A timetable such as 30 February can be read, but it never falls due. */
export function mustComeAgain(timetable: CronSpec, now: Date): void {
  refuse(nextFireAfter(timetable, now.getTime()) === undefined, 'This timetable never runs.')
}

export function readTimetable(cron: string): CronSpec {
  try {
    return parseCron(cron)
  } catch (error) {
    throw new ScheduleError(timetableProblem(error))
  }
}

function refuse(isWrong: boolean, sentence: string): void {
  if (isWrong) throw new ScheduleError(sentence)
}
