import { systemPath } from '@velmora/ground'
import { connectionCapabilities } from '../engine/effectiveGrants.ts'
import { evaluatePolicy } from '../policy/evaluatePolicy.ts'
import { targetsOutsideGrants } from '../policy/grants.ts'
import type { Grants, PolicyDecision } from '../policy/rules.ts'
import { isPathWithin } from '../policy/targets.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import type { TaskSummary } from '../store/taskLists.ts'
import type { Action, Target } from '../types/action.ts'
import type { Agent } from '../types/agent.ts'
import type { Approval } from '../types/approval.ts'
import type { RunPermission, StepPermission } from '../types/runPermission.ts'

/** What would spare the user a question that a run asked; or the question, which nothing can spare them. */
export type AskedStep = RunPermission | { readonly kind: 'question'; readonly summary: string }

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
  const steps = approvals.flatMap((approval): AskedStep | readonly [] => {
    const isControl = store.getToolCall(approval.toolCallId)?.decision?.layer === 'unattended'
    return isControl ? { kind: 'control' } : (stepOf(approval, judge(approval)) ?? [])
  })
  return [
    ...usedOnce(
      store,
      tasks.find(({ id }) => id === runId),
      members,
    ),
    ...steps,
  ]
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
  { action, details = [] }: Approval,
  decisions: readonly PolicyDecision[],
): AskedStep | undefined {
  const asking = decisions.filter(({ effect }) => effect !== 'allow')
  if (asking.length === 0) return undefined
  const [sentence] = action.inEachRun ?? []
  // What a command brings with it besides may be something else the next time.
  const isWhole = action.class !== 'execute' || details.length === 0
  if (!sentence || !isWhole || asking.some(({ layer }) => layer !== 'default'))
    return { kind: 'question', summary: action.summary }
  const program = programPart(action)
  return { kind: 'step', tool: action.tool, sentence, ...(program && { program }) }
}

const PLAIN_TEXTS = ['.csv', '.log', '.md', '.tsv', '.txt']

/** Git runs only what the user was told of; anything else may run what it finds in files. */
function programPart({ class: kind, targets }: Action): StepPermission['program'] {
  const { extname } = systemPath()
  if (kind === 'execute')
    return targets.some(target => target.kind === 'command' && target.value === 'git') ? undefined : 'runs'
  const files = targets.filter(target => target.kind === 'path')
  return files.every(({ value }) => PLAIN_TEXTS.includes(extname(value).toLowerCase())) ? undefined : 'writes'
}
