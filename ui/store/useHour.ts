import { useSyncExternalStore } from 'react'

/**
 * Draws its component anew when the hour changes. The window stays open for days, and what happened "Today" must not
 * stay today's. A component that keeps what it has drawn (`memo`) has to ask for itself.
 */
export function useHour(): void {
  useSyncExternalStore(eachMinute, presentHour)
}

const followers = new Set<() => void>()
let timer: ReturnType<typeof setInterval> | undefined

/** One timer serves the rows of the longest list. */
function eachMinute(update: () => void): () => void {
  followers.add(update)
  timer ??= setInterval(() => {
    for (const follower of followers) follower()
  }, 60_000)
  return () => {
    followers.delete(update)
    if (followers.size > 0) return
    clearInterval(timer)
    timer = undefined
  }
}

const presentHour = () => new Date().setMinutes(0, 0, 0)
