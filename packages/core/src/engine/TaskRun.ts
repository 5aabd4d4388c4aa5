import type { ModelProvider, ModelStep, ToolResultInput, TranscriptMessage } from '../agent/contract.ts'
import { checkBudget } from '../budget/checkBudget.ts'
import type { StoredMessage } from '../store/records.ts'
import type { Agent } from '../types/agent.ts'
import type { ToolCall } from '../types/toolCall.ts'
import { endingText, failed } from './callEndings.ts'
import { callModel } from './callModel.ts'
import type { EngineContext } from './context.ts'
import { subtreeCostUsd } from './family.ts'
import { resultWithoutCompletion } from './lastWords.ts'
import { completeTask, failTask, pauseNow } from './lifecycle.ts'
import { recordStep } from './recordStep.ts'
import { type CallOutcome, resolveCall } from './resolveCall.ts'
import { isAtWork } from './states.ts'
import { CUT_OFF, NUDGE } from './taskTexts.ts'
import { transition } from './transition.ts'

/** The agent loop of one run: ask the model for a step, resolve the calls that it proposes, answer with results. */
export class TaskRun {
  readonly #engine: EngineContext
  readonly #taskId: string
  readonly #agent: Agent
  readonly #model: ModelProvider
  readonly #signal: AbortSignal
  readonly #startedAt: number
  #nudges = 0

  constructor(
    engine: EngineContext,
    taskId: string,
    agent: Agent,
    model: ModelProvider,
    signal: AbortSignal,
    startedAt: number,
  ) {
    this.#engine = engine
    this.#taskId = taskId
    this.#agent = agent
    this.#model = model
    this.#signal = signal
    this.#startedAt = startedAt
  }

  async loop(): Promise<void> {
    const { store, options } = this.#engine
    while (this.#mayGoOn()) {
      const last = this.#lastMessage()
      if (last?.message.role === 'assistant') {
        // An earlier run may have left the turn half resolved.
        const turn = store.listTurnCalls(this.#taskId, last.seq).map(call => call.id)
        if (turn.length > 0) {
          if ((await this.#resolveTurn(turn)) !== 'done') return
          this.#sendResults(turn)
          continue
        }
        if (this.#nudges === options.nudgeLimit) {
          completeTask(this.#engine, this.#taskId, resultWithoutCompletion(last.message))
          return
        }
        this.#nudges++
        this.#say(NUDGE)
      }
      if (this.#pausedByBudget()) return
      this.#flushNotes()
      const step = await this.#askModel()
      if (!step) return
      recordStep(this.#engine, this.#taskId, this.#agent.id, step)
      if (!this.#mayGoOn()) return
      this.#leavePlanning()
      if (step.toolCalls.length > 0) continue
      if (step.stopReason === 'refusal') {
        failTask(this.#engine, this.#taskId, refusalText(step))
        return
      }
      if (step.stopReason === 'max_tokens' || step.stopReason === 'pause_turn') this.#say(CUT_OFF)
    }
  }

  /** Every wait lets others pause, cancel or stop the task. */
  #mayGoOn(): boolean {
    return !this.#signal.aborted && isAtWork(this.#engine.mustTask(this.#taskId).state)
  }

  #lastMessage(): StoredMessage | undefined {
    return this.#engine.store.listMessages(this.#taskId).at(-1)
  }

  async #resolveTurn(turn: readonly string[]): Promise<CallOutcome> {
    for (const callId of turn) {
      if (this.#signal.aborted) return 'aborted'
      const outcome = await resolveCall(this.#engine, this.#taskId, this.#agent, callId, this.#signal)
      if (outcome !== 'done') return outcome
    }
    return 'done'
  }

  /** One message answers the whole turn. Notes that came meanwhile ride along. */
  #sendResults(turn: readonly string[]): void {
    const results = turn.map((callId): ToolResultInput => {
      const call = this.#engine.mustCall(callId)
      return {
        modelCallId: call.modelCallId,
        isError: call.state !== 'succeeded',
        content: this.#resultContent(call),
      }
    })
    this.#deliverNotes(notes => this.#append(this.#model.toolResultsMessage(results, notes)))
    for (const callId of turn) this.#engine.resultImages.delete(callId)
  }

  #resultContent(call: ToolCall): ToolResultInput['content'] {
    const text = call.resultText ?? endingText(call.id, failed('No result was recorded for this call.'))
    return [{ type: 'text', text }, ...(this.#engine.resultImages.get(call.id)?.images ?? [])]
  }

  #flushNotes(): void {
    this.#deliverNotes(notes => {
      if (notes.length === 0) return
      const text = notes.join('\n\n')
      if (this.#lastMessage()?.message.role === 'user') this.#append(this.#model.operatorNote(text))
      else this.#say(`Velmora: ${text}`)
    })
  }

  /** A note reaches the model exactly once, also when the program ends in between. */
  #deliverNotes(deliver: (notes: readonly string[]) => void): void {
    const { pendingNotes } = this.#engine.mustTask(this.#taskId)
    if (pendingNotes.length === 0) {
      deliver(pendingNotes)
      return
    }
    this.#engine.store.transaction(() => {
      deliver(pendingNotes)
      this.#engine.updateTask(this.#taskId, { pendingNotes: [] })
    })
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
    const usage = {
      ...task.usage,
      costUsd: subtreeCostUsd(engine, task),
      activeMs: task.usage.activeMs + Date.now() - this.#startedAt,
    }
    const budget = checkBudget({ ...task, usage }, this.#agent, engine.store, engine.clock.now())
    if (budget.ok) return false
    const message = `${budget.reason} Raise the budget or resume to continue.`
    pauseNow(engine, this.#taskId, 'budget', message)
    return true
  }

  #askModel(): Promise<ModelStep | undefined> {
    const { systemPrompt, toolSpecs } = this.#engine.mustTask(this.#taskId)
    const request = {
      system: systemPrompt ?? '',
      tools: toolSpecs,
      messages: this.#engine.store.listMessages(this.#taskId).map(({ message }) => message),
      maxTokens: this.#engine.options.maxTokensPerStep,
      effort: this.#agent.model.effort,
    }
    return callModel(this.#engine, this.#taskId, this.#model, request, this.#signal)
  }

  #leavePlanning(): void {
    const task = this.#engine.mustTask(this.#taskId)
    if (task.state === 'planning') transition(this.#engine, task, 'running')
  }
}

function refusalText({ refusal }: ModelStep): string {
  const category = refusal?.category ? ` (${refusal.category})` : ''
  const explanation = refusal?.explanation ? ` ${refusal.explanation}` : ''
  return `The model declined to continue this task${category}.${explanation}`
}
