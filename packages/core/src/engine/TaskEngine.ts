import { setTimeout as delay } from 'node:timers/promises'
import { CLOCK_SETTLES_MS } from '@velmora/ground/clock'
import type { ApprovalService } from '../approvals/ApprovalService.ts'
import { FOREGROUND_RESOURCE } from '../locks/foregroundResource.ts'
import type { LockManager } from '../locks/LockManager.ts'
import type { TaskFilter } from '../store/records.ts'
import type { ImagePart } from '../tools/contract.ts'
import { createDefaultOperatorAgent, DEFAULT_AGENT_ID } from '../types/agent.ts'
import type { Approval, Decider } from '../types/approval.ts'
import type { EngineEvent } from '../types/events.ts'
import type { PauseReason, Task } from '../types/task.ts'
import type { StopSource, TaskCause } from '../types/taskCause.ts'
import { type AnswerFrom, answerClarification, type DecisionOptions, decideApproval } from './answers.ts'
import { isAutomationEnabled, setAutomationEnabled, stopAll } from './automation.ts'
import { createTask } from './createTask.ts'
import { EngineContext, type TaskEngineDeps } from './EngineContext.ts'
import { childrenOf } from './family.ts'
import { goOnInRuns } from './goOnWhereAllowed.ts'
import { housekeeping } from './housekeeping.ts'
import type { TaskDetail, TaskInput } from './inputs.ts'
import { abortRunner, pauseNow, requeueWaiting } from './lifecycle.ts'
import type { TaskEngineOptions } from './options.ts'
import { readAhead } from './readAhead.ts'
import { recover } from './recovery.ts'
import { schedule } from './slots.ts'
import { cancelIfPaused, cancelTask, goOn, pauseTask, resumeTask, startTask } from './userCommands.ts'
import { writeTo } from './userMessages.ts'

const SHUTDOWN_WAIT_MS = 5_000

/**
 * Runs tasks: an agent's model proposes tool calls, the policy judges them, and every change is stored before it
 * is announced. Its refusals are errors whose messages are sentences for the user.
 *
 * When nothing can be written, as on a full disk, a run ends where it stands and its task keeps its last stored
 * state; housekeeping pauses it once writing works again. The global stop holds all the same.
 *
 * Where to read on: `slots` decides when a task gets to run, `TaskRun` is the agent loop of one run,
 * `calls/resolveCall` the road of one tool call, `lifecycle` how tasks wait, pause and end, and `PassingPauses` which of
 * them go on by themselves.
 */
export class TaskEngine {
  readonly #engine: EngineContext
  #housekeepingTimer: NodeJS.Timeout | undefined

  constructor(deps: TaskEngineDeps) {
    this.#engine = new EngineContext(deps, () => schedule(this.#engine))
    this.locks.onChange((resource, ownerTaskId) => {
      if (resource === FOREGROUND_RESOURCE) this.#engine.emit({ type: 'foreground.changed', ownerTaskId })
    })
  }

  get locks(): LockManager {
    return this.#engine.locks
  }

  get approvals(): ApprovalService {
    return this.#engine.approvals
  }

  get options(): TaskEngineOptions {
    return this.#engine.options
  }

