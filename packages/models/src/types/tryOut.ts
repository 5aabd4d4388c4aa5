export interface TokenUsage {
  readonly promptTokens: number
  readonly completionTokens: number
}

/** One piece of an answer in the try-out chat. Every chat ends with one "done" or "error". */
export type TryChatEvent =
  | { readonly t: 'delta'; readonly id: string; readonly content?: string; readonly reasoning?: string }
  | {
      readonly t: 'done'
      readonly id: string
      readonly finish: 'stop' | 'length' | 'cancelled'
      /** Since the question. */
      readonly ms: number
      readonly usage: TokenUsage | null
    }
  | { readonly t: 'error'; readonly id: string; readonly message: string }
