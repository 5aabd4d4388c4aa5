import { useCallback, useEffect, useState } from 'react'
import type { AppEvent, TaskDetailView, TaskView } from '../../src/shared/bridge/index.ts'
import { appStore } from '../store/useAppStore.ts'
import { thrownMessage } from '../text/index.ts'
import { applyDetailEvent } from './applyDetailEvent.ts'

export interface LoadedTask {
  /** Null until it has loaded. */
  readonly detail: TaskDetailView | null
  /** Why there is no detail: the task is gone, or what went wrong. */
  readonly failure: { readonly kind: 'missing' } | { readonly kind: 'error'; readonly message: string } | null
  /** Takes in the task that a request of the page's own has answered. */
  readonly take: (task: TaskView) => void
}

/** One task with everything that belongs to it: read once, then kept current by events. */
export function useTaskDetail(taskId: string): LoadedTask {
  const [detail, setDetail] = useState<TaskDetailView | null>(null)
  const [failure, setFailure] = useState<LoadedTask['failure']>(null)

  useEffect(() => {
    let open = true
    // A long history is read in parts, and what changes meanwhile may be missing from the answer.
    let early: AppEvent[] | null = []
    const unsubscribe = appStore.onAppEvent(event => {
      if (early) early.push(event)
      else setDetail(held => held && applyDetailEvent(held, event, taskId))
    })
    velmora.getTaskDetail(taskId).then(
      loaded => {
        if (!open) return
        const missed = early ?? []
        early = null
        if (loaded) setDetail(missed.reduce((held, event) => applyDetailEvent(held, event, taskId), loaded))
        else setFailure({ kind: 'missing' })
      },
      error => {
        if (open) setFailure({ kind: 'error', message: thrownMessage(error) })
      },
    )
    return () => {
      open = false
      unsubscribe()
    }
  }, [taskId])

  const take = useCallback((task: TaskView) => {
    appStore.upsertTask(task)
    // It can arrive after the events that the request caused.
    setDetail(held => held && (task.updatedAt < held.task.updatedAt ? held : { ...held, task }))
  }, [])
  return { detail, failure, take }
}
