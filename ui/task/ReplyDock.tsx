import { DEFAULT_AGENT_ID } from '@velmora/core/types'
import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import type { TaskView } from '../../src/shared/bridge/index.ts'
import { ErrorNote, IconButton, sendOnEnter } from '../kit/index.ts'
import { useAction } from '../store/useAction.ts'
import { appStore } from '../store/useAppStore.ts'
import { buildFollowUpIntent } from '../text/index.ts'

interface ReplyDockProps {
  readonly task: TaskView
  /** What the task answered so far; the follow-up is told. */
  readonly answer: string | null | undefined
  /** The task is at work or waits for the user, so that a follow-up would be too early. */
  readonly working: boolean
}

/** Goes on from a task with a new one that knows the conversation. */
export function ReplyDock({ task, answer, working }: ReplyDockProps) {
  const [text, setText] = useState('')
  const { busy: sending, error, act } = useAction()
  const blocked = working || sending || text.trim() === ''
  const dock = useRef<HTMLDivElement>(null)
  useStayAtEnd(dock, `${text}${error}`)

  const send = () => {
    if (blocked) return
    act(async () => {
      const created = await velmora.createTask({
        intent: buildFollowUpIntent(text.trim(), task.intent, answer),
        successCriteria: [],
        // Trust was given to one task, not to what comes after it.
        autonomy: task.autonomy === 'suggest' ? 'suggest' : 'guided',
        budgetUsd: task.budget.maxCostUsd,
        ...(task.agentId !== DEFAULT_AGENT_ID && { agentId: task.agentId }),
      })
      appStore.upsertTask(created)
      setText('')
      appStore.go({ view: 'task', taskId: created.id })
    })
  }
  return (
    <div ref={dock} className="reply-dock">
      <ErrorNote error={error} />
      <div className="reply">
        <textarea
          className="growing-text"
          rows={1}
          maxLength={6000}
          aria-label="Reply"
          placeholder={working ? 'Velmora is working… you can write your next message' : 'Reply to Velmora'}
          value={text}
          onChange={event => setText(event.target.value)}
          onKeyDown={sendOnEnter(send)}
        />
        <IconButton
          className="send"
          icon="arrow-up"
          label="Send"
          title={working ? 'Wait for Velmora to finish' : 'Send (Enter)'}
          disabled={blocked}
          onClick={send}
        />
      </div>
    </div>
  )
}

/** Whoever answers what stands at the end goes on seeing it while the reply grows over it. */
function useStayAtEnd(dock: RefObject<HTMLElement | null>, content: string): void {
  const height = useRef(0)
  useLayoutEffect(() => {
    const main = dock.current?.closest('main')
    if (!dock.current || !main) return
    const grown = dock.current.offsetHeight - height.current
    height.current += grown
    const left = main.scrollHeight - main.scrollTop - main.clientHeight
    if (left <= grown + 1) main.scrollBy(0, left)
  }, [dock, content])
}
