/** A reading at one point in time, or none. */
export type Reading = number | null

/** Which of the three series colours a chart takes. */
export type Slot = 1 | 2 | 3

export const isReading = (value: Reading | undefined): value is number =>
  typeof value === 'number' && Number.isFinite(value)

/**
 * The outline of a series as path text. A missing reading interrupts the line; the area (`closed`) goes on
 * underneath.
 */
export function chartPath(
  values: readonly Reading[],
  max: number,
  width: number,
  height: number,
  closed: boolean,
): string {
  const columns: string[] = []
  let path = ''
  let penDown = false
  values.forEach((value, index) => {
    if (!isReading(value)) {
      penDown &&= closed
      return
    }
    const x = values.length === 1 ? width : (index / (values.length - 1)) * width
    const y = height - (Math.min(max, Math.max(0, value)) / max) * height
    path += `${penDown ? 'L' : 'M'}${x.toFixed(2)},${y.toFixed(2)}`
    penDown = true
    columns.push(x.toFixed(2))
  })
  return closed && columns.length > 0 ? `${path}L${columns.at(-1)},${height}L${columns[0]},${height}Z` : path
}
