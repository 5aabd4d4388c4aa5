import { isRecord } from './json.ts'

/** An error, what caused it, and so on. Each comes once, since causes may run in a circle. */
export function causesOf(error: unknown): readonly unknown[] {
  const causes = new Set<unknown>()
  let cause = error
  while (cause !== undefined && !causes.has(cause)) {
    causes.add(cause)
    cause = isRecord(cause) ? cause.cause : undefined
  }
  return [...causes]
}
