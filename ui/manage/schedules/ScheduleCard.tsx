import type { ScheduleView } from '@velmora/core/types'
import { useState } from 'react'
import { ConfirmButton, ErrorNote, StatusLabel, Switch, takeFocus } from '../../kit/index.ts'
import { useAction } from '../../store/useAction.ts'
import { appStore, useAppStore } from '../../store/useAppStore.ts'
import { formatBudget, formatWhen } from '../../text/index.ts'
import { Fact } from '../Fact.tsx'
import { OpenTestRun } from '../OpenTestRun.tsx'
import { RunNotice } from './RunNotice.tsx'
import { RunSteps } from './RunSteps.tsx'
import { ScheduleHistory } from './ScheduleHistory.tsx'
import { duringTest, runLabel, scheduleStatusLabel } from './scheduleLabels.ts'

interface ScheduleCardProps {
  readonly schedule: ScheduleView
  /** Who runs it, unless that is Velmora itself. */
  readonly specialist: string | undefined
  /** It comes back from its form, with the keyboard. */
  readonly wasEdited: boolean
  readonly onEdit: () => void
}

/** One schedule: when it runs, how its test went, what it did, and what can be done with it. */
export function ScheduleCard({ schedule, specialist, wasEdited, onEdit }: ScheduleCardProps) {
  const { id, name, prompt, enabled, test } = schedule
  const { automationEnabled } = useAppStore()
  const { busy, error, act } = useAction()
  const [historyShown, setHistoryShown] = useState(false)
  const runTest = () =>
    act(async () => {
      const { task } = await velmora.testSchedule(id)
      appStore.upsertTask(task)
      appStore.go({ view: 'task', taskId: task.id })
    })
  return (
    <article className="card item" data-schedule={id}>
      <div className="item-head">
        <h2>{name}</h2>
        <StatusLabel info={scheduleStatusLabel(schedule)} />
        <Switch
          label={`Turn ${enabled ? 'off' : 'on'} ${name}`}
          checked={enabled}
          disabled={busy || (!enabled && test.state !== 'passed')}
          onChange={on => act(() => velmora.setScheduleEnabled(id, on))}
        />
      </div>
      <ScheduleFacts schedule={schedule} specialist={specialist} />
      <p className="item-text">{prompt}</p>
      <p className="hint">
        {testLine(schedule)} <OpenTestRun test={test} />
        <LastRun schedule={schedule} />
      </p>
      <RunNotice schedule={schedule} />
      <RunSteps schedule={schedule} />
      <ErrorNote error={error} />
      <div className="actions">
        <button
          type="button"
          className="button small"
          disabled={busy || test.state === 'running' || !automationEnabled}
          onClick={runTest}
        >
          {test.state === 'passed' ? 'Run test again' : 'Run test now'}
        </button>
        <button
          ref={wasEdited ? takeFocus : undefined}
          type="button"
          className="button small"
          disabled={busy}
          onClick={onEdit}
        >
          Edit
        </button>
        <button
          type="button"
          className="button small quiet"
          aria-expanded={historyShown}
          onClick={() => setHistoryShown(!historyShown)}
        >
          {historyShown ? 'Hide history' : 'History'}
        </button>
        <span className="end">
          <ConfirmButton
            label="Delete"
            confirmLabel="Yes, delete"
            disabled={busy}
            onConfirm={() => act(() => velmora.deleteSchedule(id))}
          />
        </span>
      </div>
      {historyShown && <ScheduleHistory schedule={schedule} />}
    </article>
  )
}

function ScheduleFacts({ schedule, specialist }: Pick<ScheduleCardProps, 'schedule' | 'specialist'>) {
  const { description, enabled, nextRunAt, missed, runAutonomy, budgetUsd } = schedule
  return (
    <p className="item-facts">
      <Fact first value={description} />
      {specialist && <Fact label="run by " value={specialist} />}
      {enabled && <Fact label="next " value={nextRunAt ? formatWhen(nextRunAt) : 'never'} />}
      <Fact label="missed runs: " value={missed === 'skip' ? 'skipped' : 'run once'} />
      <Fact value={runAutonomy === 'guided' ? 'Guided' : 'Suggest'} />
      {budgetUsd !== null && <Fact label="up to " value={`${formatBudget(budgetUsd)} per run`} />}
    </p>
  )
}

function LastRun({ schedule: { lastRun } }: { readonly schedule: ScheduleView }) {
  if (!lastRun || lastRun.outcome === 'test') return null
  const outcome = runLabel(lastRun).label.toLowerCase()
  return ` Last: ${outcome} ${formatWhen(lastRun.decidedAt)}.`
}

function testLine({ test }: ScheduleView): string {
  switch (test.state) {
    case 'passed':
      return test.onlyAnswered
        ? 'It only answered: nothing was done on this computer. Turn it on if that is all you want of it.'
        : 'Test run passed.'
    case 'running':
      return duringTest(test, 'schedule')
    case 'failed':
      return `${test.detail} Fix the request or try again.`
    case 'none':
      return 'Run it once while you watch; it can be turned on after the test completes.'
  }
}
