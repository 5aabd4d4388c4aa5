/**
 * A signal that fires with the given one, or with `reason` when the time is over. `release` must follow once the work
 * has ended; `extend` lets the time begin anew. `AbortSignal.timeout` can't be combined so: nothing holds it then, and it may vanish without ever firing.
 */
export function limitTime(signal: AbortSignal | undefined, ms: number, reason?: Error) {
  const controller = new AbortController()
  const stop = () => controller.abort(signal?.reason)
  const timer = setTimeout(() => controller.abort(reason ?? new Error('The time is over.')), ms)
  if (signal?.aborted) stop()
  else signal?.addEventListener('abort', stop)
  const release = () => {
    clearTimeout(timer)
    signal?.removeEventListener('abort', stop)
  }
  return { signal: controller.signal, release, extend: () => void timer.refresh() }
}
