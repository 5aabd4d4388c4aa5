import { HOW_UNDONE, type TaskCause } from '@velmora/core/types'
import { Notice } from '../kit/index.ts'

const MOST_SHOWN = 10

/** What was to be changed and wasn't, whatever the agent says above. */
export function Undone({ cause }: { readonly cause: TaskCause | null | undefined }) {
  if (cause?.kind !== 'undone') return null
  const others = cause.steps.length - MOST_SHOWN
  return (
    <Notice tone="attention">
      <strong>Not everything was done</strong>
      <ul className="undone">
        {cause.steps.slice(0, MOST_SHOWN).map(({ what, how }, index) => (
          <li key={index}>
            {what} <span className="hint">({HOW_UNDONE[how]})</span>
          </li>
        ))}
        {others > 0 && <li>and {others} more</li>}
      </ul>
    </Notice>
  )
}
