import { DEFAULT_AGENT_ID } from '../types/agent.ts'
import type { CronSpec } from './cron/CronSpec.ts'
import { timetableProblem } from './cron/describeTimetable.ts'
import { nextFireAfter } from './cron/fireTimes.ts'
import { parseCron } from './cron/parseCron.ts'
import { MISSED_POLICIES, type ScheduleInput } from './records.ts'
import { ScheduleError } from './ScheduleError.ts'

const MAX_NAME = 120
const MAX_PROMPT = 8000
const MAX_CRITERIA = 20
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
  refuse(name.length > MAX_NAME, `The name is too long (${MAX_NAME} characters at most).`)

  const prompt = input.prompt.trim()
  refuse(!prompt, 'Say what each run should do.')
  refuse(prompt.length > MAX_PROMPT, `The request is too long (${MAX_PROMPT} characters at most).`)

  const timetable = readTimetable(input.cron)
  mustComeAgain(timetable, now)

  const { agentId = DEFAULT_AGENT_ID, autonomy = 'guided', missed = 'skip', budgetUsd = null } = input
  refuse(!hasAgent(agentId), `Unknown agent "${agentId}".`)
  refuse(!AUTONOMIES.includes(autonomy), 'Scheduled runs use Suggest or Guided autonomy.')
  refuse(!MISSED.includes(missed), 'Missed runs are either skipped or run once.')
  const isBudget = budgetUsd === null || (budgetUsd > 0 && budgetUsd <= 100)
  refuse(!isBudget, 'The per-run budget must be between $0 and $100.')

  const criteria = (input.successCriteria ?? []).map(text => text.trim()).filter(Boolean)
  const successCriteria = criteria.slice(0, MAX_CRITERIA)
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
