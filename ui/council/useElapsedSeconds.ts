import { useEffect, useState } from 'react'

/** Whole seconds since the start, counted on while `ticking`. */
export function useElapsedSeconds(start: string, ticking: boolean): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!ticking) return
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [ticking])
  return Math.max(0, Math.round((now - Date.parse(start)) / 1000))
}

/** "42s", "1m 15s". */
export function elapsedText(seconds: number): string {
  return seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${seconds % 60}s`
}
