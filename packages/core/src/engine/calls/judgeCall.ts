import { messageOf } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import type { Sending } from '../../leaving/ReadTexts.ts'
import { FOREGROUND_RESOURCE } from '../../locks/foregroundResource.ts'
import { decidedAnew } from '../../policy/decisionReason.ts'
import { evaluatePolicy, stricter } from '../../policy/evaluatePolicy.ts'
import type { Grants, PolicyDecision } from '../../policy/rules.ts'
import type { ToolDescriptor, ToolInput, ToolProvider } from '../../tools/contract.ts'
import { asForeseen, describeAction } from '../../tools/describeAction.ts'
import type { Action } from '../../types/action.ts'
import type { Agent } from '../../types/agent.ts'
import type { Approval } from '../../types/approval.ts'
import type { StepPermission } from '../../types/runPermission.ts'
import type { Task } from '../../types/task.ts'
import type { ToolCall } from '../../types/toolCall.ts'
import { isAutomationEnabled } from '../automation.ts'
import type { EngineContext } from '../EngineContext.ts'
import { effectiveGrants, holdsConnectionOf } from '../effectiveGrants.ts'
import { chain, rootOrigin } from '../family.ts'
import { withOwnPlace } from '../ownPlace.ts'
import { asPermitted, permissionFor, runPermissions } from '../runPermissions.ts'
import { type CallEnding, denied, invalidInput, unavailable, unclassified } from './callEndings.ts'
import { carriedBy } from './carriedBy.ts'
import { settleCall } from './finishCall.ts'

/** A call that the policy lets run, perhaps after the user's approval. */
export interface JudgedCall {
  readonly task: Task
  readonly agent: Agent
  readonly call: ToolCall
  readonly tool: ToolDescriptor
  readonly provider: ToolProvider
  readonly input: ToolInput
  readonly grants: Grants
  readonly action: Action
  readonly decision: PolicyDecision
  /** What the user allowed for every run of the schedule, where that covers the call. */
  readonly permission?: StepPermission | undefined
  /** The names of the locks that the call needs. */
  readonly resources: readonly string[]
}

/** Finds the call's tool, checks its input, classifies it and asks the policy. A refusal ends the call. */
export function judgeCall(engine: EngineContext, task: Task, call: ToolCall): JudgedCall | undefined {
  const refuse = (ending: CallEnding): undefined => {
    settleCall(engine, call, ending)
  }
  const judged = judgeAhead(engine, task, call)
  if ('error' in judged) return refuse(judged)
  const { tool, action, decision } = judged
  const updated = engine.updateCall(call.id, { action, decision })
  engine.event(task.id, 'tool.decision', {
    toolCallId: call.id,
    tool: tool.name,
    summary: action.summary,
    class: action.class,
    effect: decision.effect,
    reason: decision.reason,
    layer: decision.layer,
    ...(decision.cause && { cause: decision.cause }),
  })
  return decision.effect === 'deny' ? refuse(denied(decision.reason)) : { ...judged, call: updated }
}

/** The same without a trace, for a call whose turn may never come. Gives how it would end, or what the policy says. */
export function judgeAhead(engine: EngineContext, task: Task, call: ToolCall): JudgedCall | CallEnding {
  const agent = engine.agentFor(task)
  const found = task.toolNames.includes(call.tool) ? engine.registry.resolve(call.tool) : undefined
  if (!found || !holdsConnectionOf(engine, task, agent, found.tool)) return unavailable(call.tool)
  const { tool, provider } = found
  const { input } = call
  const checked = engine.registry.validate(tool, input)
  if (!checked.ok) return invalidInput(checked.errors)
  if (!isRecord(input)) return invalidInput('(input) must be object')

  const grants = effectiveGrants(engine, task, agent)
  const carries = (sent: string | Sending) => carriedBy(engine, task, sent)
  let action: Action
  let resources: readonly string[]
  try {
    const ctx = { task, toolCallId: call.id, grants, carries }
    action = asAsked(engine, call, describeAction(tool, input, ctx))
    resources = tool.resources?.(input) ?? (action.needsForeground ? [FOREGROUND_RESOURCE] : [])
  } catch (error) {
    return unclassified(messageOf(error))
  }
  const covering = permissionFor(action, runPermissions(engine, task))
  const usual = decide(engine, { task, agent, grants, action, permission: covering })
  // Where a tool only reads, that is all that the user was asked about.
  const isKeptBack = tool.readOnly && action.leaves?.isRefused && call.approvalId === null
  const decision =
    isKeptBack && usual.effect === 'ask'
      ? decidedAnew(usual, 'deny', usual.layer, { kind: 'kept_back' })
      : usual
  const permission = decision.cause?.kind === 'allowed_in_runs' ? covering : undefined
  return { task, agent, call, tool, provider, input, grants, action, decision, permission, resources }
}

