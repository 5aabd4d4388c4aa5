import { memo, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { TaskView } from '../../src/shared/bridge/index.ts'
import { MAIN_ID } from '../app/useArrival.ts'
import { EmptyState } from '../kit/index.ts'
import { appStore } from '../store/useAppStore.ts'
import { useHour } from '../store/useHour.ts'
import { TaskRow } from '../task/TaskRow.tsx'
import { forgetDone, leaveDone, placeInDone } from './donePlace.ts'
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
  const [place] = useState(placeInDone)
  const { tasks, read, end } = useDoneTasks(filter === 'all' ? undefined : filter, place?.read ?? null)
  useLayoutEffect(() => {
    forgetDone()
    // Only after that does the page begin at its top.
    if (place) queueMicrotask(() => document.getElementById(MAIN_ID)?.scrollTo(0, place.scrolled))
  }, [place])
  const leave = useRef(() => {})
  useEffect(() => {
    leave.current = () =>
      leaveDone({ filter, read, scrolled: document.getElementById(MAIN_ID)?.scrollTop ?? 0 })
  }, [filter, read])
  if (tasks.length === 0) {
    return (
      <EmptyState title={`No finished tasks${filter === 'all' ? ' yet' : ' here'}.`}>
        Finished tasks keep their evidence and cost here.
      </EmptyState>
    )
  }
  return (
    <div className="done-tasks">
      {tasks.map(({ id, title, task }) => (
        <DoneTask key={id} title={title} task={task} leave={leave} />
      ))}
      <div ref={end} />
    </div>
  )
}

interface DoneTaskProps {
  readonly title: string
  readonly task: TaskView
  /** Keeps the place in the list for the way back. */
  readonly leave: RefObject<() => void>
}

/** Hundreds of rows stay as they are while other tasks work. */
const DoneTask = memo(function DoneTask({ title, task, leave }: DoneTaskProps) {
  useHour()
  const open = () => {
    leave.current()
    appStore.go({ view: 'task', taskId: task.id })
  }
  return <TaskRow task={task} title={title} variant="done" onOpen={open} />
})
