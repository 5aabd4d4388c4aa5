import { digestOf, plainLine, systemPath } from '@velmora/ground'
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
import type { RunStep, Schedule } from './records.ts'

interface Step extends RunStep {
  /** What spares the question. Without one, each run has to ask. */
  readonly permission?: RunPermission
}

/**
 * What the user allowed while watching the schedule's test run. Nobody may be there for the runs to come, so each of
 * these steps stops them unless it is allowed for all of them.
 */
export function runSteps(store: SqliteStore, schedule: Schedule, now: Date): readonly Step[] {
  const allowed = schedule.allowed ?? []
  const asked = schedule.testPassedAt && schedule.testTaskId ? askedIn(store, schedule.testTaskId, now) : []
  const withheld = withheldProgram(allowed, asked)
  const steps = new Map<string, Step>()
  for (const permission of allowed) {
    const id = digestOf(permission)
    steps.set(id, { id, what: sentenceOf(permission), state: 'allowed', permission })
  }
  for (const found of asked) {
    const id = digestOf(found)
    if (steps.has(id)) continue
    const isWithheld = found.kind === 'step' && found.program && found.program === withheld
    const step = { id, what: sentenceOf(found) }
    steps.set(
      id,
      found.kind === 'approval' || isWithheld
        ? { ...step, state: 'always_asks' }
        : { ...step, state: 'asks', permission: found },
    )
  }
  return [...steps.values()]
}

/** Something that no permission can spare the user. */
interface Approved {
  readonly kind: 'approval'
  readonly summary: string
}

/** What runs as the test run went would ask again. */
function askedIn(store: SqliteStore, testTaskId: string, now: Date): readonly (RunPermission | Approved)[] {
  const tasks = store.listTaskSummaries({ rootId: testTaskId })
  const members = tasks.flatMap(task => {
    const agent = store.getAgent(task.agentId)
    return agent ? [{ task, agent }] : []
  })
  const judge = (approval: Approval) => {
    const judges = members.filter(({ task }) => isInChain(tasks, approval.taskId, task.id))
    return judges.map(member => judgeAgain(store, approval.action, member, now))
  }
  const approvals = tasks.flatMap(({ id }) => store.listApprovals({ states: ['approved'], taskId: id }))
  const steps = approvals.flatMap((approval): RunPermission | Approved | readonly [] => {
    const isControl = store.getToolCall(approval.toolCallId)?.decision?.layer === 'unattended'
    return isControl ? { kind: 'control' } : (stepOf(approval, judge(approval)) ?? [])
  })
  return [
    ...usedOnce(
      store,
      tasks.find(({ id }) => id === testTaskId),
      members,
    ),
    ...steps,
  ]
}

/** The places that were opened for the test run only. */
function usedOnce(
  store: SqliteStore,
  test: TaskSummary | undefined,
  members: readonly { readonly agent: Agent }[],
): readonly RunPermission[] {
  if (!test) return []
  const { apps, directories, domains } = test.grantExtensions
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
): StepPermission | Approved | undefined {
  const asking = decisions.filter(({ effect }) => effect !== 'allow')
  if (asking.length === 0) return undefined
  const [sentence] = action.inEachRun ?? []
  // What a command brings with it besides may be something else the next time.
  const isWhole = action.class !== 'execute' || details.length === 0
  if (!sentence || !isWhole || asking.some(({ layer }) => layer !== 'default'))
    return { kind: 'approval', summary: action.summary }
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

/** Of writing programs and running them, only one can be allowed. */
function withheldProgram(
  allowed: readonly RunPermission[],
  asked: readonly (RunPermission | Approved)[],
): StepPermission['program'] {
  const has = (permissions: typeof asked, program: StepPermission['program']) =>
    permissions.some(each => each.kind === 'step' && each.program === program)
  if (has(allowed, 'writes')) return 'runs'
  return has([...allowed, ...asked], 'runs') ? 'writes' : undefined
}

const NOUNS = {
  app: 'program',
  path: 'file or folder',
  domain: 'site',
  url: 'site',
  command: 'program',
  text: 'text',
}

function sentenceOf(step: RunPermission | Approved): string {
  switch (step.kind) {
    case 'use':
      return plainLine(`Use the ${NOUNS[step.target.kind]} ${step.target.value}`)
    case 'step':
      return plainLine(step.sentence)
    case 'control':
      return 'Take the mouse and keyboard'
    case 'approval':
      return step.summary
  }
}
