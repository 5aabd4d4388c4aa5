import { UserError } from '@velmora/ground'
import type { SqliteStore } from '../../../store/SqliteStore.ts'
import type { MemoryEntry } from './MemoryEntry.ts'

/** Moves an agent's memory to the shared ones, where every agent with access to those can read it. */
export function shareMemory(store: SqliteStore, id: string): MemoryEntry {
  const memory = store.getMemory(id)
  if (!memory) throw new UserError('That memory no longer exists.')
  if (memory.agentId === null) return memory
  return store.updateMemory(id, { agentId: null, promotedFrom: memory.agentId })
}
