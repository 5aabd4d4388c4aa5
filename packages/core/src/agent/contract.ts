import type { Json } from '@velmora/ground/json'
import type { ContentPart } from '../tools/contract.ts'
import type { Effort } from '../types/agent.ts'
import type { ModelToolSpec, PassingReason } from '../types/task.ts'

/** The engine's only road to a language model. Providers keep no state of a task. */
export interface ModelProvider {
  readonly id: string
  readonly model: string
  /** How many tokens a request and its answer can hold, where it is known. */
  readonly context?: number | undefined
  /** Whether a step can be asked for now; no network. */
  ready(): Readiness
  userMessage(text: string): TranscriptMessage
  /** A note with the operator's authority, in the middle of the conversation. */
  operatorNote(text: string): TranscriptMessage
  /** Every result of one assistant turn in call order, then the notes. */
  toolResultsMessage(results: readonly ToolResultInput[], notes?: readonly string[]): TranscriptMessage
  /** `onReading` hears how much of the request has been read, from 0 to 1, where that takes long enough to tell. */
  step(request: ModelRequest, signal: AbortSignal, onReading?: (share: number) => void): Promise<ModelStep>
  /** Reads what later requests begin with, so that they are answered sooner. Any other request goes first. */
  readAhead?(beginning: RequestBeginning, signal: AbortSignal): Promise<void>
  /** Whether a failure of `step` says that the request was longer than the model can take in. */
  isTooLong?(error: unknown): boolean
  /** How long that request was, where the model's service has counted it. */
  roomTakenBy?(error: unknown): RoomTaken | undefined
  /** Whether its service can be reached. Costs nothing. */
  isReachable?(signal: AbortSignal): Promise<boolean>
  /** What a failed `step` cost all the same: an answer that breaks off is paid for as far as it came. */
  costOfFailure?(error: unknown): ModelUsage | undefined
  /** Turns a failure of `step` into a pause with the provider's own words. */
  explainError?(error: unknown): ErrorExplanation | undefined
}

export type Readiness =
  | { readonly ok: true }
  | ({ readonly ok: false; readonly reason: string; readonly passes?: PassingReason } & PlainWords)

/** The same sentences for somebody who has no task to resume. */
interface PlainWords {
  readonly plain?: string
}

/** One stored message, in the wire shape of the provider that made it. */
export interface TranscriptMessage {
  readonly role: 'user' | 'assistant' | 'system'
  readonly content: Json
}

export interface RequestBeginning {
  readonly system: string
  readonly tools: readonly ModelToolSpec[]
  readonly messages: readonly TranscriptMessage[]
}

export interface ModelRequest extends RequestBeginning {
  readonly maxTokens: number
  readonly effort: Effort
}

/** In tokens: how many a request took up of all that its model takes in at once. */
export interface RoomTaken {
  readonly tokens: number
  readonly context: number
  /** The answer was cut off because the request had left no room for it. */
  readonly cutAnswer?: boolean
}

export interface ModelToolCall {
  readonly id: string
  readonly name: string
  readonly input: Json
}

export type StopReason = 'end_turn' | 'tool_use' | 'max_tokens' | 'refusal' | 'pause_turn' | 'other'

export interface ModelRefusal {
  readonly category: string | null
  readonly explanation: string | null
}

export interface ModelUsage {
  readonly model: string
  readonly inputTokens: number
  readonly outputTokens: number
  readonly cacheReadTokens: number
  readonly cacheWriteTokens: number
  readonly costUsd: number
}

/** What a model did until its answer was cut off. More room wouldn't have helped one that only repeats itself. */
export type NoProgress = 'thinks' | 'repeats'

export interface ModelStep {
  /** To be stored as it is. */
  readonly assistant: TranscriptMessage
  readonly toolCalls: readonly ModelToolCall[]
  readonly text: string
  readonly progress: readonly string[]
  readonly stopReason: StopReason
  readonly gotNowhere?: NoProgress | undefined
  readonly roomTaken?: RoomTaken | undefined
  readonly refusal?: ModelRefusal
  readonly usage: ModelUsage
}

export interface ToolResultInput {
  readonly modelCallId: string
  readonly isError: boolean
  readonly content: readonly ContentPart[]
  /** What the call did, in words, to stand in place of its pictures later on. */
  readonly summary?: string
}

export interface ErrorExplanation extends PlainWords {
  readonly pause: true
  readonly message: string
  /** Only of a failure that passes by itself. */
  readonly passes?: PassingReason
}

/** A running local model server, as its users see it. */
export interface LocalEndpoint {
  readonly baseUrl: string
  readonly apiKey: string
  readonly model: string
  /** The context length in tokens that the server was started with. */
  readonly context?: number
  /** There was too little memory for a longer one, which may change. */
  readonly lacksMemory?: boolean
}
