import type { ModelProvider } from '../agent/contract.ts'
import { reachedToday } from '../budget/checkBudget.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import type { TaskSummary } from '../store/taskLists.ts'
import type { Agent } from '../types/agent.ts'
import { hasEnded } from './states.ts'
import type { TaskEngine } from './TaskEngine.ts'

const LOOK_MS = 5_000
const PROBE_MS = 10_000
/** Each try that gets a task no further doubles the wait for the next one. */
const FIRST_WAIT_MS = 5_000
const LONGEST_WAIT_MS = 300_000

interface Collaborators {
  readonly engine: Pick<TaskEngine, 'goOn' | 'subscribe'>
  readonly store: SqliteStore
  readonly modelFor: (agent: Agent) => ModelProvider
  /** Whether the schedule's next run is due: then the scheduler ends the one that is paused. */
  readonly isDue: (scheduleId: string) => boolean
  readonly now: () => Date
  /** Whether the disk has room again for what a task has to save. */
  readonly hasRoom: () => Promise<boolean>
}

interface Pause {
  /** How often the task was taken up in vain. */
  readonly tries: number
  readonly modelCalls: number
  /** When to look after it, on the clock of `performance`; nothing while the task is at work. */
  readonly from: number | undefined
}

/** Takes up tasks by themselves that are paused for something that passes, once it has. */
export class PassingPauses {
  readonly #with: Collaborators
  /** By task id. */
  readonly #pauses = new Map<string, Pause>()
  #timer: NodeJS.Timeout | undefined
  #looking: Promise<void> | undefined
  #unsubscribe = () => {}

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  start(): void {
    const { engine, store } = this.#with
    this.#unsubscribe = engine.subscribe(event => {
      if (event.type === 'task.updated') this.#note(event.task)
    })
    for (const task of store.listTaskSummaries({ states: ['paused'] })) this.#note(task)
    this.#timer = setInterval(() => void this.look(), LOOK_MS).unref()
  }

  stop(): void {
    clearInterval(this.#timer)
    this.#unsubscribe()
  }

  /** To be called when the computer is back: whatever was in the way may have gone. */
  wake(): Promise<void> {
    for (const [id, pause] of this.#pauses)
      if (pause.from !== undefined) this.#pauses.set(id, { ...pause, from: 0 })
    return this.look()
  }

  /** Takes up what can go on now. It never fails: what went wrong, as on a full disk, is tried again next time. */
  look(): Promise<void> {
    this.#looking ??= this.#takeUp().finally(() => {
      this.#looking = undefined
    })
    return this.#looking
  }

  async #takeUp(): Promise<void> {
    const now = performance.now()
    const ready = [...this.#pauses].filter(([, { from }]) => from !== undefined && from <= now)
    await Promise.allSettled(
      ready.map(async ([id]) => {
        if (await this.#canGoOn(id)) this.#with.engine.goOn(id)
      }),
    )
  }

  #note({ id, state, passingReason, usage: { modelCalls } }: TaskSummary): void {
    const known = this.#pauses.get(id)
    if (state === 'paused' && passingReason) {
      if (known?.from !== undefined) return
      const tries = known?.modelCalls === modelCalls ? known.tries + 1 : 0
      const from = performance.now() + Math.min(FIRST_WAIT_MS * 2 ** tries, LONGEST_WAIT_MS)
      this.#pauses.set(id, { tries, modelCalls, from })
    } else if (state === 'paused' || hasEnded(state)) this.#pauses.delete(id)
    else if (known) this.#pauses.set(id, { ...known, from: undefined })
  }

  async #canGoOn(taskId: string): Promise<boolean> {
    const { store, modelFor, isDue, hasRoom } = this.#with
    const task = store.getTask(taskId)
    const agent = task && store.getAgent(task.agentId)
    // One that is off works only in its test run.
    if (!agent || (!agent.enabled && agent.testTaskId !== taskId)) return false
    const { origin } = store.getTask(task.rootId) ?? task
    if (origin.kind === 'schedule' && isDue(origin.scheduleId)) return false
    if (task.passingReason === 'daily_budget' && reachedToday(agent, store, this.#with.now())) return false
    // What can't be saved is paid for all the same.
    if (task.passingReason === 'disk_full' && !(await hasRoom())) return false
    const model = modelFor(agent)
    const readiness = model.ready()
    // Who waits for a model that starts has to hear that it couldn't: the task is paused anew, with the reason.
    if (!readiness.ok) return task.passingReason === 'model_loading' && readiness.passes === 'model_off'
    return (await model.isReachable?.(AbortSignal.timeout(PROBE_MS))) !== false
  }
}
