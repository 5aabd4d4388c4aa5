import { useCallback, useLayoutEffect, useRef, useState } from 'react'
import type { AiStatus } from '../../src/shared/bridge/index.ts'
import { holdFocus } from '../kit/index.ts'
import { appStore } from '../store/useAppStore.ts'
import { thrownMessage } from '../text/index.ts'

/** What the models' pages ask of the main process. */
export type ModelActionName =
  | 'plan'
  | 'download'
  | 'load'
  | 'stop'
  | 'companion'
  | 'autostart'
  | 'cancel'
  | 'retry'
  | 'dismiss'
  | 'verify'
  | 'remove'
  | 'detect'

/** Runs a request; true when it succeeded. The status that it may answer is shown at once. */
export type Act = (name: ModelActionName, work: () => Promise<unknown>) => Promise<boolean>

export interface ModelAction {
  /** The first of the requests that are under way. */
  readonly busy: ModelActionName | null
  /** Why the last request failed. */
  readonly error: string | null
  readonly setError: (error: string | null) => void
  readonly act: Act
}

/**
 * The requests of the whole models page, with one place for their failures. They may overlap: a download can be
 * cancelled while a model loads.
 */
export function useModelAction(): ModelAction {
  const [running, setRunning] = useState<readonly { readonly name: ModelActionName }[]>([])
  const [error, setError] = useState<string | null>(null)
  const busy = running[0]?.name ?? null

  // A control that its request disables, or ends, leaves the keyboard's place to what is left.
  const giveFocusBack = useRef(() => {})
  useLayoutEffect(() => {
    if (busy) return () => queueMicrotask(() => giveFocusBack.current())
  }, [busy])

  const act = useCallback<Act>(async (name, work) => {
    const run = { name }
    giveFocusBack.current = holdFocus()
    setError(null)
    setRunning(runs => [...runs, run])
    try {
      const answer = await work()
      if (isAiStatus(answer)) appStore.setAi(answer)
      return true
    } catch (thrown) {
      setError(thrownMessage(thrown))
      return false
    } finally {
      setRunning(runs => runs.filter(each => each !== run))
    }
  }, [])
  return { busy, error, setError, act }
}

/** The other answers, such as a plan, have not both. */
function isAiStatus(answer: unknown): answer is AiStatus {
  return typeof answer === 'object' && answer !== null && 'models' in answer && 'server' in answer
}
