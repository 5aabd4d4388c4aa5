const VERSION = /^(\d+)\.(\d+)\.(\d+)(?:-([0-9A-Za-z-]+(?:\.[0-9A-Za-z-]+)*))?$/

type Order = -1 | 0 | 1

export function isVersion(value: unknown): value is string {
  return typeof value === 'string' && VERSION.test(value)
}

export function isPrerelease(version: string): boolean {
  return version.includes('-')
}

/** -1 when the first version is the older one. */
export function compareVersions(a: string, b: string): Order {
  const [first, second] = [parse(a), parse(b)]
  for (const [index, number] of first.numbers.entries()) {
    const order = compareNumbers(number, second.numbers[index] ?? '0')
    if (order !== 0) return order
  }
  return comparePrereleases(first.prerelease, second.prerelease)
}

function parse(text: string) {
  const [, major, minor, patch, prerelease] = VERSION.exec(text) ?? []
  if (major === undefined || minor === undefined || patch === undefined)
    throw new Error(`not a version: ${text}`)
  return { numbers: [major, minor, patch], prerelease: prerelease?.split('.') ?? [] }
}

/** A version without such a part is the finished one. */
function comparePrereleases(a: readonly string[], b: readonly string[]): Order {
  if (a.length === 0 || b.length === 0) return compare(b.length, a.length)
  for (const [index, part] of a.entries()) {
    const other = b[index]
    if (other === undefined) return 1
    const order = compareParts(part, other)
    if (order !== 0) return order
  }
  return compare(a.length, b.length)
}

function compareParts(a: string, b: string): Order {
  const [aIsNumber, bIsNumber] = [a, b].map(part => /^\d+$/.test(part))
  if (aIsNumber && bIsNumber) return compareNumbers(a, b)
  if (aIsNumber !== bIsNumber) return aIsNumber ? -1 : 1
  return compare(a, b)
}

/** They may have more digits than a number holds. */
function compareNumbers(a: string, b: string): Order {
  return compare(BigInt(a), BigInt(b))
}

function compare<T extends string | number | bigint>(a: T, b: T): Order {
  if (a === b) return 0
  return a < b ? -1 : 1
}
