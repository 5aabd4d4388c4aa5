import { needsMending, type Task } from '@velmora/core/types'

/** The tasks that go on only once the user has set something right, without those that ask them something anyway. */
export function stuckTasks<T extends Pick<Task, 'id' | 'state' | 'pauseReason' | 'passingReason' | 'cause'>>(
  tasks: readonly T[],
  asking: readonly { readonly taskId: string }[],
): readonly T[] {
  return tasks.filter(task => needsMending(task) && !asking.some(({ taskId }) => taskId === task.id))
}
