import type { Grants } from '../policy/rules.ts'
import type { Agent, AgentBudget } from '../types/agent.ts'
import type { TestState } from '../types/testRun.ts'

/** What the user decides about an agent. */
export type AgentFields = Omit<
  Agent,
  'id' | 'triggers' | 'enabled' | 'builtIn' | 'testTaskId' | 'testPassedAt' | 'createdAt' | 'updatedAt'
>

/** A new agent, or a change of one. What is absent keeps its value or takes its default. */
export interface AgentInput
  extends Pick<AgentFields, 'name' | 'purpose'>,
    Partial<
      Pick<
        AgentFields,
        | 'instructions'
        | 'autonomy'
        | 'alwaysAsk'
        | 'memoryScope'
        | 'outputFormat'
        | 'successCriteria'
        | 'accounts'
      >
    > {
  readonly grants?: Partial<Grants>
  readonly model?: Partial<Pick<Agent['model'], 'model' | 'effort'>>
  readonly budget?: Partial<AgentBudget>
  readonly notifications?: Partial<Agent['notifications']>
  readonly delegation?: Partial<Agent['delegation']>
}

export interface AgentView extends Agent {
  readonly test: TestState
}

/** A specialist that the model proposed, cut down to what its job needs. Nothing of it is stored yet. */
export interface AgentDraft {
  readonly input: AgentInput
  /** One sentence for each thing that was cut. */
  readonly notes: readonly string[]
  readonly suggestedSchedule: {
    readonly cron: string
    readonly prompt: string
    readonly description: string
  } | null
}
