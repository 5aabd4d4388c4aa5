import type { TaskView } from '../../src/shared/bridge/index.ts'
import { StatusLabel } from '../kit/index.ts'
import { cleanTitle, formatCost, formatWhen, taskLabel, verificationStatus } from '../text/index.ts'
import { plainAnswer } from './taskFacts.ts'

interface TaskRowProps {
  readonly task: TaskView
  /** That of its conversation, if it isn't its own. */
  readonly title?: string
  readonly onOpen: () => void
  /** `done` shows how the task ended and when, in place of its state and creation time. */
  readonly variant?: 'recent' | 'done'
}

export function TaskRow({ task, title = task.title, onOpen, variant = 'recent' }: TaskRowProps) {
  const shown = cleanTitle(title)
  const done = variant === 'done'
  // An answer that its own page shows without a verdict has none here either.
  const isPlain = task.cause?.kind === 'undone' || task.result?.onlyAnswered || plainAnswer(task) !== null
  const isGraded = done && !isPlain
  const graded = isGraded ? task.result : null
  const info = graded ? verificationStatus(graded.verification) : taskLabel(task)
  const time = done ? (task.endedAt ?? task.updatedAt) : task.createdAt
  return (
    <button type="button" className="row task-row" title={shown} onClick={onOpen}>
      <StatusLabel info={info} label={done ? (endLabel(task) ?? info.label) : info.label} />
      <span className="grow">{shown}</span>
      <span className="figures">
        <span>{formatCost(task.usage.costUsd)}</span>
        <span>{formatWhen(time)}</span>
      </span>
    </button>
  )
}

function endLabel(task: TaskView): string | null {
  if (task.state === 'cancelled') return 'Cancelled'
  return task.state === 'failed' && !task.result ? 'Could not complete' : null
}
