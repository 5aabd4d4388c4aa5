import type { TaskState } from '@velmora/core/types'
import type { TaskView } from '../../src/shared/bridge/index.ts'
import { HOME } from '../app/routes.ts'
import { EmptyState } from '../kit/index.ts'
import { appStore, useAppStore } from '../store/useAppStore.ts'
import { isOpenTask } from '../text/index.ts'
import { TaskCard } from './TaskCard.tsx'

/** What needs the user comes first, what rests comes last. */
export const ACTIVE_TASK_ORDER: Readonly<Partial<Record<TaskState, number>>> = {
  awaiting_approval: 0,
  awaiting_clarification: 0,
  running: 1,
  planning: 1,
  queued: 2,
  waiting_for_resource: 3,
  paused: 4,
}
const LAST = 9

/** The tasks that aren't finished, each with its controls. */
export function NowPanel() {
  const tasks = useAppStore().tasks.filter(({ state }) => isOpenTask(state))
  if (tasks.length === 0) {
    return (
      <EmptyState
        title="Nothing is running."
        action={
          <button type="button" className="button primary small" onClick={() => appStore.go(HOME)}>
            New task
          </button>
        }
      >
        Tasks you start show up here while they work, wait for you or pause.
      </EmptyState>
    )
  }
  // The store lists the newest first, which holds within one rank.
  const rank = ({ state }: TaskView) => ACTIVE_TASK_ORDER[state] ?? LAST
  return (
    <div className="open-tasks">
      {tasks
        .sort((a, b) => rank(a) - rank(b))
        .map((task, index) => (
          <TaskCard key={task.id} task={task} first={index === 0} />
        ))}
    </div>
  )
}
