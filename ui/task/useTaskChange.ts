import { useState } from 'react'
import type { TaskView } from '../../src/shared/bridge/index.ts'
import { type Action, useAction } from '../store/useAction.ts'
import { appStore } from '../store/useAppStore.ts'

export interface TaskChange extends Pick<Action, 'busy' | 'error'> {
  /** How many went through. As the key of a `ConfirmButton`, each takes the question back. */
  readonly changes: number
  change(request: (taskId: string) => Promise<TaskView>): Promise<void>
}

/** Takes up a task, or leads to the one that it waits for and whose last step the user has to check first. */
export function resume({ cause }: TaskView, change: TaskChange['change']): void {
  if (cause?.kind === 'specialist_paused' && cause.isToCheck)
    appStore.go({ view: 'task', taskId: cause.taskId })
  else void change(velmora.resumeTask)
}

/** Pausing, resuming, cancelling: requests that answer the task as they have left it, which `take` takes in. */
export function useTaskChange(taskId: string, take: (task: TaskView) => void): TaskChange {
  const { busy, error, act } = useAction()
  const [changes, setChanges] = useState(0)
  const change: TaskChange['change'] = request =>
    act(async () => {
      take(await request(taskId))
      setChanges(count => count + 1)
    })
  return { busy, error, changes, change }
}
