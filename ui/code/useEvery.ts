import { useEffect, useEffectEvent } from 'react'

/** Runs at once and then at an interval, while it is wanted. */
export function useEvery(ms: number, wanted: boolean, run: () => void): void {
  const now = useEffectEvent(run)
  useEffect(() => {
    if (!wanted) return
    now()
    const timer = setInterval(() => now(), ms)
    return () => clearInterval(timer)
  }, [ms, wanted])
}
