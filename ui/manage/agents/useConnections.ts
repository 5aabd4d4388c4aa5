import type { ConnectionAccess } from '@velmora/core/types'

/** What the pages about agents show of a connection. */
export interface AgentConnection extends Pick<ConnectionAccess, 'id' | 'status'> {
  readonly service: string
  readonly detail: string
}

const NONE: readonly AgentConnection[] = []

/** The connections that agents can be given, oldest first. */
export function useConnections(): readonly AgentConnection[] {
  return NONE
}
