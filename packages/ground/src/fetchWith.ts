import type { Agent, Dispatcher, RequestInit, Response } from 'undici'
import { proxyFor } from './proxySettings.ts'

/**
 * A `fetch` whose connections are made with these options, but for those that go out through a proxy. The HTTP client is
 * large and not needed for the program to start, so the first request loads it.
 */
export function fetchWith(
  options: Agent.Options,
  { goesOut = false } = {},
): (url: string, init: RequestInit) => Promise<Response> {
  const agents = new Map<string | undefined, Dispatcher>()
  return async (url, init) => {
    const { Agent, fetch, ProxyAgent } = await import('undici')
    const uri = goesOut ? proxyFor(new URL(url)) : undefined
    // Many proxies let only encrypted connections through as such.
    const agent = agents.get(uri) ?? (uri ? new ProxyAgent({ uri, proxyTunnel: false }) : new Agent(options))
    agents.set(uri, agent)
    return fetch(url, { ...init, dispatcher: agent })
  }
}