  /**
   * Settles what the last process left half done. Queued tasks begin a moment later: a task is offered tools only
   * once, so those that the caller attaches right after this must be there.
   */
  async start(): Promise<void> {
    const { store, options } = this.#engine
    if (!store.getAgent(DEFAULT_AGENT_ID)) {
      store.upsertAgent(createDefaultOperatorAgent(this.#engine.nowIso()))
    }
    this.#engine.atomic(() => recover(this.#engine))
    this.#engine.started = true
    const startedAt = performance.now()
    const tick = () => this.housekeeping({ isClockNew: performance.now() - startedAt < CLOCK_SETTLES_MS })
    this.#housekeepingTimer = setInterval(tick, options.housekeepingIntervalMs).unref()
    setImmediate(() => schedule(this.#engine))
  }

  /** Pauses running work. What doesn't stop in time is recovered by the next start. */
  async shutdown(): Promise<void> {
    const engine = this.#engine
    engine.started = false
    clearInterval(this.#housekeepingTimer)
    for (const taskId of engine.running.keys()) {
      abortRunner(engine, taskId, {
        kind: 'pause',
        reason: 'app_restarted',
        cause: { kind: 'closed' },
        passingReason: 'restart',
      })
    }
    await this.#runsEnd(SHUTDOWN_WAIT_MS)
  }

  /** Waits until nothing runs and nothing is queued that could run. */
  async idle(timeoutMs = 60_000): Promise<void> {
    const { running, store } = this.#engine
    const deadline = Date.now() + timeoutMs
    const mayStart = () =>
      this.#engine.started &&
      this.isAutomationEnabled() &&
      store.listTasks({ states: ['queued'], limit: 1 }).length > 0
    while (running.size > 0 || mayStart()) {
      if (Date.now() > deadline) throw new Error('Timed out waiting for the engine to become idle.')
      await (running.size > 0 ? this.#runsEnd(50) : delay(50))
    }
  }

  /** Stores what `work` writes in one commit, or nothing; tasks that it creates start and are heard of after that. */
  atomic<T>(work: () => T): T {
    return this.#engine.atomic(work)
  }

  createTask(input: TaskInput): Task {
    return createTask(this.#engine, input)
  }

  startTask(taskId: string): Task {
    return startTask(this.#engine, taskId)
  }

  /** As the user does, or for something else that they did. */
  pauseTask(taskId: string, cause?: TaskCause): Task {
    return pauseTask(this.#engine, taskId, cause)
  }

  resumeTask(taskId: string): Task {
    return resumeTask(this.#engine, taskId)
  }

  /** Takes up a task once what paused it has passed. One that waits for the user stays as it is. */
  goOn(taskId: string): void {
    goOn(this.#engine, taskId)
  }

  cancelTask(taskId: string): Task {
    return cancelTask(this.#engine, taskId)
  }

  /** Ends a task that only a resume would get going again, for the given reason. Gives whether it was one. */
  cancelIfPaused(taskId: string, reason: string): boolean {
    return cancelIfPaused(this.#engine, taskId, reason)
  }

  /** Ends what a step is waiting for. Its task goes on. */
  stopCall(toolCallId: string): void {
    this.#engine.stops.get(toolCallId)?.abort()
  }

  answerClarification(taskId: string, answer: string, from: AnswerFrom = 'user'): Task {
    return answerClarification(this.#engine, taskId, answer, from)
  }

  /** Tells an open task something, which its agent reads with the next step. */
  writeTo(taskId: string, text: string): Task {
    return writeTo(this.#engine, taskId, text)
  }

  decideApproval(
    approvalId: string,
    decision: 'approve' | 'reject',
    decider: Decider,
    options: DecisionOptions = {},
  ): Approval {
    return decideApproval(this.#engine, approvalId, decision, decider, options)
  }

  /** Called when the user has allowed something for every run of a schedule. */
  goOnInRuns(scheduleId: string): void {
    this.#engine.atomic(() => goOnInRuns(this.#engine, scheduleId))
  }

  /** The global stop. All work has stopped also when this throws. */
  stopAll(reason: string, source: StopSource = 'window'): void {
    stopAll(this.#engine, reason, source)
  }

  setAutomationEnabled(enabled: boolean, reason: string, source: StopSource = 'window'): void {
    setAutomationEnabled(this.#engine, enabled, reason, source)
  }

  isAutomationEnabled(): boolean {
    return isAutomationEnabled(this.#engine)
  }

  getTaskDetail(taskId: string): TaskDetail | null {
    const { store } = this.#engine
    const task = store.getTask(taskId)
    return (
      task && {
        task,
        toolCalls: store.listToolCalls(taskId),
        approvals: store.listApprovals({ taskId }),
        events: store.listEvents(taskId),
        subtasks: childrenOf(this.#engine, taskId),
      }
    )
  }

  /** Newest first. */
  listTasks(filter: TaskFilter = {}): Task[] {
    return this.#engine.store.listTasks(filter)
  }

  /** Oldest first. */
  listPendingApprovals(): Approval[] {
    return this.#engine.store.listApprovals({ states: ['pending'] })
  }

  /** Prepares a model on this computer for the next task, until there is one. */
  readAhead(signal: AbortSignal): Promise<void> {
    return readAhead(this.#engine, signal)
  }

  /** What the page or window looked like that a waiting call would act on. */
  foreseenPicture(toolCallId: string): ImagePart | undefined {
    return this.#engine.foreseenPictures.get(toolCallId)?.picture
  }

  subscribe(listener: (event: EngineEvent) => void): () => void {
    return this.#engine.bus.subscribe(listener)
  }

  /** Called when the screen is locked or the computer sleeps, and when that is over. */
  setDesktopAvailability(available: boolean, reason: string): void {
    const was = this.#engine.desktop.available
    this.#engine.desktop = { available, reason }
    if (was && !available) {
      this.interruptForeground('screen_locked', { kind: 'desktop_away', reason })
    }
    if (!was && available) requeueWaiting(this.#engine)
  }

  /** Pauses the task that holds the mouse and keyboard. */
  interruptForeground(reason: PauseReason, cause: TaskCause): void {
    const owner = this.foregroundOwner()
    if (owner) pauseNow(this.#engine, owner.id, reason, cause)
  }

  foregroundOwner(): Task | null {
    const owner = this.locks.owner(FOREGROUND_RESOURCE)
    return owner === null ? null : this.#engine.store.getTask(owner)
  }

  /**
   * Keeps the tasks from a resource while the user needs it, and gives what frees it; nothing while a task has it.
   * Those that wait for it read the holder's name.
   */
  reserve(resource: string, holder: string): (() => void) | undefined {
    if (!this.locks.tryAcquire([resource], holder).ok) return undefined
    return () => {
      if (this.locks.release(resource, holder)) requeueWaiting(this.#engine)
    }
  }

  /** One tick of what the engine does by the clock. */
  housekeeping({ isClockNew = false } = {}): void {
    try {
      housekeeping(this.#engine, isClockNew)
    } catch {
      // The next tick starts afresh.
    }
  }

  async #runsEnd(timeoutMs: number): Promise<void> {
    const runs = [...this.#engine.running.values()].map(run => run.ended)
    const timer = new AbortController()
    const timeout = delay(timeoutMs, undefined, { signal: timer.signal }).catch(() => {})
    await Promise.race([Promise.all(runs), timeout])
    timer.abort()
  }
}
