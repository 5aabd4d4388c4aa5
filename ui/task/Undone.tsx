import { HOW_UNDONE, type TaskCause } from '@velmora/core/types'
import { Notice } from '../kit/index.ts'

/** What was to be changed and wasn't, whatever the agent says above. */
export function Undone({ cause }: { readonly cause: TaskCause | null | undefined }) {
  if (cause?.kind !== 'undone') return null
  return (
    <Notice tone="attention">
      <strong>Not everything was done</strong>
      <ul className="undone">
        {cause.steps.map(({ what, how }, index) => (
          <li key={index}>
            {what} <span className="hint">({HOW_UNDONE[how]})</span>
          </li>
        ))}
      </ul>
    </Notice>
  )
}
