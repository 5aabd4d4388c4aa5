import { digestOf, systemPath } from '@velmora/ground'
import { connectionCapabilities } from '../engine/effectiveGrants.ts'
import { deletedFile } from '../engine/ownPlace.ts'
import { evaluatePolicy } from '../policy/evaluatePolicy.ts'
import { targetsOutsideGrants } from '../policy/grants.ts'
import type { Grants, PolicyDecision } from '../policy/rules.ts'
import { isPathWithin } from '../policy/targets.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import type { TaskSummary } from '../store/taskLists.ts'
import type { Action, Target } from '../types/action.ts'
import type { Agent } from '../types/agent.ts'
import type { Approval } from '../types/approval.ts'
import type { RunPermission } from '../types/runPermission.ts'
import { permissionSentence } from './permissionSentence.ts'

/** Something that a run asked about, or that was opened for it. */
export interface AskedStep {
  /** The same for whatever the user would take for the same step. */
  readonly name: string
  /** One sentence, without its full stop. */
  readonly what: string
  /** What would spare the user the question. Without one nothing can. */
  readonly permission?: RunPermission
  /** The step runs something, and its files don't tell what. */
  readonly isUnclear?: boolean
  /** When the user approved it. */
  readonly approvedAt: string
}

/** What runs would ask again that go as this one went. */
export function askedIn(store: SqliteStore, runId: string, now: Date): readonly AskedStep[] {
  const tasks = store.listTaskSummaries({ rootId: runId })
  const members = tasks.flatMap(task => {
    const agent = store.getAgent(task.agentId)
    return agent ? [{ task, agent }] : []
  })
  const judge = (approval: Approval) => {
    const judges = members.filter(({ task }) => isInChain(tasks, approval.taskId, task.id))
    return judges.map(member => judgeAgain(store, approval.action, member, now))
  }
  const approvals = tasks.flatMap(({ id }) => store.listApprovals({ states: ['approved'], taskId: id }))
  const started = approvals.flatMap(({ action }) => filesRunBy(action))
  const repeated = approvals.filter(({ action }) => !isSavedProgram(action, started))
  const steps = repeated.flatMap((approval): AskedStep | readonly [] => {
    const isControl = store.getToolCall(approval.toolCallId)?.decision?.layer === 'unattended'
    const approvedAt = approval.decidedAt ?? approval.requestedAt
    if (isControl) return permitted({ kind: 'control' }, approvedAt)
    return stepOf(approval.action, judge(approval), approvedAt) ?? []
  })
  const run = tasks.find(({ id }) => id === runId)
  return [...usedOnce(store, run, members).map(each => permitted(each, run?.createdAt ?? '')), ...steps]
}

function filesRunBy({ lasting }: Action): readonly string[] {
  return lasting?.program === 'runs' ? Object.keys(lasting.files ?? {}) : []
}

/** A script that a run has saved for itself is there for the later ones, which only start it. */
function isSavedProgram({ lasting, targets }: Action, started: readonly string[]): boolean {
  return (
    lasting?.program === 'writes' &&
    targets.some(({ kind, value }) => kind === 'path' && started.includes(value))
  )
}

/** What a permission is called, whatever version it holds for. */
export function nameOf(permission: RunPermission): string {
  return permission.kind === 'step' ? nameOfStep(permission.tool, permission.sentence) : digestOf(permission)
}

export function nameOfStep(tool: string, sentence: string): string {
  return `${tool}: ${sentence}`
}

function permitted(permission: RunPermission, approvedAt: string): AskedStep {
  return { name: nameOf(permission), what: permissionSentence(permission), permission, approvedAt }
}

/** The places that were opened for this run only. */
function usedOnce(
  store: SqliteStore,
  run: TaskSummary | undefined,
  members: readonly { readonly agent: Agent }[],
): readonly RunPermission[] {
  if (!run) return []
  const { apps, directories, domains } = run.grantExtensions
  const targets: readonly Target[] = [
    ...directories.filter(isOutermost).map(value => ({ kind: 'path', value }) as const),
    ...domains.map(value => ({ kind: 'domain', value }) as const),
    ...apps.map(value => ({ kind: 'app', value }) as const),
  ]
  const lacking = members.flatMap(({ agent }) => targetsOutsideGrants(targets, standingGrants(store, agent)))
  return targets.filter(target => lacking.includes(target)).map(target => ({ kind: 'use', target }))
}

function isOutermost(path: string, _: number, paths: readonly string[]): boolean {
  return !paths.some(other => other !== path && isPathWithin(path, other))
}

function standingGrants(store: SqliteStore, agent: Agent): Grants {
  const sources = [agent.grants, ...connectionCapabilities(store, agent)]
  return {
    ...agent.grants,
    apps: sources.flatMap(({ apps }) => apps),
    directories: sources.flatMap(({ directories }) => directories),
    domains: sources.flatMap(({ domains }) => domains),
  }
}

function isInChain(tasks: readonly TaskSummary[], from: string | null, id: string): boolean {
  if (from === null || from === id) return from === id
  return isInChain(tasks, tasks.find(task => task.id === from)?.parentId ?? null, id)
}

/** What the policy says of an action whose places may all be used. */
function judgeAgain(
  store: SqliteStore,
  action: Action,
  { task, agent }: { readonly task: TaskSummary; readonly agent: Agent },
  now: Date,
): PolicyDecision {
  const directories = action.targets.flatMap(({ kind, value }) => (kind === 'path' ? [value] : []))
  const grants = { tools: ['*'], apps: ['*'], domains: ['*'], directories, scope: 'open' } as const
  return evaluatePolicy({
    action,
    task,
    agent,
    grants,
    now,
    rules: store.listRules(),
    automationEnabled: true,
  })
}

function stepOf(
  action: Action,
  decisions: readonly PolicyDecision[],
  approvedAt: string,
): AskedStep | undefined {
  const { tool, class: kind, inEachRun, lasting } = action
  const asking = decisions.filter(({ effect }) => effect !== 'allow')
  if (asking.length === 0) return undefined
  const [sentence] = inEachRun ?? []
  const canLast = lasting && !lasting.isUnclear
  if (sentence && canLast && asking.every(({ layer }) => layer === 'default'))
    return permitted({ kind: 'step', tool, sentence, ...lasting }, approvedAt)
  const isUnclear = kind === 'execute' && !canLast
  const what = whatOf(action)
  return { name: nameOfStep(tool, sentence ?? what), what, isUnclear, approvedAt }
}

/** What a run has deleted, the next one won't find again. */
function whatOf(action: Action): string {
  const file = deletedFile(action)
  return file === undefined ? action.summary : `Delete files in ${systemPath().dirname(file)}`
}
