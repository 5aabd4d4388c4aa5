import { asSentence } from '../agent/asSentence.ts'
import type { ToolCall } from '../types/toolCall.ts'

/** A model that goes on after as many equal failures in a row rarely finds another way, and pays for each. */
export const MAX_EQUAL_FAILURES = 5

const FAILED: readonly ToolCall['state'][] = ['failed', 'denied', 'rejected']

/** What to tell the user when the latest calls, the newest last, all failed in the same way. */
export function repeatedFailure(latest: readonly ToolCall[]): string | undefined {
  const newest = latest.slice(-MAX_EQUAL_FAILURES)
  const last = newest.at(-1)
  if (!last || newest.length < MAX_EQUAL_FAILURES) return undefined
  const isEqual = ({ state, tool, error }: ToolCall) =>
    FAILED.includes(state) && tool === last.tool && error === last.error
  if (!newest.every(isEqual)) return undefined
  const step = last.action?.summary ?? last.tool
  return `The same step has failed ${MAX_EQUAL_FAILURES} times in a row: ${step}. ${asSentence(last.error ?? '')} Resume to let the agent go on, or cancel the task and ask in another way.`
}
