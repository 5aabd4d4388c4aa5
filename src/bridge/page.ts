import type { PageHost } from '@velmora/platform'
import {
  BRIDGE_METHODS,
  EVENT_CHANNEL,
  type IpcResult,
  REQUEST_CHANNEL_PREFIX,
} from '../shared/bridge/index.ts'
import { FirstAnswers } from './FirstAnswers.ts'

declare const host: PageHost
declare const document: EventTarget

/** The object `velmora` of the main window's page: one function for each request, and the events. */
const firstAnswers = new FirstAnswers(document, ask)
const requests = Object.entries(BRIDGE_METHODS).map(([method, count]) => {
  const request = (...args: unknown[]) => {
    // Exactly the arguments that the method declares, as the page gave them.
    const passed = Array.from({ length: count }, (_, index) => args[index])
    return firstAnswers.take(method, passed) ?? ask(method, passed)
  }
  return [method, request]
})

/** What happened since the first answers; the page's first listener gets it. */
const missed: unknown[] = []
const stopKeeping = host.on(EVENT_CHANNEL, event => missed.push(event))

Object.defineProperty(globalThis, 'velmora', {
  value: Object.freeze({
    ...Object.fromEntries(requests),
    onEvent(listener: (event: unknown) => void) {
      stopKeeping()
      for (const event of missed.splice(0)) listener(event)
      return host.on(EVENT_CHANNEL, event => listener(event))
    },
  }),
})

async function ask(method: string, args: readonly unknown[]): Promise<unknown> {
  const answer = await host.request(`${REQUEST_CHANNEL_PREFIX}${method}`, args)
  if (!isResult(answer)) throw new Error('Velmora did not answer. Try again.')
  if (answer.ok) return answer.value
  throw new Error(answer.error)
}

function isResult(answer: unknown): answer is IpcResult {
  return typeof answer === 'object' && answer !== null && 'ok' in answer && typeof answer.ok === 'boolean'
}
