import { useState } from 'react'
import { holdUnsaved } from '../store/unsaved.ts'

/** What was typed but not sent, by task, for as long as the page lives. */
const drafts = new Map<string, string>()
holdUnsaved(() => drafts.size > 0)

/** The reply to a task, which waits while the user looks at something else. */
export function useReplyDraft(taskId: string): readonly [text: string, write: (text: string) => void] {
  const [text, setText] = useState(() => drafts.get(taskId) ?? '')
  const write = (next: string) => {
    if (next) drafts.set(taskId, next)
    else drafts.delete(taskId)
    setText(next)
  }
  return [text, write]
}
