import { useCallback, useState } from 'react'
import { thrownMessage } from '../text/format.ts'

export interface Action {
  readonly busy: boolean
  /** Why the last run failed, for an `ErrorNote` beside the control that started it. */
  readonly error: string | null
  act(run: () => unknown): Promise<void>
}

/** A control's request to the main process: busy while it runs, with its failure kept until the next run. */
export function useAction(): Action {
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const act = useCallback(async (run: () => unknown) => {
    setBusy(true)
    setError(null)
    try {
      await run()
    } catch (thrown) {
      setError(thrownMessage(thrown))
    } finally {
      setBusy(false)
    }
  }, [])
  return { busy, error, act }
}
