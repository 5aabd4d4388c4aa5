import type { Grants } from '../policy/rules.ts'
import type { ActionClass } from './action.ts'
import type { ClaudeModelId } from './claudeModels.ts'
import { DEFAULT_TASK_BUDGET } from './task.ts'

export const AUTONOMIES = ['suggest', 'guided', 'trusted'] as const
export type Autonomy = (typeof AUTONOMIES)[number]

export const EFFORTS = ['low', 'medium', 'high', 'xhigh', 'max'] as const
export type Effort = (typeof EFFORTS)[number]

export const MEMORY_SCOPES = ['private', 'shared_read', 'shared_write'] as const
export type MemoryScope = (typeof MEMORY_SCOPES)[number]

export const DEFAULT_AGENT_ID = 'operator'
export const DEFAULT_MODEL: ClaudeModelId = 'claude-opus-5-5'

export interface AgentBudget {
  readonly perRunUsd: number
  readonly perDayUsd: number
  readonly maxSteps: number
  readonly maxDurationMs: number
}

export interface Agent {
  readonly id: string
  readonly name: string
  readonly purpose: string
  readonly instructions: string
  readonly grants: Grants
  /** Ids of the connections this agent may use. */
  readonly accounts: readonly string[]
  readonly memoryScope: MemoryScope
  readonly triggers: readonly { readonly kind: 'manual' }[]
  readonly model: { readonly provider: 'anthropic'; readonly model: string; readonly effort: Effort }
  readonly budget: AgentBudget
  readonly autonomy: Autonomy
  /** Action classes that this agent always asks for, besides the fixed ones. */
  readonly alwaysAsk: readonly ActionClass[]
  readonly notifications: {
    readonly onComplete: boolean
    readonly onApproval: boolean
    readonly onFailure: boolean
  }
  readonly outputFormat: string
  readonly successCriteria: readonly string[]
  readonly delegation: { readonly canDelegateTo: readonly string[]; readonly maxDepth: number }
  readonly enabled: boolean
  readonly builtIn: boolean
  /** The test run of a specialist; the built-in agent has neither field. */
  readonly testTaskId?: string | null
  readonly testPassedAt?: string | null
  readonly createdAt: string
  readonly updatedAt: string
}

/** What a specialist has until the user decides otherwise. */
export const NEW_SPECIALIST = {
  scope: 'strict',
  autonomy: 'guided',
  memoryScope: 'private',
  effort: 'medium',
  budget: { perRunUsd: 0.5, perDayUsd: 2, maxSteps: 40, maxDurationMs: 1_200_000 },
  notifications: { onComplete: true, onApproval: true, onFailure: true },
} as const satisfies Pick<Agent, 'autonomy' | 'memoryScope' | 'budget' | 'notifications'> &
  Pick<Grants, 'scope'> &
  Pick<Agent['model'], 'effort'>

export function createDefaultOperatorAgent(nowIso: string): Agent {
  return {
    id: DEFAULT_AGENT_ID,
    name: 'Velmora',
    purpose: 'General-purpose operator for anything you ask on this computer.',
    instructions: '',
    grants: { tools: ['*'], apps: [], directories: [], domains: [], scope: 'open' },
    accounts: [],
    memoryScope: 'private',
    triggers: [{ kind: 'manual' }],
    model: { provider: 'anthropic', model: DEFAULT_MODEL, effort: 'medium' },
    budget: {
      perRunUsd: DEFAULT_TASK_BUDGET.maxCostUsd,
      perDayUsd: 10,
      maxSteps: DEFAULT_TASK_BUDGET.maxSteps,
      maxDurationMs: DEFAULT_TASK_BUDGET.maxDurationMs,
    },
    autonomy: 'guided',
    alwaysAsk: [],
    notifications: { onComplete: true, onApproval: true, onFailure: true },
    outputFormat: '',
    successCriteria: [],
    delegation: { canDelegateTo: [], maxDepth: 2 },
    enabled: true,
    builtIn: true,
    createdAt: nowIso,
    updatedAt: nowIso,
  }
}
