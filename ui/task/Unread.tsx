import { requestAgain } from '@velmora/core/types'
import { useEffect, useRef } from 'react'
import type { TaskView } from '../../src/shared/bridge/index.ts'
import { ErrorNote, showWhole } from '../kit/index.ts'
import { useAction } from '../store/useAction.ts'
import { isFinishedTask } from '../text/index.ts'
import { UserTurn } from './Request.tsx'
import { startAfter, useGoOnIn } from './startAfter.ts'
import { whenRead } from './whenRead.ts'

interface UnreadProps {
  readonly task: TaskView
  /** Another task goes on from this one. */
  readonly isSent: boolean
}

/** What the user wrote to the task that its agent hasn't read yet. */
export function Unread({ task, isSent }: UnreadProps) {
  const { busy, error, act } = useAction()
  const goOnIn = useGoOnIn(task.id)
  const { unread = [] } = task
  const messages = useRef<HTMLDivElement>(null)
  // Whoever has written something sees it arrive, also below what Velmora asks.
  useEffect(() => {
    if (unread.length > 0) showWhole(messages.current)
  }, [unread.length])
  if (unread.length === 0) return null
  const hasEnded = isFinishedTask(task.state)
  const sendAgain = async () => {
    const { id } = await startAfter(task, requestAgain(unread))
    goOnIn(id)
  }
  return (
    <div ref={messages} className="unread">
      {unread.map((text, index) => (
        <UserTurn
          key={index}
          label="Your message"
          below={
            index === unread.length - 1 &&
            (hasEnded ? 'The task ended before Velmora read this.' : whenRead(task))
          }
        >
          {text}
        </UserTurn>
      ))}
      {hasEnded && !isSent && (
        <button type="button" className="button small" disabled={busy} onClick={() => act(sendAgain)}>
          Send it again
        </button>
      )}
      <ErrorNote error={error} />
    </div>
  )
}
