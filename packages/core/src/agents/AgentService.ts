import { defaultRedactor, type Redactor } from '@velmora/ground'
import { type Clock, systemClock } from '@velmora/ground/clock'
import type { ModelProvider } from '../agent/contract.ts'
import { bookModelStep } from '../budget/bookModelStep.ts'
import { hasEnded } from '../engine/states.ts'
import type { TaskEngine } from '../engine/TaskEngine.ts'
import { passTime, testState } from '../schedule/testRun.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import { DELEGATE_TOOL } from '../tools/builtin/task/taskToolList.ts'
import type { ToolRegistry } from '../tools/ToolRegistry.ts'
import type { Agent } from '../types/agent.ts'
import type { FolderRecord } from '../types/environment.ts'
import { TASK_STATES, type Task } from '../types/task.ts'
import { AgentError } from './AgentError.ts'
import { behaviour } from './behaviour.ts'
import { refuse } from './checks.ts'
import { draftSpecialist } from './draft/draftSpecialist.ts'
import { newAgentId } from './newAgentId.ts'
import type { AgentDraft, AgentFields, AgentInput, AgentView } from './records.ts'
import { type Surroundings, validateAgent } from './validateAgent.ts'

/** The states of a task that has not ended. */
const ACTIVE = TASK_STATES.filter(state => !hasEnded(state))
/** More than an agent can save. */
const ALL_MEMORIES = 10_000

interface AgentDeps {
  readonly store: SqliteStore
  readonly engine: Pick<TaskEngine, 'atomic' | 'createTask'>
  readonly registry: Pick<ToolRegistry, 'all'>
  /** The user's folders that aren't where models look for them. */
  readonly folders?: () => readonly FolderRecord[]
  readonly redactor?: Redactor
  readonly clock?: Clock
}

/**
 * Keeps the agents that tasks run under. A specialist is created off; it can be turned on once a person has watched
 * one test run of it, and goes off again when what it does changes.
 */
export class AgentService {
  readonly #store: SqliteStore
  readonly #engine: AgentDeps['engine']
  readonly #registry: AgentDeps['registry']
  readonly #folders: NonNullable<AgentDeps['folders']>
  readonly #redactor: Redactor
  readonly #clock: Clock

  constructor(deps: AgentDeps) {
    const { store, engine, registry, folders = () => [] } = deps
    const { redactor = defaultRedactor, clock = systemClock } = deps
    this.#store = store
    this.#engine = engine
    this.#registry = registry
    this.#folders = folders
    this.#redactor = redactor
    this.#clock = clock
  }

  /** The built-in agent first, the others by name. */
  list(): AgentView[] {
    const agents = this.#store.listAgents().map(agent => this.#view(agent))
    return agents.sort((a, b) => Number(b.builtIn) - Number(a.builtIn) || a.name.localeCompare(b.name))
  }

  get(id: string): AgentView | undefined {
    const agent = this.#store.getAgent(id)
    return agent ? this.#view(agent) : undefined
  }

