/** One note that agents keep between tasks. */
export interface MemoryEntry {
  readonly id: string
  /** Null for what all agents with shared memory can read. */
  readonly agentId: string | null
  readonly text: string
  /** The task in which it was saved. */
  readonly sourceTaskId: string
  readonly createdAt: string
  /** The agent that owned it before the user shared it. */
  readonly promotedFrom?: string
}

export const MEMORY_MAX_CHARS = 1000
/** For one agent's own memory, and for the shared one. */
export const MEMORY_MAX_ENTRIES = 500
