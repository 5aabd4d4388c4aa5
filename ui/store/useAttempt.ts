import { useCallback, useState } from 'react'
import { thrownMessage } from '../text/index.ts'

export interface Attempt {
  /** Why the last run failed, until the next one starts. */
  readonly error: string | null
  readonly setError: (error: string | null) => void
  attempt(run: () => unknown): Promise<void>
}

/** Requests to the main process whose failure is shown in one place. They may overlap; `useAction` keeps them apart. */
export function useAttempt(): Attempt {
  const [error, setError] = useState<string | null>(null)
  const attempt = useCallback(async (run: () => unknown) => {
    setError(null)
    try {
      await run()
    } catch (thrown) {
      setError(thrownMessage(thrown))
    }
  }, [])
  return { error, setError, attempt }
}
