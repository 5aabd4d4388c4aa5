import { NEVER_NEEDED, REQUEST_LIMIT } from '@velmora/core/types'
import { type RefObject, useId, useLayoutEffect, useRef } from 'react'
import type { OpenQuestion, TaskView } from '../../src/shared/bridge/index.ts'
import { answerTrouble, PASS_ON } from '../activity/QuestionCard.tsx'
import { ErrorNote, IconButton, sendOnEnter, takeFocus } from '../kit/index.ts'
import { answerQuestion } from '../store/answerQuestion.ts'
import { useAction } from '../store/useAction.ts'
import { isFinishedTask, tooLongNote } from '../text/index.ts'
import { DoIt } from './DoIt.tsx'
import { isGoAhead } from './isGoAhead.ts'
import { useReplyDraft } from './replyDraft.ts'
import { isJustStarted, startAfter, useGoOnIn } from './startAfter.ts'
import { whenRead } from './whenRead.ts'

interface ReplyDockProps {
  readonly field: RefObject<HTMLTextAreaElement | null>
  readonly task: TaskView
  /** The task is at work or waits for the user. */
  readonly working: boolean
  /** What the agent wants to know; the reply answers it. */
  readonly question: OpenQuestion | undefined
  /** The tasks that go on from this one. */
  readonly followUps: readonly TaskView[]
}

/** Answers the agent's question, tells it something while it works, or goes on from there with a new task. */
export function ReplyDock({ field, task, working, question, followUps }: ReplyDockProps) {
  const { text, isAnswer, write, takeSent } = useReplyDraft(task.id, question)
  const { busy: sending, error, act } = useAction()
  const trouble = isAnswer ? answerTrouble(text) : tooLongNote(text, REQUEST_LIMIT)
  const note = trouble ?? error
  const written = text.trim()
  const mustDecide = isAnswer && question?.wantsSecret === true && written !== ''
  const isOpen = !isFinishedTask(task.state)
  const isPlan = task.state === 'completed' && task.autonomy === 'suggest'
  const goOnIn = useGoOnIn(task.id)
  const whenReadId = useId()
  const doIt = useRef<HTMLButtonElement>(null)
  const passOn = useRef<HTMLButtonElement>(null)
  const neverNeededId = useId()
  const dock = useRef<HTMLDivElement>(null)
  useStayAtEnd(dock, `${text}${note}`)
  useLayoutEffect(() => {
    if (isJustStarted(task.id) && document.activeElement?.matches('body, h1')) takeFocus(field.current)
  }, [field, task.id])

  const send = () => {
    if (!written || trouble || sending) return
    // Enter alone must not pass on what was typed by habit.
    if (mustDecide && document.activeElement !== passOn.current) return takeFocus(passOn.current)
    // A new plan is not what they mean.
    if (isPlan && isGoAhead(written) && doIt.current) return takeFocus(doIt.current)
    act(async () => {
      if (isAnswer && question) await answerQuestion(question, written, mustDecide)
      else if (isOpen) await velmora.writeToTask(task.id, written)
      else return goOnAfterSending((await startAfter(task, written)).id)
      takeSent(text)
    })
  }
  const goOnAfterSending = (id: string) => {
    takeSent(text)
    goOnIn(id)
  }
  return (
    <div ref={dock} className="reply-dock">
      <ErrorNote error={note} />
      {isPlan && (
        <DoIt ref={doIt} plan={task} followUps={followUps} text={written} onStart={goOnAfterSending} />
      )}
      {mustDecide && (
        <div className="pass-on">
          <p id={neverNeededId}>{NEVER_NEEDED}</p>
          <button
            ref={passOn}
            aria-describedby={neverNeededId}
            type="button"
            className="button"
            disabled={trouble !== null || sending}
            onClick={send}
          >
            {PASS_ON}
          </button>
        </div>
      )}
      <div className="reply">
        <textarea
          ref={field}
          data-kept
          className="growing-text"
          rows={1}
          aria-label="Reply"
          aria-describedby={whenReadId}
          placeholder={
            isAnswer
              ? 'Answer the question'
              : task.state === 'awaiting_approval'
                ? 'Velmora waits for you… you can write your next message'
                : working
                  ? 'Velmora is working… you can write your next message'
                  : 'Reply to Velmora'
          }
          value={text}
          onChange={event => write(event.target.value)}
          onKeyDown={sendOnEnter(send)}
        />
        {!mustDecide && (
          <IconButton
            className="send"
            icon="arrow-up"
            label="Send"
            title="Send (Enter)"
            disabled={!written || trouble !== null || sending}
            onClick={send}
          />
        )}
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
