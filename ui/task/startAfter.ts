import { DEFAULT_AGENT_ID } from '@velmora/core/types'
import type { CreateTaskRequest, TaskView } from '../../src/shared/bridge/index.ts'
import { appStore } from '../store/useAppStore.ts'
import { useIsHere } from '../store/useIsHere.ts'
import { takeReplyAlong } from './replyDraft.ts'

/** Starts a task that goes on from another one, with its agent, its budget and what was allowed there. */
export async function startAfter(
  { id, autonomy, budget, agentId }: TaskView,
  intent: string,
  others: Pick<CreateTaskRequest, 'successCriteria' | 'autonomy'> = {},
): Promise<TaskView> {
  const created = await velmora.createTask({
    intent,
    successCriteria: [],
    // Trust was given to one task, not to what comes after it.
    autonomy: autonomy === 'suggest' ? 'suggest' : 'guided',
    budgetUsd: budget.maxCostUsd,
    ...(agentId !== DEFAULT_AGENT_ID && { agentId }),
    follows: id,
    ...others,
  })
  appStore.upsertTask(created)
  return created
}

/** Shows the task that goes on from this one, with what was begun to be written here, unless the user has left meanwhile. */
export function useGoOnIn(from: string): (taskId: string) => void {
  const isHere = useIsHere()
  return taskId => {
    if (!isHere()) return
    takeReplyAlong(from, taskId)
    openStarted(taskId)
  }
}

/** The task that the user has just started: they go on typing there. */
let justStarted: string | null = null

/** Shows a task that the user has just started, with the keyboard in its reply. */
export function openStarted(taskId: string): void {
  justStarted = taskId
  appStore.go({ view: 'task', taskId })
}

/** Whether the user has just started this task; true only once. */
export function isJustStarted(taskId: string): boolean {
  if (justStarted !== taskId) return false
  justStarted = null
  return true
}
