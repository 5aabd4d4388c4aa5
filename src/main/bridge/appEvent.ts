import type { EngineEvent, SqliteStore } from '@velmora/core'
import type { AppEvent } from '../../shared/bridge/index.ts'
import { approvalView, taskView, toolCallView } from './views.ts'

/** An engine event as the page may see it. */
export function appEvent(event: EngineEvent, store: Pick<SqliteStore, 'getToolCall'>): AppEvent {
  switch (event.type) {
    case 'task.updated':
      return { type: event.type, task: taskView(event.task) }
    case 'toolcall.updated':
      return { type: event.type, toolCall: toolCallView(event.toolCall) }
    case 'approval.updated':
      return { type: event.type, approval: approvalView(event.approval, store) }
    default:
      return event
  }
}
