export type ConnectionStatus =
  | 'requires_setup'
  | 'connected'
  | 'available_browser'
  | 'available_desktop'
  | 'unavailable'
  | 'requires_participation'

/** Only a connection in one of these adds its capabilities to the agents that hold it. */
export const USABLE_STATUSES: readonly ConnectionStatus[] = [
  'connected',
  'available_browser',
  'available_desktop',
]

/** What an agent gains with a connection. */
export interface ConnectionCapabilities {
  readonly tools: readonly string[]
  readonly domains: readonly string[]
  readonly apps: readonly string[]
  readonly directories: readonly string[]
}

/** The part of a stored connection that decides what its agents may use. */
export interface ConnectionAccess {
  readonly id: string
  readonly status: ConnectionStatus
  readonly capabilities: ConnectionCapabilities
  readonly createdAt: string
}
