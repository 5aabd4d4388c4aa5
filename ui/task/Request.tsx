import { briefForUser } from '@velmora/core/types'
import { memo, type ReactNode, useState } from 'react'
import type { TaskView } from '../../src/shared/bridge/index.ts'
import { useHour } from '../store/useHour.ts'
import { cleanTitle, formatWhen, hasTestMarker } from '../text/index.ts'

/** Longer, a text that was pasted would stand between the user and the answer. */
const LONG_REQUEST = 6_000

/** What the user asked for. */
export const Request = memo(function Request({ task }: { readonly task: TaskView }) {
  const { intent, origin, successCriteria, createdAt } = task
  useHour()
  const [exact, setExact] = useState(false)
  const [whole, setWhole] = useState(false)
  const text = exact ? intent : cleanTitle(origin.kind === 'delegation' ? briefForUser(intent) : intent)
  const isLong = text.length > LONG_REQUEST
  return (
    <UserTurn
      label="Request"
      below={
        <>
          {formatWhen(createdAt)}
          {isLong && (
            <>
              {' · '}
              <button type="button" className="link" aria-expanded={whole} onClick={() => setWhole(!whole)}>
                {whole ? 'Show less' : 'Show all of it'}
              </button>
            </>
          )}
          {hasTestMarker(intent) && (
            <>
              {' · '}
              <button type="button" className="link" aria-pressed={exact} onClick={() => setExact(!exact)}>
                {exact ? 'Hide the test model’s instructions' : 'Show the exact request'}
              </button>
            </>
          )}
        </>
      }
    >
      {isLong && !whole ? `${text.slice(0, 1_500)}\n\n…\n\n${text.slice(-500)}` : text}
      {successCriteria.length > 0 && (
        <>
          <h2 className="group-label">Success criteria</h2>
          <ol>
            {successCriteria.map((criterion, index) => (
              <li key={index}>{criterion}</li>
            ))}
          </ol>
        </>
      )}
    </UserTurn>
  )
})

/** What the user said, as it stands in the conversation. */
export function UserTurn({
  label,
  below,
  children,
}: {
  readonly label: string
  readonly below?: ReactNode
  readonly children: ReactNode
}) {
  return (
    <article className="user-turn" aria-label={label}>
      <div className="bubble">{children}</div>
      {below && <p className="hint">{below}</p>}
    </article>
  )
}
