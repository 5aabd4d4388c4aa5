import { type AgentView, DEFAULT_AGENT_ID } from '@velmora/core/types'
import { useReload } from './useReload.ts'

/** Every agent, kept current; null until the first answer. */
export function useAgents(): readonly AgentView[] | null {
  return useReload(() => velmora.listAgents(), {
    // A specialist's test run changes whether it can be turned on.
    on: event =>
      event.type === 'agents.changed' ||
      (event.type === 'task.updated' && event.task.agentId !== DEFAULT_AGENT_ID),
    delayMs: 200,
  }).value
}

export function enabledAgents(agents: readonly AgentView[] | null): readonly AgentView[] {
  return agents?.filter(agent => agent.enabled) ?? []
}
