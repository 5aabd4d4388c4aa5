import type { ActionClass, TargetKind } from '../types/action.ts'
import type { DecisionCause } from '../types/decisionCause.ts'
import type { TaskOrigin } from '../types/task.ts'

/** What an agent, or a task of it, may use. */
export interface Grants {
  /** Globs over tool names. */
  readonly tools: readonly string[]
  /** Globs over program names. */
  readonly apps: readonly string[]
  /** Absolute folders, or single files that an approved first use added. */
  readonly directories: readonly string[]
  /** "*", "*." and a domain for its subdomains, or a host. */
  readonly domains: readonly string[]
  /** Folders in which new plain texts need no question. */
  readonly newTextsIn?: readonly string[]
  /** What happens outside the lists: `open` asks first, `strict` refuses. */
  readonly scope: 'open' | 'strict'
}

export type PolicyEffect = 'allow' | 'ask' | 'deny'

export interface TargetPattern {
  readonly kind: TargetKind
  readonly pattern: string
}

/** A stored rule. Every absent or empty list is no condition. */
export interface PolicyRule {
  readonly id: string
  readonly createdAt: string
  readonly effect: PolicyEffect
  /** `workflow` marks a rule that may pre-authorise an exact action of a trusted task, `user` one that the user made. */
  readonly source?: 'workflow' | 'user'
  readonly note?: string
  readonly expiresAt?: string
  readonly agentIds?: readonly string[]
  readonly origins?: readonly TaskOrigin['kind'][]
  readonly deviceIds?: readonly string[]
  readonly taskId?: string
  readonly tools?: readonly string[]
  readonly classes?: readonly ActionClass[]
  readonly targets?: readonly TargetPattern[]
}

export type PolicyLayer =
  'kill-switch' | 'grant' | 'autonomy' | 'rule' | 'always-ask' | 'default' | 'parent' | 'unattended'

export interface PolicyDecision {
  readonly effect: PolicyEffect
  readonly layer: PolicyLayer
  readonly ruleId?: string
  /** Whether the action's class always asks for this agent, whichever layer decided. */
  readonly alwaysAsk: boolean
  /** One sentence, made of `cause`. The model reads it when denied. */
  readonly reason: string
  /** Absent in records of earlier versions. */
  readonly cause?: DecisionCause
}
