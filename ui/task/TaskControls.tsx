import { needsMending, type TaskState, whyPaused } from '@velmora/core/types'
import { useState } from 'react'
import type { TaskDetailView, TaskView } from '../../src/shared/bridge/index.ts'
import { ConfirmButton, Icon, IconButton, type IconName, Notice, StatusLabel } from '../kit/index.ts'
import { WithSettingsLinks } from '../manage/settings/SettingsLink.tsx'
import { useAppStore } from '../store/useAppStore.ts'
import { canPauseTask, isFinishedTask, RESUMABLE_TASK_STATES, taskLabel } from '../text/index.ts'
import { TaskMeters } from './TaskMeters.tsx'
import { resume, useTaskChange } from './useTaskChange.ts'

/** States whose reason the thread shows whole: in the result, or on the card that waits for the user. */
const SAID_BELOW: readonly TaskState[] = [
  'completed',
  'failed',
  'cancelled',
  'awaiting_approval',
  'awaiting_clarification',
]

interface TaskControlsProps {
  readonly detail: TaskDetailView
  /** Takes in the task as a request has left it. */
  readonly take: (task: TaskView) => void
}

/** How the task is doing, what can be done about it, and its figures on request. */
export function TaskControls({ detail, take }: TaskControlsProps) {
  const { task, approvals } = detail
  const { id, state, passingReason } = task
  const reason = whyPaused(task)
  const { automationEnabled, questions } = useAppStore()
  const asksUser =
    approvals.some(each => each.state === 'pending') || questions.some(({ taskId }) => taskId === id)
  const { busy, error, changes, change } = useTaskChange(id, take)
  const [showsMeters, setShowsMeters] = useState(false)
  return (
    <>
      <div className="task-state">
        <StatusLabel info={taskLabel(task)} />
        {reason && !SAID_BELOW.includes(state) && (
          <span className="state-reason">
            <WithSettingsLinks text={reason} />
          </span>
        )}
      </div>
      <div className="task-actions">
        {state === 'draft' && (
          <ActionButton
            icon="play"
            label="Start"
            primary
            disabled={busy}
            run={() => change(velmora.startTask)}
          />
        )}
        {RESUMABLE_TASK_STATES.includes(state) && (
          <ActionButton
            icon="play"
            label="Resume"
            primary={(state === 'paused' || needsMending(task)) && !asksUser}
            disabled={busy || !automationEnabled}
            title={automationEnabled ? undefined : 'Turn automation on first'}
            run={() => resume(task, change)}
          />
        )}
        {(canPauseTask(state) || passingReason) && (
          <ActionButton
            icon="pause"
            label={passingReason ? 'Stay paused' : 'Pause'}
            disabled={busy}
            run={() => change(velmora.pauseTask)}
          />
        )}
        {!isFinishedTask(state) && (
          <ConfirmButton
            key={changes}
            className="button small"
            label="Cancel"
            confirmLabel="Yes, cancel task"
            keepLabel="Keep it"
            disabled={busy}
            onConfirm={() => change(velmora.cancelTask)}
          />
        )}
        <IconButton
          icon="info"
          label="Details"
          aria-expanded={showsMeters}
          onClick={() => setShowsMeters(!showsMeters)}
        />
      </div>
      {showsMeters && <TaskMeters detail={detail} />}
      {error && <Notice tone="danger">{error}</Notice>}
    </>
  )
}

function ActionButton({
  icon,
  label,
  primary,
  disabled,
  title,
  run,
}: {
  readonly icon: IconName
  readonly label: string
  readonly primary?: boolean
  readonly disabled: boolean
  readonly title?: string | undefined
  readonly run: () => void
}) {
  return (
    <button
      type="button"
      className={primary ? 'button small primary' : 'button small'}
      disabled={disabled}
      title={title}
      onClick={run}
    >
      <Icon name={icon} size={14} />
      {label}
    </button>
  )
}
