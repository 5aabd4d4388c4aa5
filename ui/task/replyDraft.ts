import { BOXES, type OpenQuestion } from '../../src/shared/bridge/index.ts'
import { afterSent } from '../store/afterSent.ts'
import { drafts, useDraft } from '../store/drafts.ts'
import { inPlaceOf } from '../store/inPlaceOf.ts'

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
  /** Takes away what was sent. What was written meanwhile answers no question. */
  takeSent(text: string): void
}

/** The reply to a task, which waits while the user looks at something else. */
export function useReplyDraft(taskId: string, asked: OpenQuestion | undefined): ReplyDraft {
  const question = asked?.toolCallId
  const [draft, setDraft, latest] = useDraft(placeOf(taskId), EMPTY, asked?.wantsSecret)
  const write = (text: string) =>
    setDraft(text ? { text, question: draft.text ? draft.question : (question ?? null) } : EMPTY)
  const isAnswer = question !== undefined && (draft.text === '' || draft.question === question)
  const takeSent = (sent: string) => setDraft({ text: afterSent(latest().text, sent), question: null })
  return { text: draft.text, isAnswer, write, takeSent }
}

/** Puts what the user has begun to write elsewhere into the reply to a task, where they go on with it. */
export function moveToReply(taskId: string, text: string): void {
  if (!text) return
  const place = BOXES + placeOf(taskId)
  const begun = inPlaceOf(EMPTY, drafts.get(place))?.text
  drafts.set(place, { text: begun ? `${begun}\n${text}` : text, question: null } satisfies Draft)
}

/** Takes what the user has begun to write to a task along to the one that goes on from it. */
export function takeReplyAlong(from: string, to: string): void {
  const place = BOXES + placeOf(from)
  moveToReply(to, inPlaceOf(EMPTY, drafts.get(place))?.text ?? '')
  drafts.set(place, undefined)
}

function placeOf(taskId: string): string {
  return `reply/${taskId}`
}
