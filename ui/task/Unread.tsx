import type { TaskView } from '../../src/shared/bridge/index.ts'
import { ErrorNote } from '../kit/index.ts'
import { useAction } from '../store/useAction.ts'
import { useAppStore } from '../store/useAppStore.ts'
import { isFinishedTask } from '../text/index.ts'
import { UserTurn } from './Request.tsx'
import { reply } from './startAfter.ts'
import { whenRead } from './whenRead.ts'

/** What the user wrote to the task that its agent hasn't read yet. */
export function Unread({ task, answer }: { readonly task: TaskView; readonly answer: string | undefined }) {
  const { busy, error, act } = useAction()
  const { unread = [] } = task
  const isSent = useAppStore().tasks.some(({ follows }) => follows === task.id)
  if (unread.length === 0) return null
  const hasEnded = isFinishedTask(task.state)
  return (
    <div className="unread">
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
        <button
          type="button"
          className="button small"
          disabled={busy}
          onClick={() => act(() => reply(task, answer, unread.join('\n\n')))}
        >
          Send it again
        </button>
      )}
      <ErrorNote error={error} />
    </div>
  )
}
