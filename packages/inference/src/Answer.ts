import type { JsonRecord, RoomTaken, StopReason } from '@velmora/core/types'

/** A piece of an answer that streams. The last one is always "done". */
export type AnswerPiece =
  | { readonly type: 'delta'; readonly content?: string; readonly reasoning?: string }
  | ({ readonly type: 'done' } & AnswerEnd)

/** Hears an answer while it comes. */
export interface AnswerListener {
  readonly onText: (piece: string) => void
  readonly onReasoning?: (piece: string) => void
}

export interface Answer extends AnswerEnd {
  readonly text: string
  readonly reasoning: string
  readonly calls: readonly ToolCall[]
  /** It was cut off while it only thought or repeated itself. */
  readonly gotNowhere: boolean
  readonly roomTaken?: RoomTaken | undefined
}

export interface AnswerEnd {
  /** "other" also when the service ended the answer without a word. */
  readonly stopReason: StopReason
  /** Null when the service didn't tell. */
  readonly usage: AnswerUsage | null
}

/** Each token counts once, so the input holds none of those that went into the service's cache or came from it. */
export interface AnswerUsage {
  readonly inputTokens: number
  readonly outputTokens: number
  readonly cacheWriteTokens: number
  readonly cacheReadTokens: number
}

export interface ToolCall {
  readonly id: string
  readonly name: string
  /** What isn't a JSON record stays visible in it, for the tool's own check. */
  readonly args: JsonRecord
}
