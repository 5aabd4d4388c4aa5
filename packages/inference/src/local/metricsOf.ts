import type { LocalEndpoint } from '@velmora/core/types'

type Server = Pick<LocalEndpoint, 'baseUrl' | 'apiKey'>

/** What a model's server has counted, one line for each figure, unless it doesn't answer now. */
export async function metricsOf(server: Server, signal: AbortSignal): Promise<string | undefined> {
  try {
    const headers = { authorization: `Bearer ${server.apiKey}` }
    const response = await fetch(addressOf(server, '/metrics'), { headers, signal })
    const text = await response.text()
    return response.ok ? text : undefined
  } catch {
    return undefined
  }
}

/** Only its chat has the version in its address. */
export function addressOf({ baseUrl }: Pick<Server, 'baseUrl'>, path: string): string {
  return `${baseUrl.replace(/\/v1\/*$/, '')}${path}`
}
