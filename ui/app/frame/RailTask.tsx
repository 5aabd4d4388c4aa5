import { memo } from 'react'
import type { TaskView } from '../../../src/shared/bridge/index.ts'
import { StatusDot, showWhole } from '../../kit/index.ts'
import { cleanTitle, taskLabel } from '../../text/index.ts'

interface RailTaskProps {
  /** The latest of its conversation. */
  readonly task: TaskView
  /** What the conversation began with. */
  readonly title: string
  /** Its page is the one that shows. */
  readonly current: boolean
  /** It needs the user. */
  readonly waiting: boolean
  /** It is at work. */
  readonly busy: boolean
  readonly onOpen: (taskId: string) => void
}

export const RailTask = memo(function RailTask(props: RailTaskProps) {
  const { task, current, waiting, busy, onOpen } = props
  const title = cleanTitle(props.title)
  return (
    <button
      type="button"
      className="row rail-task"
      title={title}
      aria-current={current ? 'page' : undefined}
      ref={current ? showWhole : undefined}
      onClick={() => onOpen(task.id)}
    >
      <span className="grow">{title}</span>
      {waiting ? <StatusDot tone="attention" lit /> : busy && <StatusDot tone="live" lit pulse />}
      <span className="hidden-text"> — {waiting ? 'needs you' : taskLabel(task).label}</span>
    </button>
  )
})
