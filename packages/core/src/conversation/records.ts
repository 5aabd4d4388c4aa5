import type { ToolCallState } from '../types/toolCall.ts'

/** One thing that was said in a conversation. */
export interface Said {
  readonly who: 'user' | 'agent'
  readonly text: string
  /** A remark on the way, which the page keeps closed. */
  readonly note?: true
  /** With these words the user turned down this step. */
  readonly refused?: string
  /** The task ended before its agent could read it. */
  readonly unread?: true
}

export interface EarlierStep {
  readonly toolCallId: string
  readonly summary: string
  readonly state: ToolCallState
  /** It did more than look. */
  readonly changes: boolean
}

/** What was said and done in one task of a conversation, in its order. */
export interface ConversationPart {
  /** Null for turns of which Velmora kept only the words. */
  readonly taskId: string | null
  readonly at: string | null
  /** The name of the schedule that it was a run of. */
  readonly schedule?: string
  readonly said: readonly Said[]
  readonly steps: readonly EarlierStep[]
  /** Why it ended without being completed. */
  readonly ending: string | null
}
