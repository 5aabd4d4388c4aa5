import type { ObservationCategory } from '@velmora/core/types'
import { useCallback, useRef } from 'react'
import type { Attempt } from '../../store/useAttempt.ts'

interface Excluded {
  readonly apps: readonly string[]
  readonly categories: readonly ObservationCategory[]
}

export type ListChange<List extends keyof Excluded> = (list: Excluded[List]) => Excluded[List]

/**
 * Changes what is left out. One change waits for the one before and is made to the list as it stands by then, so that
 * two quick clicks both count.
 */
export function useExclusions(attempt: Attempt['attempt']) {
  const last = useRef(Promise.resolve())
  return useCallback(
    <List extends keyof Excluded>(list: List, change: ListChange<List>): Promise<void> => {
      last.current = last.current.then(() =>
        attempt(async () => {
          const { excludedApps, excludedCategories } = await velmora.getObservationStatus()
          const now: Excluded = { apps: excludedApps, categories: excludedCategories }
          await velmora.setObservationExclusions({ [list]: change(now[list]) })
        }),
      )
      return last.current
    },
    [attempt],
  )
}
