import { TERMINAL_TOOL } from '@velmora/core/types'
import type { TaskDetailView, TaskView, ToolCallView } from '../../src/shared/bridge/index.ts'

/**
 * How long the task has been worked on; while it is at work, the clock runs on since it last left the queue. The time
 * of its programs doesn't count.
 */
export function activeTimeMs(
  { task, events, toolCalls }: Pick<TaskDetailView, 'task' | 'events' | 'toolCalls'>,
  now: number,
): number {
  const { activeMs } = task.usage
  if (task.state !== 'planning' && task.state !== 'running') return activeMs
  const started = events.findLast(({ kind, data }) => kind === 'task.state' && data.from === 'queued')
  if (!started) return activeMs
  const waited = toolCalls
    .filter(({ tool, startedAt }) => tool === TERMINAL_TOOL && startedAt && startedAt >= started.at)
    .reduce((sum, { startedAt, endedAt }) => sum + timeBetween(startedAt, endedAt, now), 0)
  return activeMs + Math.max(0, now - Date.parse(started.at) - waited)
}

function timeBetween(start: string | null, end: string | null, now: number): number {
  return (end ? Date.parse(end) : now) - Date.parse(start ?? '')
}

const CONTROL_TOOLS = ['task_complete', 'task_ask_user', 'task_note', 'wait']

/** The tool calls that did something beyond steering the task itself. */
export function countActions(toolCalls: readonly Pick<ToolCallView, 'tool'>[]): number {
  return toolCalls.filter(({ tool }) => !CONTROL_TOOLS.includes(tool)).length
}

/** How much of the computer a task takes, by its `execution`. */
export function reachText(execution: unknown): string {
  return execution === 'foreground' ? 'may use the mouse and keyboard' : 'runs in the background'
}

/** What a task answered when it was a question rather than work: it needs no result card. */
export function plainAnswer({ state, result, successCriteria, usage }: TaskView): string | null {
  // Nobody failed who says at once that it can't be done.
  if (state === 'failed' && result?.onlyAnswered) return result.summary.trim() || null
  if (state !== 'completed' || !result || successCriteria.length > 0) return null
  return result.evidence.length === 0 || usage.toolCalls <= 1 ? result.summary.trim() || null : null
}
