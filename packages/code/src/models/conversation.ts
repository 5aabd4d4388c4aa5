import type { LocalEndpoint } from '@velmora/core/types'
import type { JsonRecord } from '@velmora/ground/json'

/** Where a request for a model goes. */
export type CodeModelTarget = LocalTarget | AnthropicTarget

export interface LocalTarget extends LocalEndpoint {
  readonly kind: 'local'
}

export interface AnthropicTarget {
  readonly kind: 'anthropic'
  readonly model: string
  readonly key: string
}

export type CodeTurn =
  | { readonly role: 'user'; readonly content: string }
  | { readonly role: 'assistant'; readonly content: string; readonly calls?: readonly CodeToolCall[] }
  | { readonly role: 'tool'; readonly callId: string; readonly name: string; readonly content: string }

export interface CodeToolCall {
  readonly id: string
  readonly name: string
  readonly args: JsonRecord
}

export interface CodeToolSpec {
  readonly name: string
  readonly description: string
  /** A JSON Schema of an object. */
  readonly parameters: JsonRecord
}

/** A streamed reply, once it is whole. */
export interface Reply {
  readonly text: string
  /** As the service counted them, if it did. */
  readonly tokens: number | null
  /** The reply reached the longest length that was allowed, and its end is missing. */
  readonly cut: boolean
}

/** One step of an agent. */
export interface ToolStep {
  readonly text: string
  readonly calls: readonly CodeToolCall[]
  readonly tokens: number | null
  readonly reasoning: string
  /** Like that of a reply; the last call may lack its end. */
  readonly cut: boolean
}

export interface ReplyOptions {
  readonly maxTokens?: number
  /** Like `thinking`, only for local models. */
  readonly temperature?: number
  readonly thinking?: boolean
}

export interface ReplyListener {
  readonly onText: (piece: string) => void
  readonly onReasoning: (piece: string) => void
}

/** A rough estimate. */
export function tokensOf(text: string): number {
  return Math.ceil(text.length / 3.5)
}
