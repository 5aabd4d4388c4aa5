import { useEffect, useState } from 'react'
import type { TaskPreview } from '../../src/shared/bridge/index.ts'
import { useAppStore } from '../store/useAppStore.ts'
import type { TaskOptions } from './useTaskOptions.ts'

/** What the main process foresees for a task with these options; null while it can't say. */
export function useTaskPreview(request: TaskOptions['request']): TaskPreview | null {
  const { providers, automationEnabled, apiKey, engineReady, settings, ai, account } = useAppStore()
  const [preview, setPreview] = useState<TaskPreview | null>(null)
  // Everything that the answer depends on, so that nothing else asks again.
  const basis = JSON.stringify([
    request,
    providers.map(({ id, state, toolCount }) => [id, state, toolCount]),
    automationEnabled,
    apiKey?.set,
    engineReady,
    settings?.effort,
    ai?.server.state,
    account?.aiSource,
  ])
  useEffect(() => {
    let latest = true
    const show = (answer: TaskPreview | null) => {
      if (latest) setPreview(answer)
    }
    velmora.previewTask(request).then(show, () => show(null))
    return () => {
      latest = false
    }
  }, [basis])
  return preview
}
