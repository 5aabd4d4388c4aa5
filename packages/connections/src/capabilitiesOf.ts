import type { ConnectionCapabilities } from '@velmora/core/types'
import { connectionToolName, serverToolNames } from './toolName.ts'
import type { Connection } from './types.ts'

export const NO_CAPABILITIES: ConnectionCapabilities = { tools: [], domains: [], apps: [], directories: [] }

/** What agents with this connection may use while it works. */
export function capabilitiesOf({ key, config }: Pick<Connection, 'key' | 'config'>): ConnectionCapabilities {
  switch (config.method) {
    case 'mcp': {
      const names = serverToolNames(
        key,
        config.tools.map(({ mcpName }) => mcpName),
      )
      const allowed = config.tools.filter(({ enabled }) => enabled)
      return { ...NO_CAPABILITIES, tools: allowed.flatMap(({ mcpName }) => names.get(mcpName) ?? []) }
    }
    case 'api':
      return {
        ...NO_CAPABILITIES,
        tools: [connectionToolName(key, 'request')],
        domains: [new URL(config.baseUrl).hostname],
      }
    case 'browser':
      return { ...NO_CAPABILITIES, domains: config.domains }
    case 'desktop':
      return { ...NO_CAPABILITIES, apps: config.apps }
    case 'files':
      return { ...NO_CAPABILITIES, directories: config.directories }
    case 'manual':
      return NO_CAPABILITIES
  }
}
