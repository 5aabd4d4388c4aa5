import { DEFAULT_AGENT_ID } from '@velmora/core/types'
import type { CreateTaskRequest, TaskView } from '../../src/shared/bridge/index.ts'
import { appStore } from '../store/useAppStore.ts'
import { buildFollowUpIntent } from '../text/index.ts'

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

/** The task that the last reply started: whoever wrote it goes on typing there. */
let repliedInto: string | null = null

/** Goes on from an ended task with what the user wrote, and opens what follows. `answer` is what came of the first. */
export async function reply(
  task: TaskView,
  answer: string | null | undefined,
  text: string,
  autonomy?: CreateTaskRequest['autonomy'],
): Promise<void> {
  const intent = buildFollowUpIntent(text, task.intent, answer)
  const { id } = await startAfter(task, intent, autonomy && { autonomy })
  repliedInto = id
  appStore.go({ view: 'task', taskId: id })
}

/** Whether a reply has just led to this task; true only once. */
export function isRepliedInto(taskId: string): boolean {
  if (repliedInto !== taskId) return false
  repliedInto = null
  return true
}
