import { limitTime } from '@velmora/ground'
import type { LocalEndpoint } from './contract.ts'
import { LocalModelTooSlow } from './localErrors.ts'

const MAX_WAIT_MS = 60_000

/**
 * A signal that fires with the given one, or when the time is over and the server has nothing in work. A slow computer
 * may think about one long answer for half an hour, and whoever asks again waits from the start. `release` must follow.
 */
export function whileItWorks(endpoint: LocalEndpoint, signal: AbortSignal, ms: number) {
  const controller = new AbortController()
  const stop = () => controller.abort(signal.reason)
  const check = async () => {
    const works = await isWorking(endpoint, controller.signal)
    if (controller.signal.aborted) return
    if (works) timer = setTimeout(check, ms)
    else controller.abort(new LocalModelTooSlow())
  }
  let timer = setTimeout(check, ms)
  if (signal.aborted) stop()
  else signal.addEventListener('abort', stop)
  const release = () => {
    clearTimeout(timer)
    signal.removeEventListener('abort', stop)
    controller.abort()
  }
  return { signal: controller.signal, release }
}

/** The server counts its requests between two steps of its work, so one that hangs doesn't answer. */
async function isWorking({ baseUrl, apiKey }: LocalEndpoint, signal: AbortSignal): Promise<boolean> {
  const limit = limitTime(signal, MAX_WAIT_MS)
  try {
    const response = await fetch(`${baseUrl.replace(/\/v1\/*$/, '')}/metrics`, {
      headers: { authorization: `Bearer ${apiKey}` },
      signal: limit.signal,
    })
    return /^llamacpp:requests_processing [1-9]/m.test(await response.text())
  } catch {
    return false
  } finally {
    limit.release()
  }
}
