import type { Action, Leaving, Target } from './action.ts'
import type { DecisionCause } from './decisionCause.ts'

export type ApprovalState = 'pending' | 'approved' | 'rejected' | 'expired' | 'superseded'

/** Who decided: the user at this computer, or one at a paired device. */
export type Decider =
  | { readonly kind: 'local' }
  | { readonly kind: 'remote'; readonly deviceId: string; readonly stepUp?: boolean }

/** What a step would do beyond its own input, such as a form's field and what was entered there. */
export interface ApprovalDetail {
  readonly label: string
  readonly value: string
  /** The user's answer holds for all that goes that way in this conversation. */
  readonly leaves?: Leaving
  /** Few need it before they decide: of many lines, only the first are shown at once. */
  readonly folds?: true
}

/** Something that an approval opens beyond its own step. */
export interface OpenedTarget extends Target {
  /** What lies at a path. Absent where nobody could look before the user was asked. */
  readonly is?: 'file' | 'folder'
}

/** A folder that can be allowed in place of a single file. */
export interface OfferedFolder extends Target {
  /** Allowing it also lets the agent create plain texts there without a question. */
  readonly forNewTexts?: true
}

/** A later step of the same turn, about which the user would read the same as about the one that asks. */
export interface AlikeStep {
  readonly toolCallId: string
  /** Of its action. */
  readonly digest: string
  /** What it changes, and the version of that. */
  readonly value: string
  readonly version: string
}

export interface Approval {
  readonly id: string
  readonly taskId: string
  readonly toolCallId: string
  /** Its `digest` binds the decision to exactly this action. */
  readonly action: Action
  readonly preview: string
  /** Why the user is asked. Absent in records of earlier versions, whose preview says it. */
  readonly cause?: DecisionCause
  /** What the agent said with the step: its own words, which nobody has checked. */
  readonly said?: string
  /** What the tool saw when it looked ahead. */
  readonly details?: readonly ApprovalDetail[]
  /** The tool also gave a picture, which lasts as long as this process. */
  readonly pictured?: true
  /** Targets that approving adds to the grants. */
  readonly grantTargets: readonly OpenedTarget[]
  readonly folder?: OfferedFolder
  /** What the user can approve with it. */
  readonly alike?: readonly AlikeStep[]
  /** They did. */
  readonly isForAlike?: true
  /** It is about what an earlier call causes only now. */
  readonly late?: {
    /** The own approval of the call that it came before still counts. */
    readonly ownApprovalId: string | null
    /** The task has said its last words. */
    readonly isLast?: true
  }
  /** What it is about is gone once Velmora ends. */
  readonly lapses?: true
  readonly state: ApprovalState
  readonly requestedAt: string
  readonly expiresAt: string
  readonly decidedAt: string | null
  readonly decidedBy: Decider | null
  readonly note: string | null
}
