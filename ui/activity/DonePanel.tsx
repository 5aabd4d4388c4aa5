import { memo } from 'react'
import type { TaskView } from '../../src/shared/bridge/index.ts'
import { EmptyState } from '../kit/index.ts'
import { appStore } from '../store/useAppStore.ts'
import { useHour } from '../store/useHour.ts'
import { TaskRow } from '../task/TaskRow.tsx'
import { useDoneTasks } from './useDoneTasks.ts'

export const DONE_FILTERS = [
  { value: 'all', label: 'All' },
  { value: 'completed', label: 'Completed' },
  { value: 'failed', label: 'Not completed' },
  { value: 'cancelled', label: 'Cancelled' },
] as const
export type DoneFilter = (typeof DONE_FILTERS)[number]['value']

/** Finished tasks, the latest first. The filter is one for its whole life. */
export function DonePanel({ filter }: { readonly filter: DoneFilter }) {
  const { tasks, end } = useDoneTasks(filter === 'all' ? undefined : filter)
  if (tasks.length === 0) {
    return (
      <EmptyState title={`No finished tasks${filter === 'all' ? ' yet' : ' here'}.`}>
        Finished tasks keep their evidence and cost here.
      </EmptyState>
    )
  }
  return (
    <div className="done-tasks">
      {tasks.map(task => (
        <DoneTask key={task.id} task={task} />
      ))}
      <div ref={end} />
    </div>
  )
}

/** Hundreds of rows stay as they are while other tasks work. */
const DoneTask = memo(function DoneTask({ task }: { readonly task: TaskView }) {
  useHour()
  return <TaskRow task={task} variant="done" onOpen={() => appStore.go({ view: 'task', taskId: task.id })} />
})