  create(input: AgentInput): AgentView {
    const fields = this.validate(input)
    const now = this.#now()
    return this.#saved({
      id: newAgentId(fields.name, id => this.#store.getAgent(id) !== null),
      ...fields,
      triggers: [{ kind: 'manual' }],
      enabled: false,
      builtIn: false,
      testTaskId: null,
      testPassedAt: null,
      createdAt: now,
      updatedAt: now,
    })
  }

  update(id: string, input: AgentInput): AgentView {
    const stored = this.#mustAgent(id)
    const changed = { ...stored, ...this.validate(input, stored), updatedAt: this.#now() }
    if (stored.builtIn || behaviour(stored) === behaviour(changed)) return this.#saved(changed)
    return this.#saved({ ...changed, enabled: false, testTaskId: null, testPassedAt: null })
  }

  /** Its own memory goes with it. */
  remove(id: string): void {
    const { name, builtIn } = this.#mustAgent(id)
    refuse(builtIn, 'The built-in operator cannot be deleted.')
    const unfinished = this.#store.listTasks({ agentId: id, states: ACTIVE, limit: 1 })
    refuse(unfinished.length > 0, `${name} has unfinished tasks. Cancel or finish them first.`)
    const isScheduled = this.#store.listSchedules().some(({ agentId }) => agentId === id)
    refuse(isScheduled, `${name} has schedules. Delete them first.`)
    this.#store.transaction(() => {
      for (const agent of this.#store.listAgents())
        if (agent.delegation.canDelegateTo.includes(id))
          this.#store.upsertAgent({ ...withoutTarget(agent, id), updatedAt: this.#now() })
      const memories = this.#store.listMemories({ agentId: id, limit: ALL_MEMORIES })
      for (const memory of memories) this.#store.deleteMemory(memory.id)
      this.#store.deleteAgent(id)
    })
  }

  /** Runs the agent once while the user watches, also when it is off. */
  testRun(id: string, request: string): Task {
    const intent = request.trim()
    const agent = this.#mustAgent(id)
    refuse(!intent, 'Say what the test run should do.')
    const test = this.#testTask(agent)
    refuse(test !== null && !hasEnded(test.state), 'A test run of this agent is already in progress.')
    return this.#engine.atomic(() => {
      const title = `${agent.name} (test run)`
      const task = this.#engine.createTask({ intent, title, agentId: id, agentTest: true })
      this.#store.upsertAgent({
        ...agent,
        testTaskId: task.id,
        testPassedAt: null,
        updatedAt: this.#now(),
      })
      return task
    })
  }

  setEnabled(id: string, enabled: boolean): AgentView {
    const agent = this.#refreshTest(this.#mustAgent(id))
    refuse(
      agent.builtIn && !enabled,
      'The built-in operator cannot be turned off. Use Stop all to stop automation.',
    )
    refuse(
      !agent.builtIn && enabled && !agent.enabled && !agent.testPassedAt,
      'Run a test first: a specialist can be turned on only after one supervised test run of its current version completes.',
    )
    return this.#saved({ ...agent, enabled, updatedAt: this.#now() })
  }

  /** What `current` would be after the change, or a new agent. */
  validate(input: AgentInput, current?: Agent): AgentFields {
    return validateAgent(input, current, this.#surroundings())
  }

  /** Has the model fill in the form for a specialist from the user's words. Stores nothing but the cost. */
  draft(description: string, model: ModelProvider, signal?: AbortSignal): Promise<AgentDraft> {
    return draftSpecialist(
      {
        ...this.#surroundings(),
        now: this.#clock.now(),
        tools: this.#registry.all(),
        folders: this.#folders(),
        book: usage => bookModelStep(this.#store, usage, { purpose: 'agent draft', at: this.#now() }),
      },
      description,
      model,
      signal,
    )
  }

  #surroundings(): Surroundings {
    const tools = this.#registry.all()
    return {
      agents: this.#store.listAgents(),
      toolNames: tools.map(tool => tool.name),
      hasWindows: tools.some(({ category }) => category === 'desktop'),
      hasConnection: id => this.#store.getConnection(id) !== null,
      redactor: this.#redactor,
    }
  }

  #view(stored: Agent): AgentView {
    const agent = this.#refreshTest(stored)
    const untested = agent.builtIn ? 'Built in.' : 'Not tested yet.'
    return { ...agent, test: testState(agent, this.#testTask(agent), untested) }
  }

  /** A pass is noted the first time anyone looks after the test run has ended. */
  #refreshTest(agent: Agent): Agent {
    const testPassedAt = passTime(agent, this.#testTask(agent), this.#clock.now())
    if (testPassedAt === (agent.testPassedAt ?? null)) return agent
    const tested = { ...agent, testPassedAt }
    this.#store.upsertAgent(tested)
    return tested
  }

  #testTask({ testTaskId }: Agent): Task | null {
    return testTaskId ? this.#store.getTask(testTaskId) : null
  }

  #mustAgent(id: string): Agent {
    const agent = this.#store.getAgent(id)
    if (!agent) throw new AgentError('That agent no longer exists.')
    return agent
  }

  #saved(agent: Agent): AgentView {
    this.#store.upsertAgent(agent)
    return this.#view(agent)
  }

  #now(): string {
    return this.#clock.now().toISOString()
  }
}

/**
 * A specialist's last target takes the means to hand work over along, as saving its form would. Otherwise the next
 * small change would look like another behaviour and turn it off.
 */
function withoutTarget(agent: Agent, id: string): Agent {
  const canDelegateTo = agent.delegation.canDelegateTo.filter(target => target !== id)
  if (agent.builtIn || canDelegateTo.length > 0)
    return { ...agent, delegation: { ...agent.delegation, canDelegateTo } }
  const tools = agent.grants.tools.filter(tool => tool !== DELEGATE_TOOL)
  return { ...agent, grants: { ...agent.grants, tools }, delegation: { canDelegateTo, maxDepth: 0 } }
}
