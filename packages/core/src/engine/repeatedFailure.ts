import type { RepeatedFailure } from '../types/taskCause.ts'
import { factIn, type ToolCall } from '../types/toolCall.ts'

/** A model that goes on after as many equal failures in a row rarely finds another way, and pays for each. */
export const MAX_EQUAL_FAILURES = 5

const FAILED: readonly ToolCall['state'][] = ['failed', 'denied', 'rejected']

/** What the latest calls, the newest last, have in common when all of them failed in the same way. */
export function repeatedFailure(
  latest: readonly ToolCall[],
): Omit<RepeatedFailure, 'said' | 'isLocal'> | undefined {
  const newest = latest.slice(-MAX_EQUAL_FAILURES)
  const last = newest.at(-1)
  if (!last || newest.length < MAX_EQUAL_FAILURES) return undefined
  const isEqual = ({ state, tool, error }: ToolCall) =>
    FAILED.includes(state) && tool === last.tool && error === last.error
  if (!newest.every(isEqual)) return undefined
  return {
    kind: 'repeated_failure',
    times: MAX_EQUAL_FAILURES,
    tool: last.tool,
    step: last.action?.summary ?? null,
    error: factIn(last),
  }
}
