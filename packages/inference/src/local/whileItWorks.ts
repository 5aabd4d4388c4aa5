import type { LocalEndpoint } from '@velmora/core/types'
import { limitTime } from '@velmora/ground'
import { ModelFailure } from '../ModelFailure.ts'
import { metricsOf } from './metricsOf.ts'

const TIMEOUT_MS = 600_000

/**
 * A signal that fires with the given one, or when the server had nothing in work for that long. A slow computer may
 * think about one answer for half an hour, and whoever asks again waits from the start. `release` must follow.
 */
export function whileItWorks(endpoint: LocalEndpoint, signal: AbortSignal | undefined, ms = TIMEOUT_MS) {
  const tooSlow = new ModelFailure('slow', 'The model on this computer took too long to answer.')
  const limit = limitTime(signal, ms, tooSlow)
  let isOver = false
  const watch = setInterval(async () => {
    if ((await isWorking(endpoint, limit.signal)) && !isOver) limit.extend()
  }, ms / 2)
  const release = () => {
    isOver = true
    clearInterval(watch)
    limit.release()
  }
  return { signal: limit.signal, release }
}

/** The server counts its requests between two steps of its work, so one that hangs doesn't answer. */
async function isWorking(endpoint: LocalEndpoint, signal: AbortSignal): Promise<boolean> {
  return /^llamacpp:requests_processing [1-9]/m.test((await metricsOf(endpoint, signal)) ?? '')
}
