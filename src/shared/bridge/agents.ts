import type { AgentDraft, AgentInput, AgentView, MemoryEntry } from '@velmora/core/types'
import type { TaskView } from './tasks.ts'

export interface AgentMethods {
  /** The built-in agent first, the others by name. */
  listAgents(): Promise<readonly AgentView[]>
  createAgent(input: AgentInput): Promise<AgentView>
  updateAgent(agentId: string, input: AgentInput): Promise<AgentView>
  deleteAgent(agentId: string): Promise<void>
  testAgent(agentId: string, request: string): Promise<TaskView>
  setAgentEnabled(agentId: string, enabled: boolean): Promise<AgentView>
  draftAgent(description: string): Promise<AgentDraft>
  /** Newest first; null lists the shared memory. */
  listMemories(agentId: string | null): Promise<readonly MemoryEntry[]>
  deleteMemory(memoryId: string): Promise<void>
  shareMemory(memoryId: string): Promise<MemoryEntry>
}
