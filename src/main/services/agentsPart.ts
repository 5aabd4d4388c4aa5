import { AgentService } from '@velmora/core'
import { agentMethods } from '../bridge/agents.ts'
import type { ServicePart } from './ServicePart.ts'
import type { Core } from './Services.ts'

/** The specialists beside the built-in operator. */
export function agentsPart(core: Core): ServicePart {
  const agents = new AgentService(core)
  return {
    name: 'agents',
    service: agents,
    bridge: ({ settings, window }) =>
      agentMethods({
        agents,
        store: core.store,
        model: () => core.modelFor(settings.operator()),
        agentsChanged: () => window.send({ type: 'agents.changed' }),
      }),
  }
}
