import type { ToolCallView } from '../../../src/shared/bridge/index.ts'
import { ErrorNote } from '../../kit/index.ts'
import { useAction } from '../../store/useAction.ts'
import { useSeconds } from '../../store/useSeconds.ts'
import { formatDuration } from '../../text/index.ts'

/** Most programs have ended by then. */
const SHOWN_AFTER_MS = 3_000

/** How long a step has waited for its program, and the way to end that alone. */
export function RunningProgram({ call: { id, startedAt } }: { readonly call: ToolCallView }) {
  const { busy, error, act } = useAction()
  const running = useSeconds(true) - Date.parse(startedAt ?? '')
  if (!(running >= SHOWN_AFTER_MS)) return null
  return (
    <div className="step-offer">
      <span>Running for {formatDuration(running)}</span>
      <button
        type="button"
        className="button small"
        disabled={busy}
        onClick={() => act(() => velmora.stopProgram(id))}
      >
        Stop the program
      </button>
      <ErrorNote error={error} />
    </div>
  )
}
