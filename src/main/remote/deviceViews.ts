import type { EngineEvent, SqliteStore, Task } from '@velmora/core'
import type { AppEvent, TaskView } from '../../shared/bridge/index.ts'
import { appEvent } from '../bridge/appEvent.ts'
import { taskView } from '../bridge/views.ts'

/** Every change of a task is sent, perhaps over a slow connection. */
const MAX_INTENT = 8_000

/** A task as a paired device may see it. */
export function deviceTask(task: Task): TaskView {
  return withShortRequest(taskView(task))
}

export function deviceEvent(event: EngineEvent, store: Pick<SqliteStore, 'getToolCall'>): AppEvent {
  const told = appEvent(event, store)
  return told.type === 'task.updated' ? { ...told, task: withShortRequest(told.task) } : told
}

function withShortRequest(task: TaskView): TaskView {
  const left = task.intent.length - MAX_INTENT
  if (left <= 0) return task
  return {
    ...task,
    intent: `${task.intent.slice(0, MAX_INTENT)}\n…[${left} more characters on the computer]`,
  }
}
