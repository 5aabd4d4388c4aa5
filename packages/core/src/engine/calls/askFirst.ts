import { ApprovalService } from '../../approvals/ApprovalService.ts'
import { previewFor } from '../../approvals/preview.ts'
import { targetsOutsideGrants } from '../../policy/grants.ts'
import type { Foresight } from '../../tools/contract.ts'
import { asForeseen } from '../../tools/describeAction.ts'
import type { Target } from '../../types/action.ts'
import type { AlikeStep, Approval, OpenedTarget } from '../../types/approval.ts'
import type { ToolCall } from '../../types/toolCall.ts'
import { decideApproval } from '../answers.ts'
import type { EngineContext } from '../EngineContext.ts'
import { ancestorFirstUse } from '../effectiveGrants.ts'
import { wordsWith } from '../lastWords.ts'
import { suspend } from '../lifecycle.ts'
import { opensNoPlace } from '../ownPlace.ts'
import { feedsPrograms } from '../runPermissions.ts'
import { rejected } from './callEndings.ts'
import { settleCall } from './finishCall.ts'
import type { Places } from './foreseeCall.ts'
import type { JudgedCall } from './judgeCall.ts'
import { showWhereLinksLead } from './linkedPaths.ts'
import { offeredFolder } from './offeredFolder.ts'
import { isPrivate } from './sharedFolder.ts'
import { withdrawApproval } from './withdrawApproval.ts'

/**
 * Holds a call until the user has approved exactly this action, when the policy asks or when the same action was
 * interrupted before and may have happened already. With `foresee` the tool first has to look ahead, and `ask` follows.
 */
export function askFirst(
  engine: EngineContext,
  judged: JudgedCall,
): 'approved' | 'done' | 'suspended' | 'foresee' {
  const { call, action, decision, provider } = judged
  const approval = call.approvalId === null ? null : engine.store.getApproval(call.approvalId)
  const isForThis = approval?.action.digest === action.digest
  // Also when a rule or a grant that came later would allow it.
  if (isForThis && approval.state === 'rejected') {
    settleCall(engine, call, rejected(approval.note))
    return 'done'
  }
  const twin = uncertainTwin(engine, judged)
  if (decision.effect === 'allow' && !twin) {
    withdrawApproval(engine, call)
    return 'approved'
  }
  if (ApprovalService.authorises(approval, call.id, action)) return 'approved'
  if (isForThis && approval.state === 'pending') return wait(engine, judged)
  const isPlace = action.targets.some(({ kind }) => kind === 'path')
  return provider.foresee || isPlace ? 'foresee' : ask(engine, judged, { possible: true })
}

type Possible = Extract<Foresight, { readonly possible: true }>

interface Beside {
  readonly places?: Places
  readonly alike?: readonly AlikeStep[]
}

/** Asks the user, who reads what the tool saw when it looked ahead. */
export function ask(
  engine: EngineContext,
  judged: JudgedCall,
  seen: Possible,
  beside: Beside = {},
): 'suspended' {
  const action = asForeseen(judged.action, seen.action)
  const foreseen = { ...judged, action }
  const approval = requestApproval(engine, foreseen, seen, beside)
  engine.emit({ type: 'approval.updated', approval })
  // The request stands without it.
  showWhereLinksLead(engine, approval).catch(() => {})
  return wait(engine, foreseen)
}

/** Records the answer that the user has given already, when they were asked about an earlier step. */
export function noteApproved(
  engine: EngineContext,
  judged: JudgedCall,
  seen: Possible,
  places: Places,
): void {
  const action = asForeseen(judged.action, seen.action)
  const { id } = requestApproval(engine, { ...judged, action }, seen, { places })
  decideApproval(engine, id, 'approve', { kind: 'local' }, {})
}

function wait(engine: EngineContext, { task, action }: JudgedCall): 'suspended' {
  suspend(engine, task.id, 'awaiting_approval', `Waiting for your approval: ${action.summary}`)
  return 'suspended'
}

function requestApproval(
  engine: EngineContext,
  judged: JudgedCall,
  { details = [], picture }: Possible,
  { places = new Map(), alike = [] }: Beside,
): Approval {
  const { task, call, tool, action, decision } = judged
  const maybeDone = uncertainTwin(engine, judged) !== undefined
  withdrawApproval(engine, call)
  if (picture) engine.foreseenPictures.set(call.id, { taskId: task.id, picture })
  const targets = grantTargets(engine, judged)
  const feeds = feedsPrograms(engine, action)
  const notes = feeds ? [...details, { label: 'Note', value: FEEDS_PROGRAMS }] : details
  const approval = engine.approvals.request({
    taskId: task.id,
    toolCallId: call.id,
    // Whoever holds the user's phone may let a task read a letter, but no keys, and write a note, but nothing to run.
    action:
      feeds || targets.some(({ kind, value }) => kind === 'path' && isPrivate(value))
        ? { ...action, consequential: true }
        : action,
    preview: previewFor(judged, engine.redactor, maybeDone, notes),
    cause: decision.cause,
    said: wordsWith(engine, call),
    details: notes,
    pictured: picture !== undefined,
    grantTargets: targets.map(target => openedTarget(target, places)),
    folder: offeredFolder(engine, judged, targets),
    alike,
    lapses: tool.lapses,
    ttlMs: engine.options.approvalTtlMs,
  })
  engine.updateCall(call.id, { action, state: 'awaiting_approval', approvalId: approval.id })
  engine.event(task.id, 'approval.requested', {
    approvalId: approval.id,
    toolCallId: call.id,
    summary: action.summary,
    class: action.class,
    reason: decision.reason,
  })
  return approval
}

function openedTarget(target: Target, places: Places): OpenedTarget {
  const is = places.get(target.value)
  return is ? { ...target, is } : target
}

const FEEDS_PROGRAMS =
  'Runs of a schedule start a program there without asking, and it could follow what is written.'

/** What approving a first use adds to the grants. */
function grantTargets(engine: EngineContext, { task, grants, action, decision }: JudgedCall): Target[] {
  if (opensNoPlace(action)) return []
  if (decision.layer === 'grant') return targetsOutsideGrants(action.targets, grants)
  if (decision.layer === 'parent') return ancestorFirstUse(engine, task, action.targets)
  return []
}

/** A call of the same delegation tree that was cut off in exactly this action. */
export function uncertainTwin(
  engine: EngineContext,
  { task, call, tool, action }: JudgedCall,
): ToolCall | undefined {
  if (tool.readOnly) return undefined
  return engine.store
    .findToolCallsByState(['uncertain'], task.rootId)
    .find(other => other.id !== call.id && other.action?.digest === action.digest)
}
