import { newId } from '@velmora/ground'
import { roundUsd } from '../budget/pricing.ts'
import { type Agent, DEFAULT_AGENT_ID } from '../types/agent.ts'
import {
  type ConversationStart,
  type GrantExtensions,
  NO_USAGE,
  type Task,
  type TaskBudget,
} from '../types/task.ts'
import type { EngineContext } from './EngineContext.ts'
import { toolsFor } from './effectiveGrants.ts'
import { subtreeCostUsd } from './family.ts'
import type { TaskInput } from './inputs.ts'

const MAX_TITLE_CHARS = 120
const NOTHING_MORE: GrantExtensions = { apps: [], directories: [], domains: [] }
const AUTONOMY_RANK = { suggest: 0, guided: 1, trusted: 2 } as const

/** Checks the whole request before it stores anything; each refusal is a sentence for the user. */
export function createTask(engine: EngineContext, input: TaskInput): Task {
  const intent = input.intent.trim()
  if (!intent) throw new Error('A task needs a request.')
  const agent = agentOf(engine, input)
  const parent = input.parentId === undefined ? null : delegatingTask(engine, input.parentId, agent)

  const task = taskRecord(engine, { ...input, intent }, agent, parent)
  engine.atomic(() => {
    engine.store.insertTask(task)
    const { id, title, agentId, origin, execution } = task
    engine.event(id, 'task.created', { title, agentId, origin, execution })
    engine.emitTask(id)
    engine.schedule()
  })
  return engine.mustTask(task.id)
}

/** A new task as it would be stored. */
export function taskRecord(engine: EngineContext, input: TaskInput, agent: Agent, parent: Task | null): Task {
  const { intent } = input
  const earlier = input.follows === undefined ? null : engine.store.getTask(input.follows)

  const title = input.title?.trim() || intent
  const id = newId('task')
  const now = engine.nowIso()
  const record: Task = {
    id,
    rootId: parent?.rootId ?? id,
    parentId: parent?.id ?? null,
    depth: parent ? parent.depth + 1 : 0,
    agentId: agent.id,
    title: engine.redactor.beginningOf(title.replace(/\s+/g, ' '), MAX_TITLE_CHARS),
    intent,
    successCriteria: trimmed(input.successCriteria ?? agent.successCriteria),
    origin: input.origin ?? { kind: 'local' },
    ...(earlier && { follows: earlier.id, conversation: conversationOf(engine, earlier) }),
    state: input.start === false ? 'draft' : 'queued',
    stateReason: null,
    pauseReason: null,
    autonomy: autonomyOf(input, agent, parent),
    // The user allowed it for the conversation, but to this agent only.
    grantExtensions: earlier?.agentId === agent.id ? earlier.grantExtensions : NOTHING_MORE,
    // Decided below, by the tools that the task is offered.
    execution: 'background',
    budget: budgetOf(engine, input, agent, parent),
    usage: NO_USAGE,
    // What changes stands before the long texts, so that a change writes one page of the database, not two.
    createdAt: now,
    updatedAt: now,
    pendingNotes: [],
    systemPrompt: null,
    toolNames: [],
    toolSpecs: [],
    model: null,
    result: null,
    error: null,
    startedAt: null,
    endedAt: null,
  }
  return { ...record, execution: executionOf(engine, input, record, agent) }
}

function conversationOf(engine: EngineContext, earlier: Task): ConversationStart {
  if (earlier.conversation) return earlier.conversation
  const { id, title } = engine.store.listTasksBefore(earlier.id)[0] ?? earlier
  return { id, title }
}

function agentOf(engine: EngineContext, { agentId = DEFAULT_AGENT_ID, agentTest }: TaskInput): Agent {
  const agent = engine.store.getAgent(agentId)
  if (!agent) throw new Error(`Unknown agent "${agentId}".`)
  if (!agent.enabled && !agentTest) throw new Error(`${agent.name} is turned off.`)
  return agent
}

function delegatingTask(engine: EngineContext, parentId: string, agent: Agent): Task {
  const parent = engine.mustTask(parentId)
  const { name, delegation } = engine.agentFor(parent)
  if (parent.depth + 1 > delegation.maxDepth) throw new Error('Delegation depth limit reached.')
  if (!delegation.canDelegateTo.includes(agent.id)) {
    throw new Error(`${name} may not delegate to ${agent.name}.`)
  }
  return parent
}

/** A delegated task can't spend more than its parent has left. */
function budgetOf(engine: EngineContext, input: TaskInput, agent: Agent, parent: Task | null): TaskBudget {
  const { defaultBudget } = engine.options
  const maxCostUsd = input.budget?.maxCostUsd ?? agent.budget.perRunUsd ?? defaultBudget.maxCostUsd
  const budget = {
    maxCostUsd,
    maxSteps: input.budget?.maxSteps ?? agent.budget.maxSteps ?? defaultBudget.maxSteps,
    maxDurationMs: input.budget?.maxDurationMs ?? agent.budget.maxDurationMs ?? defaultBudget.maxDurationMs,
  }
  if (!parent) return budget
  const remaining = roundUsd(parent.budget.maxCostUsd - subtreeCostUsd(engine, parent))
  if (remaining <= 0) throw new Error('No budget is left in the delegating task.')
  return { ...budget, maxCostUsd: Math.min(maxCostUsd, remaining) }
}

function autonomyOf(input: TaskInput, agent: Agent, parent: Task | null): Task['autonomy'] {
  const wanted = input.autonomy ?? agent.autonomy
  return parent && AUTONOMY_RANK[parent.autonomy] < AUTONOMY_RANK[wanted] ? parent.autonomy : wanted
}

function executionOf(engine: EngineContext, input: TaskInput, task: Task, agent: Agent): Task['execution'] {
  if (input.execution === 'foreground' || input.execution === 'background') return input.execution
  return toolsFor(engine, task, agent).some(tool => !tool.background) ? 'foreground' : 'background'
}

function trimmed(texts: readonly string[]): string[] {
  return texts.map(text => text.trim()).filter(Boolean)
}
