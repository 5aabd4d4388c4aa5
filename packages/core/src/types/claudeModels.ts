interface ClaudeModel {
  readonly name: string
  /** US dollars per million tokens, like the prices below. */
  readonly input: number
  readonly output: number
  readonly cacheWrite: number
  readonly cacheRead: number
}

/** Claude's models. A new one takes a row here, and a place below if the user may choose it. */
export const MODEL_PRICES = {
  'claude-opus-5-5': { name: 'Claude Opus 5.5', input: 4, output: 20, cacheWrite: 5, cacheRead: 0.2 },
  'claude-opus-5': { name: 'Claude Opus 5', input: 5, output: 25, cacheWrite: 6.25, cacheRead: 0.5 },
  'claude-sonnet-5-5': { name: 'Claude Sonnet 5.5', input: 2, output: 10, cacheWrite: 2.5, cacheRead: 0.2 },
  'claude-haiku-5-5': {
    name: 'Claude Haiku 5.5',
    input: 0.1,
    output: 0.5,
    cacheWrite: 0.125,
    cacheRead: 0.01,
  },
  'claude-fable-5-1': { name: 'Claude Fable 5.1', input: 10, output: 50, cacheWrite: 12.5, cacheRead: 0.25 },
  'claude-opus-4-8': { name: 'Claude Opus 4.8', input: 5, output: 25, cacheWrite: 6.25, cacheRead: 0.5 },
} as const satisfies Readonly<Record<string, ClaudeModel>>

export type ClaudeModelId = keyof typeof MODEL_PRICES

/** What the code assistant and the council let the user choose from, each in the order in which it shows them. */
export const OFFERED_MODELS: Readonly<Record<'assistant' | 'council', readonly ClaudeModelId[]>> = {
  assistant: ['claude-opus-5-5', 'claude-sonnet-5-5', 'claude-haiku-5-5'],
  council: ['claude-sonnet-5-5', 'claude-haiku-5-5', 'claude-opus-5-5'],
}
