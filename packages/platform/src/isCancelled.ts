import type { Cancellable } from './platform.ts'

/** Whether somebody who is told of a request cancels it. */
export function isCancelled(tell: (request: Cancellable) => void): boolean {
  let cancelled = false
  tell({
    cancel() {
      cancelled = true
    },
  })
  return cancelled
}
