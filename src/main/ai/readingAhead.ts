import { messageOf } from '@velmora/ground'
import type { AiService } from '@velmora/models'
import type { AppContext } from '../app/AppContext.ts'

/** Somebody may just have asked the model something else. */
const AGAIN_AFTER_MS = 30_000
const MOST_TRIES = 10

/**
 * Lets the model on this computer read what every task begins with, once it runs and there is a window: its user may still
 * be busy with the welcome. `look` is to be called whenever that may have come true.
 */
export function readingAhead(ai: AiService, { services, window }: Pick<AppContext, 'services' | 'window'>) {
  const stop = new AbortController()
  /** Each launch of the model begins anew. */
  let launch: string | undefined
  let tries = 0
  const look = () => {
    const { apiKey } = ai.agentEndpoint() ?? {}
    if (!apiKey || apiKey === launch || !services.engineReady() || !window.get()) return
    launch = apiKey
    tries = 0
    void read(apiKey)
  }
  const read = async (apiKey: string) => {
    tries++
    try {
      await services.engine.readAhead(stop.signal)
    } catch (error) {
      services.log.info(`models: reading ahead ended early: ${messageOf(error)}`)
      const isOver = () => stop.signal.aborted || launch !== apiKey || tries >= MOST_TRIES
      if (!isOver()) setTimeout(() => isOver() || void read(apiKey), AGAIN_AFTER_MS).unref()
    }
  }
  return { look, stop: () => stop.abort() }
}
