/**
 * Whether a value from outside, such as one that an earlier version has kept, can stand in the place of the example. What
 * the example leaves open passes; whoever takes the value in the end checks it.
 */
export function isLike<T>(example: T, value: unknown): value is T {
  if (example === null || example === undefined) return true
  if (typeof example !== 'object') return typeof value === typeof example
  if (typeof value !== 'object' || value === null) return false
  if (Array.isArray(example)) return Array.isArray(value) && value.every(item => isLike(example[0], item))
  const members = new Map<string, unknown>(Object.entries(value))
  return Object.entries(example).every(([name, member]) => isLike(member, members.get(name)))
}
