import {
  type Connection,
  type ConnectionMethod,
  type ConnectionOption,
  needsToken,
} from '../../../src/shared/bridge/index.ts'
import type { StatusInfo } from '../../text/index.ts'

export const CONNECTION_STATUS_LABELS: Readonly<Record<ConnectionOption['status'], StatusInfo>> = {
  connected: { label: 'Connected', tone: 'ok', lit: true },
  available_browser: { label: 'Available through browser', tone: 'ok' },
  available_desktop: { label: 'Available through desktop', tone: 'ok' },
  requires_setup: { label: 'Requires setup', tone: 'attention' },
  requires_participation: { label: 'Requires your participation', tone: 'idle' },
  unsupported: { label: 'Unsupported', tone: 'idle', hollow: true },
  unavailable: { label: 'Temporarily unavailable', tone: 'danger' },
}

/** How a connection reaches its service. */
export function methodLabel(connection: Pick<Connection, 'config'>): string {
  const { method } = connection.config
  return method === 'api' && !needsToken(connection) ? 'API' : CONNECTION_METHOD_LABELS[method]
}

const CONNECTION_METHOD_LABELS: Readonly<Record<ConnectionMethod, string>> = {
  mcp: 'MCP server',
  api: 'API with a token',
  browser: 'Web browser',
  desktop: 'Desktop app',
  files: 'Folder',
  manual: 'A step you do',
}
