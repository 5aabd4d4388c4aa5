import { ANSWER_LIMIT } from '@velmora/core/types'
import { type RefObject, useId, useLayoutEffect, useRef } from 'react'
import type { OpenQuestion, TaskView } from '../../src/shared/bridge/index.ts'
import { ErrorNote, IconButton, sendOnEnter, takeFocus } from '../kit/index.ts'
import { useAction } from '../store/useAction.ts'
import { FOLLOW_UP_TEXT_LIMIT, fullNote, isFinishedTask } from '../text/index.ts'
import { DoIt } from './DoIt.tsx'
import { isGoAhead } from './isGoAhead.ts'
import { useReplyDraft } from './replyDraft.ts'
import { isRepliedInto, reply } from './startAfter.ts'
import { whenRead } from './whenRead.ts'

interface ReplyDockProps {
  readonly field: RefObject<HTMLTextAreaElement | null>
  readonly task: TaskView
  /** What came of the task, or what it has said so far; the follow-up is told. */
  readonly answer: string | null | undefined
  /** The task is at work or waits for the user. */
  readonly working: boolean
  /** What the agent wants to know; the reply answers it. */
  readonly question: OpenQuestion | undefined
}

/** Answers the agent's question, tells it something while it works, or goes on from there with a new task. */
export function ReplyDock({ field, task, answer, working, question }: ReplyDockProps) {
  const { text, isAnswer, write } = useReplyDraft(task.id, question?.toolCallId)
  const { busy: sending, error, act } = useAction()
  const limit = isAnswer ? ANSWER_LIMIT : FOLLOW_UP_TEXT_LIMIT
  const note = error ?? fullNote(text, limit)
  const written = text.trim()
  const isOpen = !isFinishedTask(task.state)
  const isPlan = task.state === 'completed' && task.autonomy === 'suggest'
  const whenReadId = useId()
  const doIt = useRef<HTMLButtonElement>(null)
  const dock = useRef<HTMLDivElement>(null)
  useStayAtEnd(dock, `${text}${note}`)
  useLayoutEffect(() => {
    if (isRepliedInto(task.id) && document.activeElement?.matches('body, h1')) takeFocus(field.current)
  }, [field, task.id])

  const send = () => {
    if (!written || sending) return
    // A new plan is not what they mean.
    if (isPlan && isGoAhead(written) && doIt.current) return takeFocus(doIt.current)
    act(async () => {
      if (isAnswer) await velmora.answerClarification(task.id, written)
      else if (isOpen) await velmora.writeToTask(task.id, written)
      else await reply(task, answer, written)
      write('')
    })
  }
  return (
    <div ref={dock} className="reply-dock">
      <ErrorNote error={note} />
      {isPlan && <DoIt ref={doIt} plan={task} answer={answer} text={written} onStart={() => write('')} />}
      <div className="reply">
        <textarea
          ref={field}
          data-kept
          className="growing-text"
          rows={1}
          maxLength={limit}
          aria-label="Reply"
          aria-describedby={whenReadId}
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
          title="Send (Enter)"
          disabled={!written || sending}
          onClick={send}
        />
      </div>
      {isOpen && !isAnswer && written && (
        <p id={whenReadId} className="hint when-read">
          {whenRead(task)}
        </p>
      )}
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
