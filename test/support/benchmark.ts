/** Takes one figure of a benchmark, and what it is compared to. */
export type Report = (line: {
  readonly name: string
  readonly value: string
  readonly against: string
}) => void

export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN
}
