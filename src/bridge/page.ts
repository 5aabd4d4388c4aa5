import type { PageHost } from '@velmora/platform'
import {
  BRIDGE_METHODS,
  EVENT_CHANNEL,
  type IpcResult,
  REQUEST_CHANNEL_PREFIX,
} from '../shared/bridge/index.ts'

declare const host: PageHost

/** The object `velmora` of the main window's page: one function for each request, and the events. */
const requests = Object.entries(BRIDGE_METHODS).map(([method, count]) => {
  const request = (...args: unknown[]) =>
    ask(
      method,
      Array.from({ length: count }, (_, index) => args[index]),
    )
  return [method, request]
})

Object.defineProperty(globalThis, 'velmora', {
  value: Object.freeze({
    ...Object.fromEntries(requests),
    onEvent: (listener: (event: unknown) => void) => host.on(EVENT_CHANNEL, event => listener(event)),
  }),
})

/** Passes exactly the arguments that the method declares, as the page gave them. */
async function ask(method: string, args: readonly unknown[]): Promise<unknown> {
  const answer = await host.request(`${REQUEST_CHANNEL_PREFIX}${method}`, args)
  if (!isResult(answer)) throw new Error('Velmora did not answer. Try again.')
  if (answer.ok) return answer.value
  throw new Error(answer.error)
}

function isResult(answer: unknown): answer is IpcResult {
  return typeof answer === 'object' && answer !== null && 'ok' in answer && typeof answer.ok === 'boolean'
}
