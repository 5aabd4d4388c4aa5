const SECONDS = String.raw`(?:s|(?:sec|sek|seg|сек|δευτ)\p{L}*|秒)(?!\p{L})`
const MINUTES = String.raw`(?:m|(?:min|мин|λεπτ)\p{L}*|分)(?!\p{L})`
/** "09:59" and "1:09:59", "in 30 s", "3 minutes ago", "Send (5)". */
const COUNTER = new RegExp(
  [
    String.raw`(?<clock>\d{1,2}(?::\d{2}){1,2}(?!\d))`,
    String.raw`(?<![\d.,])(?<seconds>\d+)(?=\s?${SECONDS})`,
    String.raw`(?<![\d.,])(?<minutes>\d+)(?=\s?${MINUTES})`,
    String.raw`(?<=\()(?<down>\d+)(?=\))`,
  ].join('|'),
  'giu',
)

/** How fast a file comes, and how much of it is there, beside its size. */
const SPEED = /(?<![\d.,])[\d.,]+\s?(?:[KMGT]i?)?B\/s/g
const SHARE = /(?<![\d.,])[\d.,]+\s?%/g
const SIZE = /\d\s?[KMGT]i?B/
/** "3 kB/s (2.1 MiB)" */
const SPEED_AND_SUM = /(?<![\d.,])[\d.,]+\s?(?:[KMGT]i?)?B\/s\s?\([\d.,]+\s?(?:[KMGT]i?)?B\)/gi

function withoutProgress(text: string): string {
  const rest = text.replace(SPEED_AND_SUM, '')
  return SIZE.test(rest) ? rest.replace(SPEED, '').replace(SHARE, '') : rest
}

/** Whether two texts say the same, but for a clock that has gone on as long as the time between them. */
export function isSameMeanwhile(earlier: string, later: string, elapsedMs: number): boolean {
  if (earlier === later) return true
  const [before = '', after = ''] = [earlier, later].map(withoutProgress)
  if (before.replace(COUNTER, '') !== after.replace(COUNTER, '')) return false
  const now = [...after.matchAll(COUNTER)]
  return [...before.matchAll(COUNTER)].every((counter, index) => {
    const fell = amountOf(counter[0]) - amountOf(now[index]?.[0] ?? '')
    if (fell === 0) return true
    const { clock, minutes, down } = counter.groups ?? {}
    // A clock with two parts may show hours or minutes; a number without a unit may count something else.
    const units = minutes ? [60] : clock ? [1, 60] : [1]
    const moved = down ? fell : Math.abs(fell)
    return units.some(unit => Math.abs(moved * unit - elapsedMs / 1_000) <= unit + 4 + elapsedMs / 10_000)
  })
}

function amountOf(counter: string): number {
  return counter.split(':').reduce((sum, part) => sum * 60 + Number(part), 0)
}

const MEASURE =
  /(?<![\d.,])(\d+(?:[.,]\d+)?)\s?((?:[KMGT]i?)?B|°\s?[CF]?|hPa|mbar|lx|dBm?|rpm|ppm|[kMG]?Hz|kWh?|km\/h|m\/s)(?![\p{L}\d/])/giu

/** A later text with what it measures as that was before, where it has hardly changed: "107.4 MB", "21.5 °C". */
export function withoutDrift(earlier: string, later: string): string {
  const before = [...earlier.matchAll(MEASURE)]
  const asBefore = (now: string, amount: string, unit: string) => {
    const [was = now, amountBefore = '', unitBefore] = before.shift() ?? []
    const [a, b] = [amount, amountBefore].map(each => Number(each.replace(',', '.')))
    return unit === unitBefore && Math.abs((a ?? 0) - (b ?? 0)) <= (b ?? 0) / 10 ? was : now
  }
  return later.replace(MEASURE, asBefore)
}
