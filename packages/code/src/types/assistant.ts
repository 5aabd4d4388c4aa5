import type { FileVersion } from './files.ts'

/** A model that the user may choose: "local:MODEL:VARIANT" or "anthropic:MODEL". */
export interface CodeModelOption {
  readonly key: string
  readonly label: string
  readonly source: 'local' | 'anthropic'
  readonly available: boolean
  readonly running: boolean
  readonly coding: boolean
  readonly uncensored: boolean
  /** Why it isn't available. */
  readonly reason: string | null
  readonly sizeBytes: number | null
}

export type ChatMode = 'ask' | 'agent'

export interface ChatMessage {
  readonly role: 'user' | 'assistant'
  readonly content: string
  /** The request that an answer came from, by which all is known that was read and done for it. */
  readonly chatId?: string
}

export interface CodeChatInput {
  readonly mode: ChatMode
  /** 1 to 80, each as long as `CODE_LIMITS` allows. */
  readonly messages: readonly ChatMessage[]
  readonly model: string
  readonly context?: ChatContext
  /** The agent runs commands without asking. */
  readonly autoRun?: boolean
}

/** What the user sees in the editor while asking. */
export interface ChatContext {
  readonly activeFile?: string
  /** As long as a message at most. */
  readonly selection?: string
  readonly cursorLine?: number
  /** Further files to read, at most 12. */
  readonly files?: readonly string[]
  /** What the user has typed in these files and not saved yet. */
  readonly unsaved?: readonly UnsavedText[]
}

export interface UnsavedText {
  readonly path: string
  /** The whole text. */
  readonly text: string
}

export interface InlineEditInput {
  readonly path: string
  readonly instruction: string
  /** The text to rewrite, or nothing to write at the cursor. */
  readonly selection: string
  readonly before: string
  readonly after: string
  readonly model: string
}

/** What the agent does with one of its tools. A later event with the same id replaces the earlier one. */
export interface CodeToolStep {
  readonly id: string
  readonly name: string
  readonly title: string
  readonly state: 'running' | 'done' | 'failed' | 'needs_approval' | 'denied'
  readonly output: string | null
  /** The file that it is about. */
  readonly path?: string
}

/** What comes of a request. The last event of each is exactly one "done" or "error". */
export type CodeAiEvent = { readonly chatId: string } & (
  | { readonly t: 'delta' | 'reasoning'; readonly content: string }
  /** The files that the model has read whole. It may write them anew. */
  | { readonly t: 'knows'; readonly files: readonly string[] }
  /** The model can't answer for now and is asked again by itself. A text that it was writing begins anew. */
  | { readonly t: 'waiting'; readonly reason: string }
  | { readonly t: 'tool'; readonly tool: CodeToolStep }
  | {
      readonly t: 'edit'
      readonly path: string
      /** None when the agent created the file. */
      readonly before: string | null
      /** None when one of its commands deleted the file. */
      readonly after: string | null
      /** The version that was changed, if it is known. */
      readonly replaced: FileVersion | null
      readonly version: FileVersion | null
    }
  | {
      readonly t: 'done'
      readonly ms: number
      /** None when the model didn't say, or when the request was cancelled. */
      readonly tokens: number | null
      /** 0 when the request was cancelled. */
      readonly steps: number
      /** The answer reached the longest length that was allowed, and its end is missing. */
      readonly cut?: boolean
    }
  | {
      readonly t: 'error'
      readonly message: string
      /** The model would not answer, and wouldn't either if it read the question again. */
      readonly declined?: boolean
    }
)
