import { digestOf } from '@velmora/ground'
import { couldRun } from '../policy/couldRun.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import type { Approval } from '../types/approval.ts'
import type { RunPermission, StepPermission } from '../types/runPermission.ts'
import { type AskedStep, askedIn, nameOf, nameOfStep } from './askedIn.ts'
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
  const obstacleTo = obstacles(store, schedule, asked)
  const steps = new Map<string, Step>()
  const askedAgain = namesAskedAgain(store, schedule)
  for (const permission of allowed) {
    const what = permissionSentence(permission)
    const name = nameOf(permission)
    const state = askedAgain.has(name) ? 'asks_again' : 'allowed'
    steps.set(name, { id: digestOf(permission), what, state, permission })
  }
  for (const { name, what, permission, isUnclear, approvedAt } of asked) {
    const step = { id: digestOf(permission ?? name), what }
    const known = steps.get(name)
    // Asked about again since, as something else, it is no longer what the user allowed.
    if (known?.permission && known.state !== 'asks' && (known.id === step.id || approvedAt <= allowedAt))
      continue
    const why = permission?.kind === 'step' ? obstacleTo(permission) : isUnclear && 'unclear'
    if (!permission || why) steps.set(name, { ...step, state: 'always_asks', ...(why && { why }) })
    else steps.set(name, { ...step, state: 'asks', permission })
  }
  return [...steps.values()]
}

function namesAskedAgain(store: SqliteStore, { id }: Schedule): ReadonlySet<string> {
  const isOfRun = ({ taskId }: Approval) => {
    const task = store.getTask(taskId)
    const origin = task && store.getTask(task.rootId)?.origin
    return origin?.kind === 'schedule' && origin.scheduleId === id
  }
  const asked = store
    .listApprovals({ states: ['pending'] })
    .filter(({ cause }) => cause?.kind === 'changed_since_allowed')
    .filter(isOfRun)
  return new Set(
    asked.flatMap(({ action: { tool, inEachRun = [] } }) =>
      inEachRun.map(sentence => nameOfStep(tool, sentence)),
    ),
  )
}

/** The test run of what the schedule does now, and the latest after it. The newest comes last. */
function runsSinceTest(store: SqliteStore, { id, testTaskId, testPassedAt }: Schedule): readonly string[] {
  if (!testPassedAt) return []
  const later = store.listScheduleRuns(id, LATEST_RUNS).filter(({ decidedAt }) => decidedAt >= testPassedAt)
  return [testTaskId, ...later.reverse().map(({ taskId }) => taskId)].filter(taskId => taskId !== null)
}

/**
 * Why a step can't be allowed: of running something and of writing what that could run, only one can be. What one schedule
 * writes, another could run.
 */
function obstacles(
  store: SqliteStore,
  { id, allowed = [] }: Schedule,
  asked: readonly AskedStep[],
): (step: StepPermission) => RunStep['why'] {
  const others = store.listSchedules().filter(schedule => schedule.id !== id)
  const standing = stepsOf([...allowed, ...others.flatMap(schedule => schedule.allowed ?? [])])
  const isFree = (step: StepPermission) => !standing.some(writes => couldRun(step, writes))
  const wanted = stepsOf(asked.flatMap(({ permission }) => permission ?? [])).filter(isFree)
  return step => {
    const { program } = step
    if (program === 'runs') {
      const fed = standing.filter(writes => couldRun(step, writes))
      return fed.length === 0
        ? undefined
        : fed.some(writes => writes.program)
          ? 'runs_programs'
          : 'follows_texts'
    }
    const isRun = [...standing, ...wanted].some(runs => couldRun(runs, step))
    return isRun ? (program ? 'writes_programs' : 'writes_texts') : undefined
  }
}

function stepsOf(permissions: readonly RunPermission[]): readonly StepPermission[] {
  return permissions.filter(each => each.kind === 'step')
}
