import type { Counted, NoProgress } from '@velmora/core'
import type { JsonRecord } from '@velmora/ground/json'
import type { ToolCall } from '@velmora/inference'

export type CodeTurn = UserTurn | AssistantTurn | ToolTurn

export interface UserTurn {
  readonly role: 'user'
  readonly content: string
  /** What the user sees in the editor while asking; it stands before the question. */
  readonly context?: readonly ContextPart[]
}

export interface AssistantTurn {
  readonly role: 'assistant'
  readonly content: string
  readonly calls?: readonly CodeToolCall[]
}

export interface ToolTurn {
  readonly role: 'tool'
  readonly callId: string
  readonly name: string
  readonly content: string
  /** The file of which the model now knows the whole text. */
  readonly shows?: string
}

export interface ContextPart {
  readonly kind: 'project' | 'file' | 'present'
  readonly text: string
  /** The same as of a tool's result. */
  readonly shows?: string
  /** A file of which this shows only a part, and all that it held. */
  readonly partOf?: { readonly path: string; readonly whole: string }
}

export type CodeToolCall = ToolCall

export interface CodeToolSpec {
  readonly name: string
  readonly description: string
  /** A JSON Schema of an object. */
  readonly parameters: JsonRecord
}

/** A streamed reply, once it is whole. */
export interface Reply extends Counted {
  readonly text: string
  /** Those of the answer, if the service counted them. */
  readonly tokens: number | null
  /** The answer reached the longest length that was allowed, and its end is missing. */
  readonly cut: boolean
  /** The model won't answer that, or go on with it. */
  readonly declined: boolean
  /** The answer was cut off while the model only thought or repeated itself. */
  readonly gotNowhere: NoProgress | undefined
}

/** One step of an agent. When it was cut, the last call may lack its end. */
export interface ToolStep extends Reply {
  readonly calls: readonly CodeToolCall[]
  readonly reasoning: string
}

export interface ReplyOptions {
  readonly maxTokens?: number
  /** Like `thinking`, only for local models. */
  readonly temperature?: number
  readonly thinking?: boolean
  /** Those that were called earlier in the conversation. None can be called now. */
  readonly earlierTools?: readonly CodeToolSpec[]
}

export const CHARACTERS_PER_TOKEN = 3.5

/** A question with what stands before it. */
export function textOfUser({ context = [], content }: UserTurn): string {
  return [...context.map(({ text }) => text), content].join('\n\n')
}

/** A rough estimate. */
export function tokensOf(text: string): number {
  return Math.ceil(text.length / CHARACTERS_PER_TOKEN)
}
