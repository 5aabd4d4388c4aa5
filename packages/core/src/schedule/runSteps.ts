import { digestOf } from '@velmora/ground'
import type { SqliteStore } from '../store/SqliteStore.ts'
import type { Lasting } from '../types/action.ts'
import type { RunPermission } from '../types/runPermission.ts'
import { type AskedStep, askedIn, nameOf } from './askedIn.ts'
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
  const { allowed = [], allowedAt = schedule.updatedAt } = schedule
  const asked = runsSinceTest(store, schedule).flatMap(taskId => askedIn(store, taskId, now))
  const withheld = withheldProgram(store, schedule, asked)
  const steps = new Map<string, Step>()
  for (const permission of allowed) {
    const what = permissionSentence(permission)
    steps.set(nameOf(permission), { id: digestOf(permission), what, state: 'allowed', permission })
  }
  for (const { name, what, permission, isUnclear, approvedAt } of asked) {
    const step = { id: digestOf(permission ?? name), what }
    const known = steps.get(name)
    // Asked about again since, as something else, it is no longer what the user allowed.
    if (known?.state === 'allowed' && (known.id === step.id || approvedAt <= allowedAt)) continue
    const program = permission?.kind === 'step' ? permission.program : undefined
    if (!permission) steps.set(name, { ...step, state: 'always_asks', ...(isUnclear && { why: 'unclear' }) })
    else if (program && program === withheld)
      steps.set(name, { ...step, state: 'always_asks', why: `${program}_programs` })
    else steps.set(name, { ...step, state: 'asks', permission })
  }
  return [...steps.values()]
}

/** The test run of what the schedule does now, and the latest after it. The newest comes last. */
function runsSinceTest(store: SqliteStore, { id, testTaskId, testPassedAt }: Schedule): readonly string[] {
  if (!testPassedAt) return []
  const later = store.listScheduleRuns(id, LATEST_RUNS).filter(({ decidedAt }) => decidedAt >= testPassedAt)
  return [testTaskId, ...later.reverse().map(({ taskId }) => taskId)].filter(taskId => taskId !== null)
}

/** Of writing programs and running them, only one can be allowed: what one schedule writes, another could run. */
function withheldProgram(
  store: SqliteStore,
  { id, allowed = [] }: Schedule,
  asked: readonly AskedStep[],
): Lasting['program'] {
  const others = store.listSchedules().filter(schedule => schedule.id !== id)
  const standing = [...allowed, ...others.flatMap(schedule => schedule.allowed ?? [])]
  const has = (permissions: readonly RunPermission[], program: Lasting['program']) =>
    permissions.some(each => each.kind === 'step' && each.program === program)
  if (has(standing, 'writes')) return 'runs'
  const wanted = asked.flatMap(({ permission }) => permission ?? [])
  return has([...standing, ...wanted], 'runs') ? 'writes' : undefined
}
