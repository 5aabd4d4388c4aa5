/** After the computer slept, a timer that was due meanwhile fires at once: it takes no more than this with it. */
const STRETCH_MS = 5_000

/**
 * A signal that fires with the given one, or with `reason` when the time is over. Time that the computer slept doesn't
 * count. `release` must follow once the work has ended; `extend` lets the time begin anew, but for no longer than it
 * says. `AbortSignal.timeout` can't be combined so: nothing holds it then, and it may vanish without ever firing.
 */
export function limitTime(signal: AbortSignal | undefined, ms: number, reason?: Error) {
  const controller = new AbortController()
  const stop = () => controller.abort(signal?.reason)
  let timer: NodeJS.Timeout
  const wait = (left: number) => {
    const stretch = Math.min(left, STRETCH_MS)
    const next = () => {
      if (left > stretch) wait(left - stretch)
      else controller.abort(reason ?? new Error('The time is over.'))
    }
    timer = setTimeout(next, stretch)
  }
  const release = () => {
    clearTimeout(timer)
    signal?.removeEventListener('abort', stop)
  }
  const extend = (most = ms) => {
    clearTimeout(timer)
    if (!controller.signal.aborted) wait(Math.max(0, Math.min(ms, most)))
  }
  wait(ms)
  if (signal?.aborted) stop()
  else signal?.addEventListener('abort', stop)
  return { signal: controller.signal, release, extend }
}
