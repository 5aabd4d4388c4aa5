import type { RunOutcome, ScheduleRunView, ScheduleView } from '@velmora/core/types'
import { type StatusInfo, taskStateLabel } from '../../text/index.ts'

export const SCHEDULE_OUTCOME_LABELS: Readonly<Record<RunOutcome, StatusInfo>> = {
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
export function runLabel({ outcome, taskState }: ScheduleRunView): StatusInfo {
  const hasStarted = outcome === 'started' || outcome === 'missed_run' || outcome === 'test'
  if (hasStarted && taskState && taskState !== 'completed') return taskStateLabel(taskState)
  return SCHEDULE_OUTCOME_LABELS[outcome]
}

export function scheduleStatusLabel({ enabled, test }: Pick<ScheduleView, 'enabled' | 'test'>): StatusInfo {
  return enabled ? { label: 'On', tone: 'ok', lit: true } : untilTurnedOn(test.state)
}

/** Of a schedule or a specialist that is off: how far it is from being turned on. */
export function untilTurnedOn(test: ScheduleView['test']['state']): StatusInfo {
  if (test === 'running') return { label: 'Testing', tone: 'live', pulse: true }
  if (test === 'passed') return { label: 'Off — tested', tone: 'idle' }
  return { label: 'Off — needs a test run', tone: 'attention' }
}