/** The action as the user read it, if an answer to that question counts. Else the tool has to look ahead anew. */
function asAsked({ store }: EngineContext, { approvalId }: ToolCall, action: Action): Action {
  const approval = approvalId === null ? null : store.getApproval(approvalId)
  const counts = approval && !['expired', 'superseded'].includes(approval.state)
  return counts && approval.action.digest === action.digest ? asForeseen(action, approval.action) : action
}

/** Whether the call would need no question if the user had allowed new texts in this folder. */
export function needsOnlyFolder(engine: EngineContext, judged: JudgedCall, folder: string): boolean {
  const widened = (grants: Grants): Grants =>
    grants.scope === 'open'
      ? { ...grants, directories: [...grants.directories, folder], newTextsIn: [folder] }
      : grants
  return decide(engine, judged, widened).effect === 'allow'
}

/** Whether what was asked about would need no question any more, by what the user has allowed since. */
export function needsNoAnswer(engine: EngineContext, { taskId, action }: Approval): boolean {
  const task = engine.mustTask(taskId)
  const agent = engine.agentFor(task)
  const grants = effectiveGrants(engine, task, agent)
  const permission = permissionFor(action, runPermissions(engine, task))
  return decide(engine, { task, agent, grants, action, permission }).effect === 'allow'
}

/** The policy's answer for the task and for everyone who delegated to it; the strictest counts. */
function decide(
  engine: EngineContext,
  {
    task,
    agent,
    grants,
    action,
    permission,
  }: Pick<JudgedCall, 'task' | 'agent' | 'grants' | 'action' | 'permission'>,
  widened: (grants: Grants) => Grants = grants => grants,
): PolicyDecision {
  const rules = engine.store.listRules()
  const automationEnabled = isAutomationEnabled(engine)
  const now = engine.clock.now()
  const { ownData } = engine
  const judge = (task: Task, agent: Agent, own: Grants) => {
    const grants = widened(own)
    const given = { action, rules, automationEnabled, now, ownData, task, agent, grants }
    const usual = evaluatePolicy(given)
    if (!permission) return usual
    const isFirstUse = usual.effect === 'ask' && usual.layer === 'grant'
    return asPermitted(
      isFirstUse ? evaluatePolicy({ ...given, grants: withOwnPlace(grants, action) }) : usual,
    )
  }
  let decision = judge(task, agent, grants)
  for (const ancestor of chain(engine, task).slice(1)) {
    const ancestorAgent = engine.agentFor(ancestor)
    const theirs = judge(ancestor, ancestorAgent, effectiveGrants(engine, ancestor, ancestorAgent))
    decision = stricter(decision, { ...theirs, layer: 'parent' })
  }
  return interruptsUser(engine, task, action, decision)
    ? decidedAnew(decision, 'ask', 'unattended', { kind: 'interrupts_user' })
    : decision
}

/**
 * A scheduled run asks before it takes the mouse and keyboard, unless it holds them already, the user let every run
 * take them, or a rule for schedules allowed the call.
 */
function interruptsUser(
  engine: EngineContext,
  task: Task,
  action: Action,
  decision: PolicyDecision,
): boolean {
  if (decision.effect !== 'allow' || !action.needsForeground) return false
  if (rootOrigin(engine, task).kind !== 'schedule') return false
  if (engine.locks.owner(FOREGROUND_RESOURCE) === task.id) return false
  if (runPermissions(engine, task).some(({ kind }) => kind === 'control')) return false
  const rule = engine.store.listRules().find(({ id }) => id === decision.ruleId)
  return !rule?.origins?.includes('schedule')
}
