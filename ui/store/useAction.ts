import { useCallback, useLayoutEffect, useRef, useState } from 'react'
import { holdFocus } from '../kit/index.ts'
import { type Attempt, useAttempt } from './useAttempt.ts'

export interface Action {
  readonly busy: boolean
  /** Why the last run failed, for an `ErrorNote` beside the control that started it. */
  readonly error: string | null
  /** Does nothing while another run is under way, or has ended and doesn't show yet. */
  act(run: () => unknown): Promise<void>
}

/**
 * A control's request to the main process: busy while it runs, with its failure kept until the next run. The
 * control may be disabled meanwhile, or be gone afterwards, without losing the keyboard's place.
 *
 * Where several controls show their failures in one place, give it the `attempt` of that place's `useAttempt`; its
 * own `error` then stays null.
 */
export function useAction(shared?: Attempt['attempt']): Action {
  const own = useAttempt()
  const attempt = shared ?? own.attempt
  const [{ busy, ended }, setRuns] = useState({ busy: false, ended: 0 })
  const running = useRef(false)
  const giveFocusBack = useRef(() => {})

  // Not before the page shows what the run has changed: a second press would do the same for what was there before.
  useLayoutEffect(() => {
    running.current = false
  }, [ended])

  // At the end of the run, or of the control; either way once the page has been brought up to date.
  useLayoutEffect(() => {
    if (busy) return () => queueMicrotask(() => giveFocusBack.current())
  }, [busy])
  // What closes its control at once never shows it busy.
  useLayoutEffect(() => {
    return () => {
      if (running.current) queueMicrotask(() => giveFocusBack.current())
    }
  }, [])

  const act = useCallback(
    async (run: () => unknown) => {
      if (running.current) return
      running.current = true
      giveFocusBack.current = holdFocus()
      setRuns(runs => ({ ...runs, busy: true }))
      await attempt(run)
      setRuns(runs => ({ busy: false, ended: runs.ended + 1 }))
    },
    [attempt],
  )
  return { busy, error: own.error, act }
}
