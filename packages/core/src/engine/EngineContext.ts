import { AwakeClock, defaultRedactor, type Redactor } from '@velmora/ground'
import { type Clock, systemClock } from '@velmora/ground/clock'
import type { ModelProvider } from '../agent/contract.ts'
import { ApprovalService } from '../approvals/ApprovalService.ts'
import { EventBus } from '../events/EventBus.ts'
import { LockManager } from '../locks/LockManager.ts'
import type { OwnData } from '../policy/ownData.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import type { ContentPart, ImagePart } from '../tools/contract.ts'
import type { ToolRegistry } from '../tools/ToolRegistry.ts'
import type { Agent } from '../types/agent.ts'
import type { EnvironmentRecord } from '../types/environment.ts'
import type { EngineEvent, TaskEventData, TaskEventKind } from '../types/events.ts'
import type { PassingReason, PauseReason, Task } from '../types/task.ts'
import type { TaskCause } from '../types/taskCause.ts'
import type { ToolCall } from '../types/toolCall.ts'
import type { KnownTexts } from './calls/carriedBy.ts'
import { DEFAULT_OPTIONS, type TaskEngineOptions } from './options.ts'

export interface TaskEngineDeps {
  readonly store: SqliteStore
  readonly registry: ToolRegistry
  /** The model of an agent's next run; its `ready` says what is missing. */
  readonly modelFor: (agent: Agent) => ModelProvider
  /** Asked when a task's system prompt is written. */
  readonly environment: () => EnvironmentRecord | Promise<EnvironmentRecord>
  readonly locks?: LockManager
  readonly bus?: EventBus
  readonly redactor?: Redactor
  readonly clock?: Clock
  readonly options?: Partial<TaskEngineOptions>
  /** Kept from tools, whatever the user approves. */
  readonly ownData?: OwnData
}

/** One occupied run slot. */
export interface Run {
  readonly agentId: string
  readonly controller: AbortController
  /** It only waits for a program, and takes up no slot. */
  hasLeftSlot?: boolean
  /** What the abort of this run means for its task. */
  abortIntent?: AbortIntent
  /** Settles, and never fails, when the run and its clean-up are over. */
  ended: Promise<void>
}

export interface Pause {
  readonly reason: PauseReason
  readonly cause: TaskCause
  /** Set when the task may go on by itself. */
  readonly passingReason?: PassingReason | null
}

export type AbortIntent =
  ({ readonly kind: 'pause' } & Pause) | { readonly kind: 'cancel'; readonly message: string }

/** People and agents go on working with what was said: code and rules in it must not lose their words. */
const WORDS: readonly TaskEventKind[] = ['user.message', 'agent.message', 'clarification.requested']

/**
 * What every part of the engine works with: its collaborators, what it keeps in memory, and the operations that
 * store a change and announce it.
 */
export class EngineContext {
  readonly store: SqliteStore
  readonly registry: ToolRegistry
  readonly modelFor: (agent: Agent) => ModelProvider
  readonly environment: TaskEngineDeps['environment']
  readonly locks: LockManager
  readonly bus: EventBus
  readonly redactor: Redactor
  readonly clock: Clock
  readonly options: TaskEngineOptions
  readonly ownData: OwnData | undefined
  readonly approvals: ApprovalService
  readonly #startQueued: () => void

  /** How long tasks work. Neither the computer's sleep nor a clock that is set anew counts. */
  readonly awake = new AwakeClock()
  /** By task id. */
  readonly running = new Map<string, Run>()
  /** How many answers of the model in a row broke off although they were paid for, by task id. */
  readonly brokenAnswers = new Map<string, number>()
  /** Tasks whose call is using the mouse and keyboard at this moment. */
  readonly executingForeground = new Set<string>()
  /** Ends a call at the user's word, by call id. Its task goes on. */
  readonly stops = new Map<string, AbortController>()
  /** The images of a call's result, by call id, until the model has them. They are never stored. */
  readonly resultImages = new Map<
    string,
    { readonly taskId: string; readonly images: readonly ContentPart[] }
  >()
  /** What a call acts on, by call id, while the user decides about it. They are never stored. */
  readonly foreseenPictures = new Map<string, { readonly taskId: string; readonly picture: ImagePart }>()
  /** By the top task of each tree that was worked on lately, the latest last. */
  readonly knownTexts = new Map<string, KnownTexts>()
  desktop: { readonly available: boolean; readonly reason: string } = { available: true, reason: '' }
  started = false
  /** Set by the global stop, which holds even when it could not be stored. */
  halted = false
  /** What a stop tells of its tasks, until that is stored. */
  unsavedStop: TaskCause | undefined

