import { useEffect } from 'react'
import type { Council } from '../../src/shared/bridge/index.ts'
import { appStore } from '../store/useAppStore.ts'
import { useReload } from '../store/useReload.ts'

/** The council as its newest event tells it: `undefined` until it is read, `null` when it is gone. */
export function useCouncil(id: string) {
  // The first answer may come after a newer event, which `take` lets win.
  const { value, take } = useReload(async () => ({ council: await velmora.getCouncil(id) }))
  useEffect(
    () =>
      appStore.onAppEvent(event => {
        if (event.type === 'council.updated' && event.council.id === id) take({ council: event.council })
      }),
    [id, take],
  )
  return { council: value?.council, take: (council: Council) => take({ council }) }
}
