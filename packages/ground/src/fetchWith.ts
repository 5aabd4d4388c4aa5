import type { Agent, RequestInit, Response } from 'undici'

/**
 * A `fetch` whose connections are made with these options. The HTTP client is large and not needed for the program
 * to start, so the first request loads it.
 */
export function fetchWith(options: Agent.Options): (url: string, init: RequestInit) => Promise<Response> {
  let agent: Agent | undefined
  return async (url, init) => {
    const { Agent, fetch } = await import('undici')
    agent ??= new Agent(options)
    return fetch(url, { ...init, dispatcher: agent })
  }
}
