import {
  type RunOutcome,
  type ScheduleRunView,
  type ScheduleView,
  type TestState,
  whyPaused,
} from '@velmora/core/types'
import { failureWords } from '../../task/failureWords.ts'
import { type StatusInfo, taskLabel, taskStateLabel } from '../../text/index.ts'

const SCHEDULE_OUTCOME_LABELS: Readonly<Record<RunOutcome, StatusInfo>> = {
  started: { label: 'Ran', tone: 'ok' },
  test: { label: 'Test run', tone: 'live' },
  interrupted: { label: 'Interrupted', tone: 'attention', hollow: true },
  missed_run: { label: 'Missed — ran once', tone: 'attention' },
  missed_skipped: { label: 'Missed — skipped', tone: 'idle', hollow: true },
  skipped_overlap: { label: 'Skipped — previous run active', tone: 'idle', hollow: true },
  skipped_automation_off: { label: 'Skipped — automation off', tone: 'idle', hollow: true },
  skipped_unavailable: { label: 'Skipped — agent off', tone: 'idle', hollow: true },
  failed: { label: 'Could not start', tone: 'danger' },
}

/** What has started is told by how it went. */
export function runLabel(run: ScheduleRunView): StatusInfo {
  const task = unfinished(run)
  return task ? taskLabel({ ...task, result: null }) : SCHEDULE_OUTCOME_LABELS[run.outcome]
}

/** Why the run started, or did not, or didn't get to its end. */
export function runDetail(run: ScheduleRunView): string {
  const task = unfinished(run)
  if (!task?.stateReason) return run.detail
  return task.state === 'failed' ? failureWords(task).what : whyPaused(task)
}

/** The task of a run that has started, unless all was done. */
function unfinished({ outcome, task }: ScheduleRunView): ScheduleRunView['task'] {
  const hasStarted = outcome === 'started' || outcome === 'missed_run' || outcome === 'test'
  const isDone = task?.state === 'completed' && task.cause?.kind !== 'undone'
  return hasStarted && !isDone ? task : null
}

export function scheduleStatusLabel({ enabled, test }: Pick<ScheduleView, 'enabled' | 'test'>): StatusInfo {
  return enabled ? { label: 'On', tone: 'ok', lit: true } : untilTurnedOn(test)
}

/** Of a schedule or a specialist that is off: how far it is from being turned on. */
export function untilTurnedOn({ state, isPaused, onlyAnswered }: TestState): StatusInfo {
  if (isPaused) return { ...taskStateLabel('paused'), label: 'Test paused' }
  if (state === 'running') return { label: 'Testing', tone: 'live', pulse: true }
  if (onlyAnswered) return { label: 'Off — only answered', tone: 'attention' }
  if (state === 'passed') return { label: 'Off — tested', tone: 'idle' }
  return { label: 'Off — needs a test run', tone: 'attention' }
}

/** The same in a sentence, while its test run goes on. */
export function duringTest({ isPaused }: TestState, what: 'schedule' | 'specialist'): string {
  return `Test run ${isPaused ? 'is paused' : 'in progress'} — check it, then turn the ${what} on.`
}
