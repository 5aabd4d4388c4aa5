import { whyPaused } from '@velmora/core/types'
import { memo } from 'react'
import type { TaskView } from '../../src/shared/bridge/index.ts'
import { ConfirmButton, ErrorNote, StatusLabel } from '../kit/index.ts'
import { WithSettingsLinks } from '../manage/settings/SettingsLink.tsx'
import { appStore, useAppValue } from '../store/useAppStore.ts'
import { useHour } from '../store/useHour.ts'
import { resume, useTaskChange } from '../task/useTaskChange.ts'
import {
  canPauseTask,
  cleanTitle,
  formatBudget,
  formatCost,
  formatWhen,
  plural,
  RESUMABLE_TASK_STATES,
  taskStateLabel,
} from '../text/index.ts'

interface TaskCardProps {
  readonly task: TaskView
  /** It leads the page, so its main button stands out. */
  readonly first: boolean
}

/** One open task: how it is doing, and what can be done about it without opening it. */
export const TaskCard = memo(function TaskCard({ task, first }: TaskCardProps) {
  const { id, state, stateReason, usage, budget } = task
  useHour()
  const automationEnabled = useAppValue('automationEnabled')
  const { busy, error, changes, change } = useTaskChange(id, task => appStore.upsertTask(task))

  const open = () => appStore.go({ view: 'task', taskId: id })
  return (
    <article className="card task-card" aria-label={cleanTitle(task.title)}>
      <StatusLabel info={taskStateLabel(state)} />
      <h2>
        <button type="button" className="task-card-title" onClick={open}>
          {cleanTitle(task.title)}
        </button>
      </h2>
      {stateReason && (
        <p className="task-card-reason">
          <WithSettingsLinks text={whyPaused(task)} />
        </p>
      )}
      <p className="figures">
        <span>
          {formatCost(usage.costUsd)} of {formatBudget(budget.maxCostUsd)}
        </span>
        <span>{plural(usage.toolCalls, 'tool call')}</span>
        <span>Started {formatWhen(task.startedAt ?? task.createdAt)}</span>
        <span>{task.execution === 'foreground' ? 'May use the mouse and keyboard' : 'Background'}</span>
      </p>
      <ErrorNote error={error} />
      <div className="actions">
        {RESUMABLE_TASK_STATES.includes(state) && (
          <button
            type="button"
            className={first ? 'button small primary' : 'button small'}
            disabled={busy || !automationEnabled}
            onClick={() => resume(task, change)}
          >
            Resume
          </button>
        )}
        {canPauseTask(state) && (
          <button
            type="button"
            className="button small"
            disabled={busy}
            onClick={() => change(velmora.pauseTask)}
          >
            Pause
          </button>
        )}
        <ConfirmButton
          key={changes}
          label="Cancel"
          confirmLabel="Yes, cancel"
          className="button small danger"
          disabled={busy}
          onConfirm={() => change(velmora.cancelTask)}
        />
        <button type="button" className="button small" onClick={open}>
          Open
        </button>
      </div>
    </article>
  )
})
