import { ANSWER_LIMIT } from '@velmora/core/types'
import { type RefObject, useLayoutEffect, useRef } from 'react'
import type { OpenQuestion, TaskView } from '../../src/shared/bridge/index.ts'
import { ErrorNote, IconButton, sendOnEnter, takeFocus } from '../kit/index.ts'
import { useAction } from '../store/useAction.ts'
import { appStore } from '../store/useAppStore.ts'
import { buildFollowUpIntent, FOLLOW_UP_TEXT_LIMIT, fullNote } from '../text/index.ts'
import { useReplyDraft } from './replyDraft.ts'
import { startAfter } from './startAfter.ts'

interface ReplyDockProps {
  readonly field: RefObject<HTMLTextAreaElement | null>
  readonly task: TaskView
  /** What came of the task, or what it has said so far; the follow-up is told. */
  readonly answer: string | null | undefined
  /** The task is at work or waits for the user, so that a follow-up would be too early. */
  readonly working: boolean
  /** What the agent wants to know; the reply answers it. */
  readonly question: OpenQuestion | undefined
}

/** The task that was started from here last: whoever replied goes on typing there. */
let startedHere: string | null = null

/** Answers the agent's question, or goes on from a task with a new one that knows the conversation. */
export function ReplyDock({ field, task, answer, working, question }: ReplyDockProps) {
  const { text, isAnswer, write } = useReplyDraft(task.id, question?.toolCallId)
  const { busy: sending, error, act } = useAction()
  const tooEarly = working && !isAnswer
  const limit = isAnswer ? ANSWER_LIMIT : FOLLOW_UP_TEXT_LIMIT
  const note = error ?? fullNote(text, limit)
  const blocked = tooEarly || sending || text.trim() === ''
  const dock = useRef<HTMLDivElement>(null)
  useStayAtEnd(dock, `${text}${note}`)
  useLayoutEffect(() => {
    if (startedHere !== task.id) return
    startedHere = null
    if (document.activeElement?.matches('body, h1')) takeFocus(field.current)
  }, [field, task.id])

  const followUp = async () => {
    const created = await startAfter(task, buildFollowUpIntent(text.trim(), task.intent, answer))
    write('')
    startedHere = created.id
    appStore.go({ view: 'task', taskId: created.id })
  }
  const answerQuestion = async () => {
    await velmora.answerClarification(task.id, text.trim())
    write('')
  }
  const send = () => {
    if (!blocked) act(isAnswer ? answerQuestion : followUp)
  }
  return (
    <div ref={dock} className="reply-dock">
      <ErrorNote error={note} />
      <div className="reply">
        <textarea
          ref={field}
          className="growing-text"
          rows={1}
          maxLength={limit}
          aria-label="Reply"
          placeholder={
            isAnswer
              ? 'Answer the question'
              : working
                ? 'Velmora is working… you can write your next message'
                : 'Reply to Velmora'
          }
          value={text}
          onChange={event => write(event.target.value)}
          onKeyDown={sendOnEnter(send)}
        />
        <IconButton
          className="send"
          icon="arrow-up"
          label="Send"
          title={tooEarly ? 'Wait for Velmora to finish' : 'Send (Enter)'}
          disabled={blocked}
          onClick={send}
        />
      </div>
    </div>
  )
}

/**
 * Whoever answers what stands at the end goes on seeing it while the reply grows over it, and what sticks to the
 * window's lower edge stands above the reply.
 */
function useStayAtEnd(dock: RefObject<HTMLElement | null>, content: string): void {
  const height = useRef(0)
  useLayoutEffect(() => {
    const main = dock.current?.closest('main')
    if (!dock.current || !main) return
    const grown = dock.current.offsetHeight - height.current
    height.current += grown
    dock.current.parentElement?.style.setProperty('--reply-height', `${height.current}px`)
    const left = main.scrollHeight - main.scrollTop - main.clientHeight
    if (left <= grown + 1) main.scrollBy(0, left)
  }, [dock, content])
}
