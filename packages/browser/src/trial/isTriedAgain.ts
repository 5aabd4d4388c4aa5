import { isMadeUp, isSameRequest } from './isSameRequest.ts'
import type { JudgedRequest } from './SentRequest.ts'

/** What a page does at once belongs together, such as one message for each row that was chosen. */
const APART_MS = 300

/** Whether a page wants the same for a step as before: the very same, or by its own clock with a number of its own. */
export function isTriedAgain(before: JudgedRequest, now: JudgedRequest): boolean {
  if (isSameRequest(before.request, now.request)) return true
  const { lateAt, step } = now
  if (lateAt === undefined || before.step !== step || lateAt - (before.lateAt ?? 0) < APART_MS) return false
  return isSameRequest(before.request, now.request, isMadeUp)
}
