import type { ApprovalDetail } from '@velmora/core/types'
import { BETWEEN } from '../session/rowText.ts'
import { type Details, detail } from './detail.ts'

/**
 * Fields for each hour of a day are one line: "from 6:00: 18 °C, from 7:00: 22 °C". Hours at which nothing changes say
 * nothing.
 */
export function withTimesJoined(details: Details): Details {
  const told: ApprovalDetail[] = []
  let at = 0
  while (at < details.length) {
    const times = timesFrom(details, at)
    const [first] = times
    if (first && times.length >= MIN_TIMES) {
      const isNew = ({ value }: Timed, index: number) => value !== times[index - 1]?.value
      const lines = times.filter(isNew).map(({ time, value }) => `from ${time}: ${value}`)
      told.push(...detail(first.name, lines.join(', ')))
    } else told.push(...details.slice(at, at + 1))
    at += times.length >= MIN_TIMES ? times.length : 1
  }
  return told
}

/** Two may be prices. */
const MIN_TIMES = 3

interface Timed {
  readonly time: string
  readonly name: string
  readonly value: string
}

/** The details from one of them on that are called alike but for a time, each later than the one before. */
function timesFrom(details: Details, start: number): readonly Timed[] {
  const times: Timed[] = []
  let last = -1
  for (const { label, value } of details.slice(start)) {
    const [, hour = '', minute = '', name = ''] = TIMED.exec(label) ?? []
    const minutes = Number(hour) * 60 + Number(minute)
    if (!hour || minutes <= last || name !== (times[0]?.name ?? name)) break
    times.push({ time: `${hour}:${minute}`, name, value })
    last = minutes
  }
  return times
}

/** The minutes may stand beside the hour without a sign: "6 00". */
const TIMED = new RegExp(`^([01]?\\d|2[0-3])[ :.]([0-5]\\d)${BETWEEN}(.+)$`, 's')
