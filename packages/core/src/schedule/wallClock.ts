import { localDay, localTime } from '../observation/localDay.ts'

/** What the clock on the wall shows, where the computer is now: "2026-02-01 08:00". The text order is that of the times. */
export function wallClock(time: number): string {
  const date = new Date(time)
  return `${localDay(date)} ${localTime(date)}`
}
