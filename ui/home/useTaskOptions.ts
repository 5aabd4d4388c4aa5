import { type AgentView, DEFAULT_AGENT_ID, DEFAULT_TASK_BUDGET } from '@velmora/core/types'
import type { PageAutonomy } from '../../src/shared/bridge/index.ts'
import { useDraft } from '../store/drafts.ts'
import { enabledAgents, useAgents } from '../store/useAgents.ts'
import { useAppStore } from '../store/useAppStore.ts'

export interface TaskOptions {
  /** As the requests that create and preview a task take them. */
  readonly request: {
    readonly autonomy: PageAutonomy
    readonly budgetUsd: number
    readonly agentId?: string
  }
  readonly agentId: string
  /** The agents to choose from. */
  readonly agents: readonly AgentView[]
  /** Something differs from what tasks usually get. */
  readonly changed: boolean
  setAutonomy(autonomy: PageAutonomy): void
  setBudget(usd: number): void
  setAgent(agentId: string): void
  reset(): void
}

/** How the next task will run: the settings' defaults, until the user chooses otherwise for this one. */
export function useTaskOptions(): TaskOptions {
  const { settings } = useAppStore()
  const usualAutonomy = settings?.defaultAutonomy ?? 'guided'
  const usualBudget = settings?.taskBudgetUsd ?? DEFAULT_TASK_BUDGET.maxCostUsd
  const [autonomy, setAutonomy] = useFollowing('home/autonomy', usualAutonomy)
  const [budgetUsd, setBudget] = useFollowing('home/budget', usualBudget)

  const agents = enabledAgents(useAgents())
  const [chosen, setAgent] = useDraft<string>('home/agent', DEFAULT_AGENT_ID)
  const agentId = agents.some(({ id }) => id === chosen) ? chosen : DEFAULT_AGENT_ID
  const specialist = agentId !== DEFAULT_AGENT_ID
  return {
    request: { autonomy, budgetUsd, ...(specialist && { agentId }) },
    agentId,
    agents,
    changed: specialist || autonomy !== usualAutonomy || Math.abs(budgetUsd - usualBudget) > 1e-9,
    setAutonomy,
    setBudget,
    setAgent,
    reset: () => {
      setAutonomy(usualAutonomy)
      setBudget(usualBudget)
      setAgent(DEFAULT_AGENT_ID)
    },
  }
}

/** A choice that a change of its source replaces. */
function useFollowing<T>(place: string, source: T) {
  const [{ followed, value }, write] = useDraft(place, { followed: source, value: source })
  return [
    followed === source ? value : source,
    (chosen: T) => write({ followed: source, value: chosen }),
  ] as const
}
