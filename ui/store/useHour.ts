import { useSyncExternalStore } from 'react'

/**
 * Draws its component anew when the hour changes. The window stays open for days, and what happened "Today" must not
 * stay today's. A component that keeps what it has drawn (`memo`) has to ask for itself.
 */
export function useHour(): void {
  useSyncExternalStore(eachMinute, presentHour)
}

function eachMinute(update: () => void): () => void {
  const timer = setInterval(update, 60_000)
  return () => clearInterval(timer)
}

const presentHour = () => new Date().setMinutes(0, 0, 0)
