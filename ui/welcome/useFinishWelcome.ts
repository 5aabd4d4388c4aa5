import { useRef } from 'react'
import type { Route } from '../../src/shared/route.ts'
import { HOME } from '../app/routes.ts'
import { useAction } from '../store/useAction.ts'
import { appStore, useAppStore } from '../store/useAppStore.ts'
import type { Attempt } from '../store/useAttempt.ts'

export interface Finish {
  readonly busy: boolean
  finishWelcome(runTask: boolean, destination?: 'models'): Promise<void>
}

/** Ends the welcome: starts the first task when asked to, remembers that it is done, and goes on. */
export function useFinishWelcome(text: string, clear: () => void, attempt: Attempt['attempt']): Finish {
  const { settings, replayingWelcome } = useAppStore()
  const { busy, act } = useAction(attempt)
  const started = useRef<{ readonly intent: string; readonly taskId: string } | null>(null)

  /** Trying again after a later failure must not make the task act twice. */
  const startTask = async (intent: string): Promise<string> => {
    if (started.current?.intent === intent) return started.current.taskId
    const task = await velmora.createTask({
      intent,
      successCriteria: [],
      ...(settings && { autonomy: settings.defaultAutonomy, budgetUsd: settings.taskBudgetUsd }),
    })
    started.current = { intent, taskId: task.id }
    appStore.upsertTask(task)
    return task.id
  }
  const finish = async (runTask: boolean, destination?: 'models') => {
    const intent = text.trim()
    const route: Route =
      runTask && intent
        ? { view: 'task', taskId: await startTask(intent) }
        : destination
          ? { view: destination }
          : HOME
    if (!replayingWelcome) {
      appStore.setSettings(await velmora.updateSettings({ onboardingCompleted: true }))
    }
    if (runTask) clear()
    appStore.replayWelcome(false)
    appStore.go(route)
  }
  return {
    busy,
    finishWelcome: (runTask, destination) => act(() => finish(runTask, destination)),
  }
}
