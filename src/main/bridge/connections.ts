import type { Connection, ConnectionService } from '@velmora/connections'
import { CONNECTION_LIMITS } from '@velmora/connections/types'
import { bool, entityId, InvalidInput, record2, str, whenSent } from '@velmora/ground/validate'
import type { AppWindow, Platform } from '@velmora/platform'
import type { ConnectionMethods, ToolChoice } from '../../shared/bridge/index.ts'
import { parseConnectionConfig, parseSecret, parseSecretVariables } from './connectionInput.ts'
import type { Handlers } from './registerIpc.ts'

interface ConnectionServices {
  readonly connections: ConnectionService
  readonly platform: Pick<Platform, 'dialogs'>
  readonly mainWindow: () => AppWindow | undefined
  readonly connectionsChanged: () => void
  readonly agentsChanged: () => void
}

/** The apps and services that the user connects. */
export function connectionMethods(services: ConnectionServices): Handlers<ConnectionMethods> {
  const { connections, platform, mainWindow, connectionsChanged, agentsChanged } = services
  const changed = async <T>(change: Promise<T>): Promise<T> => {
    const result = await change
    connectionsChanged()
    return result
  }
  const changedOne = async (change: Promise<Connection>) => shown(await changed(change))
  return {
    planConnection: service => {
      const plan = connections.plan(serviceName(service))
      return { ...plan, existing: plan.existing.map(shown) }
    },
    listConnections: () => connections.list().map(shown),
    createConnection: input => {
      const fields = record2(input, 'The connection', FIELDS)
      const secret = optionalSecret(fields.secret)
      return changedOne(
        connections.create({
          service: serviceName(fields.service),
          config: parseConnectionConfig(fields.config),
          ...(secret && { secret }),
          ...(fields.secretVariables !== undefined && {
            secretVariables: parseSecretVariables(fields.secretVariables),
          }),
        }),
      )
    },
    updateConnection: (id, patch) => {
      const change = whenSent(record2(patch, 'The change', FIELDS), {
        service: serviceName,
        config: parseConnectionConfig,
        secret: optionalSecret,
        secretVariables: parseSecretVariables,
      })
      return changedOne(connections.update(connectionId(id), change))
    },
    testConnection: id => changedOne(connections.test(connectionId(id))),
    setConnectionTools: (id, choices) => {
      const checked = toolChoices(choices)
      return changedOne(connections.setMcpTools(connectionId(id), checked))
    },
    deleteConnection: async id => {
      await changed(connections.remove(connectionId(id)))
      agentsChanged()
    },
    chooseProgram: () => {
      const title = 'Choose the MCP server program you installed'
      const extensions = process.platform === 'win32' ? ['exe', 'cmd', 'bat'] : []
      return platform.dialogs.pickFile({ title, filter: { name: 'Programs', extensions } }, mainWindow())
    },
  }
}

/** What tools take can be long, and the page only tells how long it is. */
function shown(connection: Connection): Connection {
  const { config } = connection
  if (config.method !== 'mcp') return connection
  const tools = config.tools.map(({ inputSchema, ...tool }) => {
    const { mcpName: name, description } = tool
    return { ...tool, toldChars: JSON.stringify({ name, description, inputSchema }).length }
  })
  return { ...connection, config: { ...config, tools } }
}

const FIELDS = ['service', 'config', 'secret', 'secretVariables'] as const
const MAX_CHOICES = 200

function connectionId(value: unknown): string {
  return entityId(value, 'Connection id')
}

function serviceName(value: unknown): string {
  return str(value, 'The service', { max: CONNECTION_LIMITS.service })
}

/** Null when the token is to be removed, or when there is none. */
function optionalSecret(value: unknown): string | null {
  return value === undefined || value === null || value === '' ? null : parseSecret(value)
}

function toolChoices(value: unknown): readonly ToolChoice[] {
  if (!Array.isArray(value) || value.length > MAX_CHOICES)
    throw new InvalidInput('The tool choices must be a list.')
  return value.map(item => {
    const { mcpName, enabled, readOnly } = record2(item, 'A tool choice', ['mcpName', 'enabled', 'readOnly'])
    return {
      mcpName: str(mcpName, 'The tool name', { max: 128 }),
      enabled: bool(enabled, 'Enabled'),
      readOnly: bool(readOnly, 'Only reads'),
    }
  })
}
