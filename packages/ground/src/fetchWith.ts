import type { Agent, Dispatcher, RequestInit, Response } from 'undici'
import { proxySettings } from './proxySettings.ts'

/**
 * A `fetch` whose connections are made with these options, and for outside hosts through the proxy, if there is one. The
 * HTTP client is large and not needed for the program to start, so the first request loads it.
 */
export function fetchWith(
  options: Agent.Options,
  goesOut = false,
): (url: string, init: RequestInit) => Promise<Response> {
  let agent: Dispatcher | undefined
  return async (url, init) => {
    const { Agent, EnvHttpProxyAgent, fetch } = await import('undici')
    const proxy = goesOut && proxySettings()
    // Many proxies let only encrypted connections through as such.
    agent ??= proxy ? new EnvHttpProxyAgent({ ...options, ...proxy, proxyTunnel: false }) : new Agent(options)
    return fetch(url, { ...init, dispatcher: agent })
  }
}
