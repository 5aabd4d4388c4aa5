import type { TaskView } from '../../src/shared/bridge/index.ts'
import { FINISHED_TASK_STATES } from '../text/index.ts'

export interface Conversation {
  /** Of the task that began it, like the title. */
  readonly id: string
  readonly title: string
  /** Its latest message. */
  readonly task: TaskView
  /** The ids of all its tasks that are known. */
  readonly messages: readonly string[]
}

/**
 * The latest conversations of these tasks, which come newest first: each stands where its latest message would. What a
 * schedule has finished is found at its latest run, or an hourly one would soon fill the list, unless `runsApart` is set.
 */
export function conversationsOf(
  tasks: readonly TaskView[],
  most: number,
  { runsApart = false } = {},
): readonly Conversation[] {
  const known = new Map(tasks.map(task => [task.id, task]))
  const found = new Map<string, Conversation & { readonly messages: string[] }>()
  const latestRuns = new Map<string, string>()
  for (const task of tasks) {
    const { id, title } = beginningOf(task, known)
    const schedule = task.origin.kind === 'schedule' && !runsApart ? task.origin.scheduleId : undefined
    const latestRun = schedule && FINISHED_TASK_STATES.includes(task.state) && latestRuns.get(schedule)
    const conversation = found.get(id) ?? (latestRun ? found.get(latestRun) : undefined)
    if (conversation) {
      conversation.messages.push(task.id)
      continue
    }
    found.set(id, { id, title, task, messages: [task.id] })
    if (schedule && !latestRuns.has(schedule)) latestRuns.set(schedule, id)
  }
  return [...found.values()].slice(0, most)
}

/** Older tasks know only the one before them. */
function beginningOf(task: TaskView, known: ReadonlyMap<string, TaskView>): Pick<TaskView, 'id' | 'title'> {
  let first = task
  while (!first.conversation) {
    const earlier = first.follows && known.get(first.follows)
    if (!earlier) return first
    first = earlier
  }
  return first.conversation
}
