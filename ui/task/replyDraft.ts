import { useDraft } from '../store/drafts.ts'

interface Draft {
  readonly text: string
  /** The question that was open when it was begun. */
  readonly question: string | null
}

const EMPTY: Draft = { text: '', question: null }

export interface ReplyDraft {
  readonly text: string
  /** It was begun in view of the open question. What was meant as the next message must not answer it. */
  readonly isAnswer: boolean
  write(text: string): void
}

/** The reply to a task, which waits while the user looks at something else. */
export function useReplyDraft(taskId: string, question: string | undefined): ReplyDraft {
  const [draft, setDraft] = useDraft(`reply/${taskId}`, EMPTY)
  const write = (text: string) =>
    setDraft(text ? { text, question: draft.text ? draft.question : (question ?? null) } : EMPTY)
  const isAnswer = question !== undefined && (draft.text === '' || draft.question === question)
  return { text: draft.text, isAnswer, write }
}
