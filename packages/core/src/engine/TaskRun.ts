import { textIn } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import type {
  ModelProvider,
  ModelRequest,
  ModelStep,
  ToolResultInput,
  TranscriptMessage,
} from '../agent/contract.ts'
import { checkBudget } from '../budget/checkBudget.ts'
import { budgetWith, hasHadItsTurn } from '../budget/ownModelBudget.ts'
import { askInRoom, CROWDED, lacksRoom } from '../conversation/askInRoom.ts'
import { TaskTalk } from '../conversation/TaskTalk.ts'
import type { StoredMessage } from '../store/records.ts'
import type { Task } from '../types/task.ts'
import type { RepeatedFailure, RepeatedStep, WithoutResult } from '../types/taskCause.ts'
import type { ToolCall } from '../types/toolCall.ts'
import { callModel } from './callModel.ts'
import { alikeSteps } from './calls/alikeSteps.ts'
import { askLate } from './calls/askLate.ts'
import { endingText, failed } from './calls/callEndings.ts'
import { executeCall } from './calls/executeCall.ts'
import { finishTools } from './calls/finishTools.ts'
import { foreseeCall } from './calls/foreseeCall.ts'
import type { JudgedCall } from './calls/judgeCall.ts'
import { askForeseen, concludeCall, resolveCall } from './calls/resolveCall.ts'
import { untilFree } from './calls/takeResources.ts'
import { CIRCLE_CALLS, circleIn } from './circle.ts'
import { crowdedOut } from './crowding.ts'
import type { EngineContext } from './EngineContext.ts'
import { rootOrigin, subtreeCostUsd } from './family.ts'
import { finishWithoutCompletion, latestWords } from './lastWords.ts'
import { failTask, pauseNow } from './lifecycle.ts'
import { recordStep } from './recordStep.ts'
import { MAX_EQUAL_FAILURES, repeatedFailure } from './repeatedFailure.ts'
import { isAtWork } from './states.ts'
import { taskRoom, tokensBeside } from './taskRoom.ts'
import { CUT_OFF, GOT_NOWHERE, NUDGE } from './taskTexts.ts'
import { transition } from './transition.ts'
import { hasUnread, userMessages } from './userMessages.ts'
import type { WorkTime } from './WorkTime.ts'

/** Answers in a row that got nowhere, before the user decides. */
const MAX_LOST = 2

const IN_VAIN = { thinks: 'only_thinks', repeats: 'in_circles' } as const

/** The tools of these press and type, and what comes of that doesn't stand in their results. */
const HANDS = ['browser', 'desktop']

/** What a run waits for next. */
type Next =
  | { readonly kind: 'foresee' | 'execute' | 'wait'; readonly call: JudgedCall }
  | { readonly kind: 'model'; readonly request: Omit<ModelRequest, 'messages'> }
  /** The model has said its last words. */
  | { readonly kind: 'end' }

/** The agent loop of one run: ask the model for a step, resolve the calls that it proposes, answer with results. */
export class TaskRun {
  readonly #engine: EngineContext
  readonly #taskId: string
  readonly #model: ModelProvider
  readonly #signal: AbortSignal
  readonly #time: WorkTime
  readonly #talk: TaskTalk
  readonly #ask: ReturnType<typeof askInRoom>
  /** The ids of the calls that the last message proposed. */
  #turn: readonly string[]
  #nudges = 0
  /** The latest calls of this run, by which a circle shows. */
  #latest: readonly ToolCall[] = []
  /** How many of the model's latest answers got nowhere. */
  #lost = 0

  constructor(
    engine: EngineContext,
    taskId: string,
    model: ModelProvider,
    signal: AbortSignal,
    time: WorkTime,
  ) {
    this.#engine = engine
    this.#taskId = taskId
    this.#model = model
    this.#signal = signal
    this.#time = time
    const task = engine.mustTask(taskId)
    this.#talk = new TaskTalk(engine, task, model)
    this.#ask = askInRoom(this.#talk, taskRoom(engine, model, task), model, tokensBeside(task))
    const last = this.#lastMessage()
    this.#turn = last ? engine.store.listTurnCalls(taskId, last.seq).map(call => call.id) : []
  }

  async loop(): Promise<void> {
    let next = this.#engine.atomic(() => this.#proceed())
    while (next) next = await this.#waitFor(next)
  }

