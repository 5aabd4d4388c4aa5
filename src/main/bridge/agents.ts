import { type AgentService, type ModelProvider, type SqliteStore, shareMemory } from '@velmora/core'
import { AGENT_LIMITS, REQUEST_LIMIT } from '@velmora/core/types'
import { bool, entityId, InvalidInput, str } from '@velmora/ground/validate'
import type { AgentMethods } from '../../shared/bridge/index.ts'
import { parseAgentInput } from './agentInput.ts'
import { agentId } from './ids.ts'
import type { Handlers } from './registerIpc.ts'
import { taskView } from './views.ts'

interface AgentServices {
  readonly agents: AgentService
  readonly store: SqliteStore
  /** The built-in operator's, which also drafts. */
  readonly model: () => ModelProvider
  readonly agentsChanged: () => void
}

export function agentMethods({ agents, store, model, agentsChanged }: AgentServices): Handlers<AgentMethods> {
  const changed = <T>(result: T): T => {
    agentsChanged()
    return result
  }
  return {
    listAgents: () => agents.list(),
    createAgent: input => changed(agents.create(parseAgentInput(input))),
    updateAgent: (id, input) => changed(agents.update(agentId(id), parseAgentInput(input))),
    deleteAgent: id => changed(agents.remove(agentId(id))),
    testAgent: (id, request) => {
      const task = agents.testRun(agentId(id), str(request, 'The test request', { max: REQUEST_LIMIT }))
      return changed(taskView(task))
    },
    setAgentEnabled: (id, enabled) => changed(agents.setEnabled(agentId(id), bool(enabled, 'Enabled'))),
    draftAgent: description => {
      const job = str(description, 'The description', { max: AGENT_LIMITS.description })
      const drafter = model()
      const readiness = drafter.ready()
      if (!readiness.ok)
        throw new InvalidInput(
          `Drafting from a description needs the model. ${readiness.plain ?? readiness.reason} You can also fill in the form yourself.`,
        )
      return agents.draft(job, drafter)
    },
    listMemories: id => store.listMemories({ agentId: id === null ? null : agentId(id), limit: 500 }),
    deleteMemory: id => store.deleteMemory(memoryId(id)),
    shareMemory: id => shareMemory(store, memoryId(id)),
  }
}

function memoryId(value: unknown): string {
  return entityId(value, 'Memory id')
}
