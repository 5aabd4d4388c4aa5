import { sleep2 } from '@velmora/ground'
import type { Json, JsonRecord } from '@velmora/ground/json'
import type {
  ModelProvider,
  ModelRefusal,
  ModelRequest,
  ModelStep,
  NoProgress,
  Readiness,
  RoomTaken,
  StopReason,
} from './contract.ts'
import { blockMessages, TranscriptView } from './transcript.ts'

/** One reply of the script. The stop reason follows from the calls unless it is given. */
export interface ScriptedTurn {
  readonly text?: string
  readonly toolCalls?: readonly { readonly name: string; readonly input: JsonRecord }[]
  readonly progress?: readonly string[]
  readonly stopReason?: StopReason
  readonly gotNowhere?: NoProgress
  readonly roomTaken?: RoomTaken
  readonly refusal?: ModelRefusal
  readonly costUsd?: number
  readonly delayMs?: number
}

/** Turns in order, or one function that answers every step. */
export type Script =
  | readonly (ScriptedTurn | ((view: TranscriptView) => ScriptedTurn))[]
  | ((view: TranscriptView, step: number) => ScriptedTurn)

/** Plays a script in place of a model, so that the whole road of a task runs without one. */
export class ScriptedProvider implements ModelProvider {
  readonly id = 'scripted'
  readonly model = 'scripted-test-model'
  readonly userMessage = blockMessages.userMessage
  readonly operatorNote = blockMessages.operatorNote
  readonly toolResultsMessage = blockMessages.toolResultsMessage
  /** Every request received, for inspection. */
  readonly requests: ModelRequest[] = []
  readonly #script: Script
  #index = 0
  #calls = 0

  constructor(script: Script) {
    this.#script = script
  }

  get stepsTaken(): number {
    return this.#index
  }

  ready(): Readiness {
    return { ok: true }
  }

  async step(request: ModelRequest, signal: AbortSignal): Promise<ModelStep> {
    this.requests.push(request)
    const turn = this.#turnFor(new TranscriptView(request))
    if (turn.delayMs) await sleep2(turn.delayMs, signal)
    signal.throwIfAborted()
    // Only now is the turn used up: a cancelled one is played again.
    this.#index++

    const toolCalls = (turn.toolCalls ?? []).map(call => ({ id: `toolu_s${++this.#calls}`, ...call }))
    const content: Json[] = toolCalls.map(({ id, name, input }) => ({ type: 'tool_use', id, name, input }))
    if (turn.text) content.unshift({ type: 'text', text: turn.text })
    return {
      assistant: { role: 'assistant', content },
      toolCalls,
      text: turn.text ?? '',
      progress: turn.progress ?? [],
      stopReason: turn.stopReason ?? (toolCalls.length > 0 ? 'tool_use' : 'end_turn'),
      gotNowhere: turn.gotNowhere,
      ...(turn.roomTaken && { roomTaken: turn.roomTaken }),
      ...(turn.refusal && { refusal: turn.refusal }),
      usage: {
        model: this.model,
        inputTokens: 0,
        outputTokens: 0,
        cacheReadTokens: 0,
        cacheWriteTokens: 0,
        costUsd: turn.costUsd ?? 0,
      },
    }
  }

  #turnFor(view: TranscriptView): ScriptedTurn {
    if (typeof this.#script === 'function') return this.#script(view, this.#index)
    const entry = this.#script[this.#index]
    if (!entry) {
      const message = `Scripted provider ran out of turns at step ${this.#index}.`
      throw Object.assign(new Error(message), { status: 400 })
    }
    return typeof entry === 'function' ? entry(view) : entry
  }
}
