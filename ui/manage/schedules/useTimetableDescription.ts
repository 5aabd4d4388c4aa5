import type { TimetableDescription } from '@velmora/core/types'
import { useEffect, useState } from 'react'

const DELAY_MS = 150

/** What a timetable means, asked once the user has stopped typing; null while nothing is known. */
export function useTimetableDescription(cron: string): TimetableDescription | null {
  const [description, setDescription] = useState<TimetableDescription | null>(null)
  useEffect(() => {
    let isCurrent = true
    const timer = setTimeout(async () => {
      const answer = await velmora.describeTimetable(cron || ' ').catch(() => null)
      if (isCurrent) setDescription(answer)
    }, DELAY_MS)
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [cron])
  return description
}
