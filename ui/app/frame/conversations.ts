import type { TaskView } from '../../../src/shared/bridge/index.ts'

export interface Conversation {
  /** Of the task that began it, like the title. */
  readonly id: string
  readonly title: string
  /** Its latest message. */
  readonly task: TaskView
  /** The ids of all its tasks that are known. */
  readonly messages: readonly string[]
}

/** The latest conversations of these tasks, which come newest first: each stands where its latest message would. */
export function conversationsOf(tasks: readonly TaskView[], most: number): readonly Conversation[] {
  const known = new Map(tasks.map(task => [task.id, task]))
  const found = new Map<string, Conversation & { readonly messages: string[] }>()
  for (const task of tasks) {
    const { id, title } = beginningOf(task, known)
    const conversation = found.get(id)
    if (conversation) conversation.messages.push(task.id)
    else found.set(id, { id, title, task, messages: [task.id] })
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
