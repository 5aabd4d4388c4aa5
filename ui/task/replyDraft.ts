import { useState } from 'react'
import { holdUnsaved } from '../store/unsaved.ts'

interface Draft {
  readonly text: string
  /** The question that was open when it was begun. */
  readonly question: string | undefined
}

const EMPTY: Draft = { text: '', question: undefined }

/** What was typed but not sent, by task, for as long as the page lives. */
const drafts = new Map<string, Draft>()
holdUnsaved(() => drafts.size > 0)

export interface ReplyDraft {
  readonly text: string
  /** It was begun in view of the open question. What was meant as the next message must not answer it. */
  readonly isAnswer: boolean
  write(text: string): void
}

/** The reply to a task, which waits while the user looks at something else. */
export function useReplyDraft(taskId: string, question: string | undefined): ReplyDraft {
  const [draft, setDraft] = useState(() => drafts.get(taskId) ?? EMPTY)
  const write = (text: string) => {
    const next = { text, question: draft.text ? draft.question : question }
    if (text) drafts.set(taskId, next)
    else drafts.delete(taskId)
    setDraft(next)
  }
  const isAnswer = question !== undefined && (draft.text === '' || draft.question === question)
  return { text: draft.text, isAnswer, write }
}
