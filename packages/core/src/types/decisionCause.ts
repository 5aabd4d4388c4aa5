import type { ActionClass, Target } from './action.ts'

/**
 * Why the permission policy decided as it did: the kind, and what its sentences name. Whoever adds one gives it its
 * sentence in `decisionReason`; the page words it for the user from here, never from that sentence.
 */
export type DecisionCause =
  | { readonly kind: 'automation_off' | 'own_data' | 'only_plan' | 'only_looks' }
  | { readonly kind: 'tool_not_granted'; readonly tool: string }
  /** What the action touches and the grants don't cover: refused, or asked about before its first use. */
  | { readonly kind: 'outside_grants'; readonly targets: readonly Target[] }
  /** A rule of the user's, or one that allows exactly this action of a trusted workflow. */
  | { readonly kind: 'rule'; readonly note?: string }
  | { readonly kind: 'workflow_rule' }
  /** What always holds for the class of the action. */
  | { readonly kind: 'class'; readonly class: ActionClass }
  /** The user allowed new plain texts in this folder. */
  | { readonly kind: 'new_texts'; readonly folder: string }
  /** The user allowed it for every run of the schedule. */
  | { readonly kind: 'allowed_in_runs' }
  /** A scheduled run wants the mouse and keyboard. */
  | { readonly kind: 'interrupts_user' }
  /** The step turned out to do more than the user had read. */
  | { readonly kind: 'not_all_agreed' }
  /** An earlier step causes it only now. */
  | { readonly kind: 'came_late' }
  /** The user has kept back the same text from the same site or service. */
  | { readonly kind: 'kept_back' }
  /** It leads to something else than when the user allowed it for every run of the schedule. */
  | { readonly kind: 'changed_since_allowed' }