  #waitFor(next: Next): Promise<Next | undefined> {
    switch (next.kind) {
      case 'foresee':
        return this.#lookAhead(next.call)
      case 'execute':
        return this.#runTool(next.call)
      case 'wait':
        return this.#waitForTurn(next.call)
      case 'model':
        return this.#askModel(next.request)
      case 'end':
        return this.#end()
    }
  }

  async #lookAhead(call: JudgedCall): Promise<Next | undefined> {
    const seen = await foreseeCall(this.#engine, call, this.#signal)
    if (!seen) return undefined
    const alike = await alikeSteps(this.#engine, call, seen, this.#signal)
    return this.#goOnAfter(() => this.#mayGoOn() && askForeseen(this.#engine, call, seen, alike) === 'done')
  }

  async #waitForTurn(call: JudgedCall): Promise<Next | undefined> {
    await this.#time.without(untilFree(this.#engine, call, this.#signal))
    return this.#goOnAfter(() => true)
  }

  async #runTool(call: JudgedCall): Promise<Next | undefined> {
    const execution = executeCall(this.#engine, call, this.#signal)
    const result = await (call.tool.mayTakeHours ? this.#waitForProgram(execution) : execution)
    if (!result) return undefined
    return this.#goOnAfter(() => concludeCall(this.#engine, call, result, this.#signal) === 'done')
  }

  /** It may take hours, in which others can work. */
  async #waitForProgram<T>(execution: Promise<T>): Promise<T> {
    const run = this.#engine.running.get(this.#taskId)
    const setSlotLeft = (hasLeftSlot: boolean) => {
      if (run) run.hasLeftSlot = hasLeftSlot
    }
    const leaveSlot = () => {
      setSlotLeft(true)
      this.#engine.schedule()
    }
    const timer = setTimeout(leaveSlot, this.#engine.options.programSlotMs).unref()
    try {
      return await this.#time.without(execution)
    } finally {
      clearTimeout(timer)
      setSlotLeft(false)
    }
  }

  async #askModel(request: Omit<ModelRequest, 'messages'>): Promise<Next | undefined> {
    let isReading = false
    const tellReading = (share: number | null) =>
      this.#engine.emit({ type: 'task.reading', taskId: this.#taskId, share })
    const onReading = (share: number) => {
      isReading = true
      tellReading(share)
    }
    const ask = () =>
      this.#ask(() =>
        this.#model.step({ ...request, messages: this.#talk.messages }, this.#signal, onReading),
      )
    const step = await callModel(this.#engine, this.#taskId, this.#model, ask, this.#signal)
    if (isReading) tellReading(null)
    return step && this.#goOnAfter(() => this.#takeStep(step))
  }

  /**
   * Records what a wait gave and, unless that ends the run, goes on: all in one commit. What a tool did and what a
   * step cost are recorded also when going on fails.
   */
  #goOnAfter(record: () => boolean): Next | undefined {
    try {
      return this.#engine.atomic(() => (record() ? this.#proceed() : undefined))
    } catch (error) {
      this.#engine.atomic(record)
      throw error
    }
  }

  /**
   * Goes on to the next tool or model step that the run has to wait for. An earlier run may have left a turn half
   * resolved, so its calls are always gone through from the first.
   */
  #proceed(): Next | undefined {
    if (!this.#mayGoOn()) return undefined
    for (const callId of this.#turn) {
      const resolved = resolveCall(this.#engine, this.#taskId, callId)
      if (resolved === 'done') continue
      return typeof resolved === 'string' ? undefined : resolved
    }
    if (this.#turn.length === 0 && this.#hasEnded()) return { kind: 'end' }
    const request = this.#nextRequest()
    return request && { kind: 'model', request }
  }

  /** Answers the last turn and asks for the next step, unless the run has to end here. */
  #nextRequest(): Omit<ModelRequest, 'messages'> | undefined {
    const problem = this.#turn.length > 0 ? (this.#repeatedFailure() ?? this.#circle()) : undefined
    if (this.#turn.length > 0) this.#sendResults()
    else this.#nudge()
    if (problem) {
      pauseNow(this.#engine, this.#taskId, 'error', problem)
      return undefined
    }
    if (this.#pausedByBudget() || this.#givesWay()) return undefined
    this.#flushNotes()
    const task = this.#engine.mustTask(this.#taskId)
    return {
      system: task.systemPrompt ?? '',
      tools: task.toolSpecs,
      maxTokens: this.#engine.options.maxTokensPerStep,
      effort: this.#engine.agentFor(task).model.effort,
    }
  }

  #repeatedFailure(): RepeatedFailure | undefined {
    const last = this.#engine.mustCall(this.#turn.at(-1) ?? '')
    // What the user has just written may help.
    if (last.state === 'succeeded' || hasUnread(this.#engine, this.#taskId)) return undefined
    const { store, redactor } = this.#engine
    const failure = repeatedFailure(store.listToolCalls(this.#taskId, last.seq - MAX_EQUAL_FAILURES))
    if (!failure) return undefined
    // A model that can't end its task has said in vain what came of it.
    const summary = isRecord(last.input) ? textIn(last.input, 'summary') : ''
    const said = summary ? redactor.redact(summary, 'model') : latestWords(this.#engine, this.#taskId)
    return { ...failure, said, isLocal: this.#isLocal }
  }

  #circle(): RepeatedStep | undefined {
    const { registry } = this.#engine
    const calls = this.#turn.map(callId => this.#engine.mustCall(callId))
    this.#latest = [...this.#latest, ...calls].slice(-CIRCLE_CALLS)
    const circle = circleIn(this.#latest, ({ tool, action }) => {
      const { category = '' } = registry.resolve(tool)?.tool ?? {}
      return HANDS.includes(category) && action?.class !== 'observe'
    })
    if (!circle || hasUnread(this.#engine, this.#taskId)) return undefined
    const { times, round } = circle
    const step = this.#engine.redactor.redact(
      round.map(({ action, tool }) => action?.summary ?? tool).join(', then '),
    )
    const said = latestWords(this.#engine, this.#taskId)
    return { kind: 'repeated_step', times, step, said, isLocal: this.#isLocal }
  }

  /** Gives whether the run goes on. */
  #takeStep(step: ModelStep): boolean {
    this.#turn = recordStep(this.#engine, this.#taskId, step)
    this.#lost = step.gotNowhere || lacksRoom(step, CROWDED) ? this.#lost + 1 : 0
    if (!this.#mayGoOn()) return false
    const task = this.#engine.mustTask(this.#taskId)
    if (task.state === 'planning') transition(this.#engine, task, 'running')
    if (this.#turn.length === 0 && step.gotNowhere) this.#say(GOT_NOWHERE)
    // A model that lost itself finds back once at most, and meanwhile other tasks on this computer wait for it.
    if (this.#lost === MAX_LOST) {
      // Who thinks on and on with most of the room free isn't short of it.
      const isTooLong = lacksRoom(step, 0.5) && step.gotNowhere !== 'repeats'
      const crowded = isTooLong && crowdedOut(this.#engine, this.#taskId, this.#model)
      if (crowded) pauseNow(this.#engine, this.#taskId, 'error', crowded)
      else
        this.#pauseForModel(isTooLong || !step.gotNowhere ? 'no_room' : IN_VAIN[step.gotNowhere], this.#lost)
      return false
    }
    if (this.#turn.length > 0 || step.gotNowhere) return true
    if (step.stopReason === 'refusal') {
      const { category = null, explanation = null } = step.refusal ?? {}
      failTask(this.#engine, this.#taskId, { kind: 'refused', category, explanation })
      return false
    }
    if (step.stopReason === 'max_tokens' || step.stopReason === 'pause_turn') this.#say(CUT_OFF)
    return true
  }

  get #isLocal(): boolean {
    return this.#model.id === 'local'
  }

  #pauseForModel(kind: WithoutResult['kind'], times: number): void {
    pauseNow(this.#engine, this.#taskId, 'error', { kind, times, isLocal: this.#isLocal })
  }

  /** Every wait lets others pause, cancel or stop the task. */
  #mayGoOn(): boolean {
    return !this.#signal.aborted && isAtWork(this.#engine.mustTask(this.#taskId).state)
  }

  #lastMessage(): StoredMessage | undefined {
    return this.#engine.store.listMessages(this.#taskId).at(-1)
  }

  /** Whether a model that was reminded often enough has nothing more to say than its last words. */
  #hasEnded(): boolean {
    const { store, options } = this.#engine
    // What the user wrote meanwhile is the better reminder.
    if (this.#lastMessage()?.message.role !== 'assistant' || hasUnread(this.#engine, this.#taskId))
      return false
    if (this.#nudges === options.nudgeLimit) return true
    // They were its last already when the user was asked what came late.
    const last = store.listToolCalls(this.#taskId).at(-1)
    return store
      .listApprovals({ taskId: this.#taskId, states: ['approved', 'rejected'] })
      .some(({ late, toolCallId }) => late?.isLast && toolCallId === last?.id)
  }

  /** Takes the model's last words as the task's result, once its steps have done all that they put off. */
  async #end(): Promise<Next | undefined> {
    const engine = this.#engine
    const left = await finishTools(engine, this.#taskId, this.#signal).catch(() => undefined)
    return this.#goOnAfter(() => {
      const last = engine.store.listToolCalls(this.#taskId).at(-1)
      if (!this.#mayGoOn()) return false
      if (typeof left === 'string') {
        // What the model said last may not be so.
        this.#say(`Velmora: ${left}`)
        return true
      }
      if (left && last) askLate(engine, last, left)
      else if (!finishWithoutCompletion(engine, this.#taskId))
        this.#pauseForModel('no_answer', this.#nudges + 1)
      return false
    })
  }

  /** Reminds a model that ended its turn without a call. */
  #nudge(): void {
    const last = this.#lastMessage()
    if (last?.message.role !== 'assistant' || hasUnread(this.#engine, this.#taskId)) return
    this.#nudges++
    this.#say(NUDGE)
  }

  /** One message answers the whole turn. Notes that came meanwhile ride along. */
  #sendResults(): void {
    const results = this.#turn.map((callId): ToolResultInput => {
      const call = this.#engine.mustCall(callId)
      return {
        modelCallId: call.modelCallId,
        isError: call.state !== 'succeeded',
        content: this.#resultContent(call),
        ...(call.action && { summary: this.#engine.redactor.redact(call.action.summary, 'model') }),
      }
    })
    this.#append(this.#model.toolResultsMessage(results, this.#takeNotes()))
    for (const callId of this.#turn) this.#engine.resultImages.delete(callId)
    this.#turn = []
  }

  #resultContent(call: ToolCall): ToolResultInput['content'] {
    const text = call.resultText ?? endingText(call.id, failed('No result was recorded for this call.'))
    return [{ type: 'text', text }, ...(this.#engine.resultImages.get(call.id)?.images ?? [])]
  }

  #flushNotes(): void {
    const notes = this.#takeNotes()
    if (notes.length === 0) return
    const text = notes.join('\n\n')
    if (this.#lastMessage()?.message.role === 'user') this.#append(this.#model.operatorNote(text))
    else this.#say(`Velmora: ${text}`)
  }

  #takeNotes(): readonly string[] {
    const task = this.#engine.mustTask(this.#taskId)
    const notes = [...task.pendingNotes, ...userMessages(this.#engine, task, this.#model)]
    if (notes.length > 0) this.#engine.updateTask(this.#taskId, { pendingNotes: [], unread: [] })
    return notes
  }

  #say(text: string): void {
    this.#append(this.#model.userMessage(text))
  }

  #append(message: TranscriptMessage): void {
    this.#engine.store.appendMessage(this.#taskId, message)
  }

  #pausedByBudget(): boolean {
    const engine = this.#engine
    const task = engine.mustTask(this.#taskId)
    const agent = engine.agentFor(task)
    const usage = { ...task.usage, costUsd: subtreeCostUsd(engine, task), activeMs: this.#activeMs(task) }
    const limited = { budget: budgetWith(this.#model, agent.id, task.budget), usage }
    const budget = checkBudget(limited, agent, engine.store, engine.clock.now())
    if (budget.ok) return false
    // The user decides anew about what they asked for themselves; a schedule has their word for each day.
    const passes = budget.scope !== 'task' && rootOrigin(engine, task).kind === 'schedule'
    const cause = { kind: 'budget', ...budget.reached } as const
    pauseNow(engine, this.#taskId, 'budget', cause, passes ? 'daily_budget' : null)
    return true
  }

  /** Where a task may take hours, it doesn't let those wait that its agent could do meanwhile. */
  #givesWay(): boolean {
    const engine = this.#engine
    const task = engine.mustTask(this.#taskId)
    if (!hasHadItsTurn(task, this.#activeMs(task))) return false
    const waiting = engine.store.listTasks({ states: ['queued'] })
    const isFirst = (other: Task) =>
      other.agentId === task.agentId && !hasHadItsTurn(other, other.usage.activeMs)
    if (!waiting.some(isFirst)) return false
    transition(engine, task, 'queued', { stateReason: null })
    return true
  }

  #activeMs({ usage }: Task): number {
    return usage.activeMs + this.#time.ms
  }
}
