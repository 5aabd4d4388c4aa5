import { setImmediate } from 'node:timers/promises'
import { conversationBefore, type SqliteStore } from '@velmora/core'
import { defaultRedactor } from '@velmora/ground'
import type { EarlierPart, TaskDetailView } from '../../shared/bridge/index.ts'
import { approvalView, summaryView, taskView, toolCallView } from './views.ts'

const CALLS_AT_ONCE = 50
const EVENTS_AT_ONCE = 500

/**
 * A task with everything that belongs to it. It is read a little at a time: the stop shortcut must not wait for the
 * history of a long task. What changes meanwhile may be missing here, and reaches the page as events.
 */
export async function detailView(store: SqliteStore, id: string): Promise<TaskDetailView | null> {
  const task = store.getTask(id)
  if (!task) return null
  const toolCalls = await inParts(CALLS_AT_ONCE, last =>
    store.listToolCalls(id, last, CALLS_AT_ONCE).map(toolCallView),
  )
  // They were redacted when the engine recorded them.
  const events = await inParts(EVENTS_AT_ONCE, last => store.listEvents(id, last, EVENTS_AT_ONCE))
  const earlier: EarlierPart[] = []
  for (const part of conversationBefore({ store, redactor: defaultRedactor }, task)) {
    earlier.push({ ...part, steps: part.steps.length })
    await setImmediate()
  }
  return {
    task: taskView(store.getTask(id) ?? task),
    agentName: store.getAgent(task.agentId)?.name ?? task.agentId,
    toolCalls,
    approvals: store.listApprovals({ taskId: id }).map(approval => approvalView(approval, store)),
    events,
    subtasks: store.listTaskSummaries({ parentId: id }).map(summaryView),
    earlier,
    followUps: store.listTaskSummaries({ follows: id }).map(summaryView),
  }
}

/** A whole list from parts of this size, each read after the last record of the one before. */
async function inParts<T extends { readonly seq: number }>(
  size: number,
  read: (last: number) => readonly T[],
): Promise<readonly T[]> {
  const all: T[] = []
  for (;;) {
    const part = read(all.at(-1)?.seq ?? 0)
    all.push(...part)
    if (part.length < size) return all
    await setImmediate()
  }
}
