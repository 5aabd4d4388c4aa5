import type { Connection } from '../../../src/shared/bridge/index.ts'
import { useReload } from '../../store/useReload.ts'

/** Every connection, oldest first and kept current; null until the first answer. */
export function useConnections(): readonly Connection[] | null {
  return useReload(() => velmora.listConnections(), {
    on: event => event.type === 'connections.changed',
  }).value
}
