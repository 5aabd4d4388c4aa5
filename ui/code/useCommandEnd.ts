import { useEffect, useEffectEvent } from 'react'
import { appStore } from '../store/useAppStore.ts'

/** Runs whenever a command has ended that may have changed the project. */
export function useCommandEnd(run: () => void): void {
  const now = useEffectEvent(run)
  useEffect(
    () =>
      appStore.onAppEvent(event => {
        if (event.type === 'code.run' && event.event.t === 'exit') now()
      }),
    [],
  )
}
