import type { JsonRecord, NoProgress, RoomTaken, StopReason } from '@velmora/core/types'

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
  readonly gotNowhere: NoProgress | undefined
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
