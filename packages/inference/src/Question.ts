import type { ModelToolSpec, TranscriptMessage } from '@velmora/core/types'

/** What a model is asked, whichever service it answers from. */
export interface Question {
  readonly system: string
  /** In either of the shapes in which tasks keep theirs. */
  readonly messages: readonly TranscriptMessage[]
  readonly tools?: readonly ModelToolSpec[]
  /** False where the tools only explain the calls of earlier turns. */
  readonly mayCall?: boolean
  readonly maxTokens: number
  /** More will be asked after the same beginning, so the service should keep it. */
  readonly goesOn?: boolean
}
