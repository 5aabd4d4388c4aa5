import { type AgentInput, type AgentView, NEW_SPECIALIST } from '@velmora/core/types'

/** Where a specialist begins that the user fills in by hand, with no more than every draft of a model has, too. */
export const BLANK_AGENT: AgentInput = {
  name: '',
  purpose: '',
  instructions: '',
  grants: { tools: ['task_*'], apps: [], directories: [], domains: [], scope: NEW_SPECIALIST.scope },
  autonomy: NEW_SPECIALIST.autonomy,
  memoryScope: NEW_SPECIALIST.memoryScope,
}

/** What the form changes of an agent. */
export function agentInput(agent: AgentView): AgentInput {
  const { name, purpose, instructions, grants, autonomy, alwaysAsk, memoryScope, budget } = agent
  const { notifications, outputFormat, successCriteria, delegation, accounts } = agent
  const { model, effort } = agent.model
  return {
    name,
    purpose,
    instructions,
    grants,
    autonomy,
    alwaysAsk,
    memoryScope,
    model: { model, effort },
    budget,
    notifications,
    outputFormat,
    successCriteria,
    delegation,
    accounts,
  }
}
