import { useEffect, useEffectEvent } from 'react'

/** Runs at once and then at an interval, while it is wanted. */
export function useEvery(ms: number, wanted: boolean, run: () => Promise<unknown>): void {
  const now = useEffectEvent(run)
  useEffect(() => {
    if (!wanted) return
    const next = oneAtATime(() => now())
    next()
    const timer = setInterval(next, ms)
    return () => clearInterval(timer)
  }, [ms, wanted])
}

/** Leaves out a run while the last one lasts. On a drive that doesn't answer they would pile up, and hold up all others. */
export function oneAtATime(run: () => Promise<unknown>): () => void {
  let isRunning = false
  const end = () => {
    isRunning = false
  }
  return () => {
    if (isRunning) return
    isRunning = true
    run().then(end, end)
  }
}
