import { digestOf } from '@velmora/ground'
import type { SqliteStore } from '../store/SqliteStore.ts'
import type { RunPermission, StepPermission } from '../types/runPermission.ts'
import { type AskedStep, askedIn } from './askedIn.ts'
import { permissionSentence } from './permissionSentence.ts'
import type { RunStep, Schedule } from './records.ts'

interface Step extends RunStep {
  /** What spares the question. Without one, each run has to ask. */
  readonly permission?: RunPermission
}

/** Of the runs that the user approved something in, as many are looked at. */
const LATEST_RUNS = 5

/**
 * What the user allowed once, while watching the schedule's test run or when a later one had stopped. Nobody may be
 * there for the runs to come, so each of these steps stops them unless it is allowed for all of them.
 */
export function runSteps(store: SqliteStore, schedule: Schedule, now: Date): readonly Step[] {
  const allowed = schedule.allowed ?? []
  const asked = runsSinceTest(store, schedule).flatMap(taskId => askedIn(store, taskId, now))
  const withheld = withheldProgram(allowed, asked)
  const steps = new Map<string, Step>()
  for (const permission of allowed) {
    const id = digestOf(permission)
    steps.set(id, { id, what: permissionSentence(permission), state: 'allowed', permission })
  }
  for (const found of asked) {
    const id = digestOf(found)
    if (steps.has(id)) continue
    const isWithheld = found.kind === 'step' && found.program && found.program === withheld
    const step = { id, what: sentenceOf(found) }
    steps.set(
      id,
      found.kind === 'question' || isWithheld
        ? { ...step, state: 'always_asks' }
        : { ...step, state: 'asks', permission: found },
    )
  }
  return [...steps.values()]
}

/** The test run of what the schedule does now, and the latest after it. */
function runsSinceTest(store: SqliteStore, { id, testTaskId, testPassedAt }: Schedule): readonly string[] {
  if (!testPassedAt) return []
  const later = store.listScheduleRuns(id, LATEST_RUNS).filter(({ decidedAt }) => decidedAt >= testPassedAt)
  return [testTaskId, ...later.map(({ taskId }) => taskId)].filter(taskId => taskId !== null)
}

/** Of writing programs and running them, only one can be allowed. */
function withheldProgram(
  allowed: readonly RunPermission[],
  asked: readonly AskedStep[],
): StepPermission['program'] {
  const has = (permissions: readonly AskedStep[], program: StepPermission['program']) =>
    permissions.some(each => each.kind === 'step' && each.program === program)
  if (has(allowed, 'writes')) return 'runs'
  return has([...allowed, ...asked], 'runs') ? 'writes' : undefined
}

function sentenceOf(step: AskedStep): string {
  return step.kind === 'question' ? step.summary : permissionSentence(step)
}
