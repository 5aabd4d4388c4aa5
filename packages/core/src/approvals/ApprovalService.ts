import { newId } from '@velmora/ground'
import { type Clock, systemClock } from '@velmora/ground/clock'
import type { SqliteStore } from '../store/SqliteStore.ts'
import type { Action } from '../types/action.ts'
import type {
  AlikeStep,
  Approval,
  ApprovalDetail,
  Decider,
  OfferedFolder,
  OpenedTarget,
} from '../types/approval.ts'
import type { DecisionCause } from '../types/decisionCause.ts'
import { NOTE_LIMIT } from '../types/limits.ts'

export const DEFAULT_APPROVAL_TTL_MS = 24 * 60 * 60 * 1000

export interface ApprovalRequest {
  readonly taskId: string
  readonly toolCallId: string
  readonly action: Action
  /** What the user reads before deciding. */
  readonly preview: string
  readonly cause?: DecisionCause | undefined
  readonly said?: string | undefined
  readonly details?: readonly ApprovalDetail[]
  readonly pictured?: boolean
  /** Targets that approving adds to the grants. */
  readonly grantTargets?: readonly OpenedTarget[]
  readonly folder?: OfferedFolder | undefined
  readonly alike?: readonly AlikeStep[]
  readonly late?: Approval['late']
  readonly lapses?: Approval['lapses']
  readonly ttlMs?: number
}

export type ApprovalErrorCode = 'not_found' | 'not_pending' | 'expired' | 'step_up_required'

export class ApprovalError extends Error {
  readonly code: ApprovalErrorCode

  constructor(code: ApprovalErrorCode, message: string) {
    super(message)
    this.name = 'ApprovalError'
    this.code = code
  }
}

type ApprovalStore = Pick<SqliteStore, 'insertApproval' | 'updateApproval' | 'getApproval' | 'listApprovals'>

/** Creates, decides and expires approvals. What follows from a decision is the engine's business. */
export class ApprovalService {
  readonly #store: ApprovalStore
  readonly #clock: Clock

  constructor(store: ApprovalStore, clock: Clock = systemClock) {
    this.#store = store
    this.#clock = clock
  }

  /** Whether the approval permits this call to do exactly this action. */
  static authorises(approval: Approval | null | undefined, toolCallId: string, action: Action): boolean {
    return (
      approval?.state === 'approved' &&
      approval.toolCallId === toolCallId &&
      approval.action.digest === action.digest
    )
  }

  /** Asks anew: an earlier request for the same call that is still open counts no more. */
  request(request: ApprovalRequest): Approval {
    const {
      taskId,
      toolCallId,
      action,
      preview,
      cause,
      said,
      details = [],
      pictured,
      grantTargets = [],
      folder,
      alike = [],
      late,
      lapses,
      ttlMs = DEFAULT_APPROVAL_TTL_MS,
    } = request
    const now = this.#clock.now()
    for (const earlier of this.#store.listApprovals({ states: ['pending'], taskId })) {
      if (earlier.toolCallId === toolCallId) this.#store.updateApproval(earlier.id, { state: 'superseded' })
    }
    const approval: Approval = {
      id: newId('apr'),
      taskId,
      toolCallId,
      action,
      preview,
      ...(cause && { cause }),
      ...(said && { said }),
      ...(details.length > 0 && { details }),
      ...(pictured && { pictured }),
      grantTargets,
      ...(folder && { folder }),
      ...(alike.length > 0 && { alike }),
      ...(late && { late }),
      ...(lapses && { lapses }),
      state: 'pending',
      requestedAt: now.toISOString(),
      expiresAt: new Date(now.getTime() + ttlMs).toISOString(),
      decidedAt: null,
      decidedBy: null,
      note: null,
    }
    this.#store.insertApproval(approval)
    return approval
  }

  decide(approvalId: string, decision: 'approve' | 'reject', decider: Decider, note = ''): Approval {
    const approval = this.#store.getApproval(approvalId)
    if (!approval) throw new ApprovalError('not_found', 'Approval not found.')
    if (approval.state !== 'pending') {
      throw new ApprovalError('not_pending', `Approval is already ${approval.state}.`)
    }
    const now = this.#clock.now().toISOString()
    if (approval.expiresAt <= now) {
      this.#store.updateApproval(approvalId, { state: 'expired' })
      throw new ApprovalError('expired', 'Approval has expired.')
    }
    const needsStepUp = decision === 'approve' && decider.kind === 'remote' && approval.action.consequential
    if (needsStepUp && !decider.stepUp) {
      throw new ApprovalError(
        'step_up_required',
        'Approving this action from another device needs step-up verification.',
      )
    }
    return this.#store.updateApproval(approvalId, {
      state: decision === 'approve' ? 'approved' : 'rejected',
      decidedAt: now,
      decidedBy: decider,
      note: note.trim().slice(0, NOTE_LIMIT) || null,
    })
  }

  /** Expires what is due, and gives it. */
  expireDue(): Approval[] {
    const now = this.#clock.now().toISOString()
    return this.#store
      .listApprovals({ states: ['pending'] })
      .filter(approval => approval.expiresAt <= now)
      .map(approval => this.#store.updateApproval(approval.id, { state: 'expired' }))
  }
}
