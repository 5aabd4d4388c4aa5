/**
 * A value from outside, such as one that an earlier version has kept, for the place of the example; none when it is
 * something else. What it lacks is the example's.
 */
export function inPlaceOf<T>(example: T, value: unknown): T | undefined {
  if (value === undefined || !isLike(example, value)) return undefined
  const isRecord = typeof value === 'object' && value !== null && !Array.isArray(value)
  return isRecord ? { ...example, ...value } : value
}

/** What one of the two leaves open passes, as an emptied field does; whoever takes the value in the end checks it. */
function isLike<T>(example: T, value: unknown): value is T {
  if (example === null || example === undefined || value === undefined) return true
  if (typeof example !== 'object') return typeof value === typeof example
  if (typeof value !== 'object' || value === null) return false
  if (Array.isArray(example)) return Array.isArray(value) && value.every(item => isLike(example[0], item))
  const members = new Map<string, unknown>(Object.entries(value))
  return Object.entries(example).every(([name, member]) => isLike(member, members.get(name)))
}
