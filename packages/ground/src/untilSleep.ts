import os from 'node:os'

const LOOK_MS = 5_000
/** Connections outlive a shorter sleep. */
const SLEPT_MS = 60_000

/**
 * A signal that fires with the given one, and with `reason` once the computer has slept: a connection may have died with
 * neither side told. `release` must follow once the work has ended.
 */
export function untilSleep(signal: AbortSignal | undefined, reason: Error) {
  const controller = new AbortController()
  const stop = () => controller.abort(signal?.reason)
  // Other clocks stand still meanwhile on some systems, or jump when they are set.
  let lookedAt = os.uptime()
  const look = () => {
    const before = lookedAt
    lookedAt = os.uptime()
    if ((lookedAt - before) * 1000 > SLEPT_MS) controller.abort(reason)
  }
  const timer = setInterval(look, LOOK_MS).unref()
  const release = () => {
    clearInterval(timer)
    signal?.removeEventListener('abort', stop)
  }
  if (signal?.aborted) stop()
  else signal?.addEventListener('abort', stop)
  return { signal: controller.signal, release }
}
