import type { AppEvent, TaskDetailView } from '../../src/shared/bridge/index.ts'

/** The detail after an event; the same value when the event doesn't concern it. */
export function applyDetailEvent(detail: TaskDetailView, event: AppEvent, taskId: string): TaskDetailView {
  switch (event.type) {
    case 'task.updated': {
      const { task } = event
      if (task.id === taskId) return { ...detail, task }
      return task.parentId === taskId ? { ...detail, subtasks: upsertById(detail.subtasks, task) } : detail
    }
    case 'task.event': {
      const { event: added } = event
      if (added.taskId !== taskId) return detail
      const last = detail.events.at(-1)
      if (!last || last.seq < added.seq) return { ...detail, events: [...detail.events, added] }
      if (detail.events.some(({ id }) => id === added.id)) return detail
      return { ...detail, events: [...detail.events, added].sort(bySeq) }
    }
    case 'toolcall.updated': {
      const { toolCall } = event
      if (toolCall.taskId !== taskId) return detail
      return { ...detail, toolCalls: upsertById(detail.toolCalls, toolCall).sort(bySeq) }
    }
    case 'approval.updated': {
      const { approval } = event
      if (approval.taskId !== taskId) return detail
      return { ...detail, approvals: upsertById(detail.approvals, approval) }
    }
    default:
      return detail
  }
}

/** A new list with the record in the place of the one with its id, or at the end. */
export function upsertById<T extends { readonly id: string }>(list: readonly T[], record: T): T[] {
  const at = list.findLastIndex(({ id }) => id === record.id)
  return at < 0 ? [...list, record] : list.with(at, record)
}

function bySeq(a: { readonly seq: number }, b: { readonly seq: number }): number {
  return a.seq - b.seq
}