  /** Announced changes that nobody has heard of yet. */
  readonly #outbox: EngineEvent[] = []
  #isDelivering = false
  #inTransaction = false
  #mustSchedule = false

  constructor(deps: TaskEngineDeps, startQueued: () => void) {
    this.store = deps.store
    this.registry = deps.registry
    this.modelFor = deps.modelFor
    this.environment = deps.environment
    this.locks = deps.locks ?? new LockManager()
    this.bus = deps.bus ?? new EventBus()
    this.redactor = deps.redactor ?? defaultRedactor
    this.clock = deps.clock ?? systemClock
    this.options = { ...DEFAULT_OPTIONS, ...deps.options }
    this.ownData = deps.ownData
    this.approvals = new ApprovalService(this.store, this.clock)
    this.#startQueued = startQueued
  }

  /**
   * Stores everything that `work` writes in one commit, or nothing. What it announces is heard, and the tasks that
   * it queues start, when that is done. Inside another one, `work` becomes part of it.
   */
  atomic<T>(work: () => T): T {
    if (this.#inTransaction) return work()
    const heard = this.#outbox.length
    let result: T
    this.#inTransaction = true
    try {
      result = this.store.transaction(work)
    } catch (error) {
      this.#outbox.length = heard
      this.#mustSchedule = false
      throw error
    } finally {
      this.#inTransaction = false
    }
    this.#deliver()
    if (this.#mustSchedule) {
      this.#mustSchedule = false
      this.#startQueued()
    }
    return result
  }

  emit(event: EngineEvent): void {
    this.#outbox.push(event)
    if (!this.#inTransaction) this.#deliver()
  }

  /** Starts queued tasks in free run slots. */
  schedule(): void {
    if (this.#inTransaction) this.#mustSchedule = true
    else this.#startQueued()
  }

  nowIso(): string {
    return this.clock.now().toISOString()
  }

  event<Kind extends TaskEventKind>(taskId: string, kind: Kind, data: TaskEventData[Kind]): void {
    const reader = WORDS.includes(kind) ? 'model' : 'anyone'
    const event = this.store.appendEvent(taskId, kind, this.redactor.redactValue(data, reader))
    this.emit({ type: 'task.event', event })
  }

  /** Everything but its state, which only `transition` changes. */
  updateTask(id: string, patch: Partial<Omit<Task, 'id' | 'state'>>): Task {
    const task = this.store.updateTask(id, patch)
    this.emit({ type: 'task.updated', task })
    return task
  }

  updateCall(id: string, patch: Partial<ToolCall>): ToolCall {
    const toolCall = this.store.updateToolCall(id, patch)
    this.emit({ type: 'toolcall.updated', toolCall })
    return toolCall
  }

  emitTask(taskId: string): void {
    const task = this.store.getTask(taskId)
    if (task) this.emit({ type: 'task.updated', task })
  }

  mustTask(id: string): Task {
    const task = this.store.getTask(id)
    if (!task) throw new Error(`Task ${id} not found.`)
    return task
  }

  mustCall(id: string): ToolCall {
    const call = this.store.getToolCall(id)
    if (!call) throw new Error(`Tool call ${id} not found.`)
    return call
  }

  agentFor(task: Task): Agent {
    const agent = this.store.getAgent(task.agentId)
    if (!agent) throw new Error(`Agent ${task.agentId} not found.`)
    return agent
  }

  /** In order, also when a listener changes something: what it causes is heard after what caused it. */
  #deliver(): void {
    if (this.#isDelivering) return
    this.#isDelivering = true
    for (let event = this.#outbox.shift(); event; event = this.#outbox.shift()) this.bus.emit(event)
    this.#isDelivering = false
  }
}
