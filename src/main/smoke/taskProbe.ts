import { anthropicKey } from '../account/anthropicKey.ts'
import type { SecretStore } from '../account/secrets.ts'

export type TaskProbe =
  | { readonly skipped: string }
  | { readonly id: string; readonly state: string; readonly reason: string | null }

/** Starts a task from the page and waits until the engine has looked at it. */
const TASK_PROBE = `(async () => {
  const { id } = await velmora.createTask({
    intent: 'Smoke check: list what is in my Documents folder',
    autonomy: 'suggest',
    budgetUsd: 0.05,
  })
  for (let look = 0; look < 100; look++) {
    await new Promise(resolve => setTimeout(resolve, 100))
    const detail = await velmora.getTaskDetail(id)
    const { state, stateReason } = detail.task
    if (state !== 'queued' && state !== 'planning') return { id, state, reason: stateReason }
  }
  return { id, state: 'queued', reason: null }
})()`

export async function probeTask(
  secrets: Pick<SecretStore, 'get'>,
  runInPage: (script: string) => Promise<unknown>,
): Promise<TaskProbe> {
  if (anthropicKey(secrets))
    return { skipped: 'A model key is configured; the smoke run does not spend money.' }
  return (await runInPage(TASK_PROBE)) as TaskProbe
}
