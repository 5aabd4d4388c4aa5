import type { TaskView } from '../../src/shared/bridge/index.ts'
import { cleanTitle } from '../text/index.ts'

type Listed = Pick<TaskView, 'id' | 'agentId' | 'state' | 'title' | 'createdAt' | 'startedAt'>

/** What a task waits for that is queued: an agent does one thing at a time, the oldest first. */
export function turnWords(task: Listed, tasks: readonly Listed[]): string {
  const ofAgent = tasks.filter(({ id, agentId }) => id !== task.id && agentId === task.agentId)
  const atWork = ofAgent.find(({ state }) => state === 'planning' || state === 'running')
  const before = ofAgent.filter(({ state, createdAt }) => state === 'queued' && createdAt < task.createdAt)
  const [first, ...others] = atWork ? [atWork, ...before] : before.toReversed()
  if (!first) return 'Waiting to start'
  return `${task.startedAt ? 'Goes on' : 'Starts'} after “${cleanTitle(first.title)}”${others.length > 0 ? ` and ${others.length} more` : ''}`
}
