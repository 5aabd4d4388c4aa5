import { needsMending, type Task } from '@velmora/core/types'

/** The paused tasks that the user has to set right before they can go on, without those that ask them something anyway. */
export function stuckTasks<T extends Pick<Task, 'id' | 'state' | 'pauseReason' | 'passingReason'>>(
  tasks: readonly T[],
  asking: readonly { readonly taskId: string }[],
): readonly T[] {
  return tasks.filter(task => needsMending(task) && !asking.some(({ taskId }) => taskId === task.id))
}
