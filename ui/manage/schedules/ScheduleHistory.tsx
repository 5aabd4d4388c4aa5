import type { ScheduleRunView, ScheduleView } from '@velmora/core/types'
import { StatusLabel } from '../../kit/index.ts'
import { appStore } from '../../store/useAppStore.ts'
import { useReload } from '../../store/useReload.ts'
import { formatWhen } from '../../text/index.ts'
import { SCHEDULE_CHANGES } from './scheduleChanges.ts'
import { runDetail, runLabel } from './scheduleLabels.ts'

const ISO_TIME = /\d{4}-\d\d-\d\dT[\d:.]+Z/g

/** What ran, what did not, and why: newest first. */
export function ScheduleHistory({ schedule: { id, name } }: { readonly schedule: ScheduleView }) {
  const { value, error } = useReload(() => velmora.listScheduleRuns(id), SCHEDULE_CHANGES)
  const runs = value ?? (error ? [] : null)
  if (!runs) return null
  if (runs.length === 0) return <p className="item-panel hint">Nothing has happened yet.</p>
  return (
    <ul className="item-panel runs" aria-label={`History of ${name}`}>
      {runs.map(run => (
        <li key={run.id}>
          <Run run={run} />
        </li>
      ))}
    </ul>
  )
}

function Run({ run }: { readonly run: ScheduleRunView }) {
  const { scheduledFor, decidedAt, taskId } = run
  const time = scheduledFor ?? decidedAt
  const parts = (
    <>
      <StatusLabel info={runLabel(run)} />
      <span className="run-detail">{runDetail(run).replace(ISO_TIME, time => formatWhen(time))}</span>
      <time className="code" dateTime={time}>
        {formatWhen(time)}
      </time>
    </>
  )
  if (!taskId) return <div className="row">{parts}</div>
  return (
    <button type="button" className="row" onClick={() => appStore.go({ view: 'task', taskId })}>
      {parts}
    </button>
  )
}
