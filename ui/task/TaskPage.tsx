import './task.css'
import { type RefObject, useLayoutEffect, useRef } from 'react'
import type { TaskView } from '../../src/shared/bridge/index.ts'
import type { ScreenProps } from '../app/ScreenProps.ts'
import { IconButton } from '../kit/index.ts'
import { useAppStore } from '../store/useAppStore.ts'
import { cleanTitle } from '../text/index.ts'
import { TaskControls } from './TaskControls.tsx'
import { TaskThread } from './TaskThread.tsx'
import { type LoadedTask, useTaskDetail } from './useTaskDetail.ts'

/** One task: its state and controls, the conversation it belongs to, what the agent did, and a reply. */
export function TaskPage({ route, back }: ScreenProps) {
  const taskId = route.taskId ?? ''
  const loaded = useTaskDetail(taskId)
  const listed = useAppStore().tasks.find(task => task.id === taskId)
  const { detail, failure, take } = loaded
  const heading = headingOf(loaded, listed)
  const head = useRef<HTMLElement>(null)
  useHeadHeight(head, detail !== null)
  return (
    <div className="task-page">
      <header ref={head} className="task-head">
        <IconButton icon="arrow-left" label="Back" title="Back (Esc)" onClick={back} />
        <h1 className="page-heading">{heading}</h1>
        {detail && <TaskControls detail={detail} take={take} />}
      </header>
      {detail ? (
        <TaskThread detail={detail} />
      ) : failure ? (
        failure.kind === 'error' && <p className="lede">{failure.message}</p>
      ) : (
        <div className="skeleton" role="status" aria-label="Loading the task">
          <i />
          <i />
          <i />
        </div>
      )}
    </div>
  )
}

/** Tells the page's styles how much the head covers of what scrolls below it; it grows when the task has loaded. */
function useHeadHeight(head: RefObject<HTMLElement | null>, loaded: boolean): void {
  useLayoutEffect(() => {
    const element = head.current
    if (!element) return
    const tell = () => element.parentElement?.style.setProperty('--head-height', `${element.offsetHeight}px`)
    tell()
    const observer = new ResizeObserver(tell)
    observer.observe(element)
    return () => observer.disconnect()
  }, [head, loaded])
}

/** The conversation's, as in the list; there from the start, since the focus comes to it before the task has loaded. */
function headingOf({ detail, failure }: LoadedTask, listed: TaskView | undefined): string {
  if (failure)
    return failure.kind === 'missing' ? 'This task no longer exists.' : 'The task could not be loaded.'
  const task = detail?.task ?? listed
  return task ? cleanTitle((task.conversation ?? task).title) : 'Task'
}
