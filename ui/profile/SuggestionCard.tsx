import type { Suggestion } from '@velmora/core/types'
import { ErrorNote, StatusLabel } from '../kit/index.ts'
import { useAction } from '../store/useAction.ts'
import { appStore } from '../store/useAppStore.ts'
import type { StatusInfo } from '../text/index.ts'
import { RELIABILITY_LABELS } from './profileLabels.ts'

const DECIDED: Readonly<Record<Exclude<Suggestion['status'], 'proposed'>, StatusInfo>> = {
  accepted: { label: 'Set up', tone: 'ok' },
  dismissed: { label: 'Dismissed', tone: 'idle', hollow: true },
}

/** An automation that fits the user's work: what it would do, and whether they want it. */
export function SuggestionCard({ suggestion }: { readonly suggestion: Suggestion }) {
  const { id, title, timetable, reliability, estimatedCostUsd, autonomy, status } = suggestion
  const { rationale, permissions, needs } = suggestion
  const { busy, error, act } = useAction()
  const setUp = () =>
    act(async () => {
      await velmora.acceptSuggestion(id)
      appStore.go({ view: 'schedules' })
    })
  return (
    <article className="card suggestion" data-suggestion={id}>
      <div className="suggestion-title">
        <h4>{title}</h4>
        {status !== 'proposed' && <StatusLabel info={DECIDED[status]} />}
      </div>
      <p className="hint">
        {timetable} · {RELIABILITY_LABELS[reliability]} · about ${estimatedCostUsd.toFixed(2)} a run ·{' '}
        {autonomy === 'suggest' ? 'only looks and drafts' : 'changes ask you first'}
      </p>
      <p>{rationale}</p>
      <p className="needs">
        It would: {permissions.join('; ')}.{needs.length > 0 && ` First: ${needs.join('; ')}.`}
      </p>
      <ErrorNote error={error} />
      {status === 'proposed' && (
        <div className="actions">
          <button type="button" className="button small" disabled={busy} onClick={setUp}>
            Set it up
          </button>
          <button
            type="button"
            className="button small quiet"
            disabled={busy}
            onClick={() => act(() => velmora.dismissSuggestion(id))}
          >
            Not for me
          </button>
          <p className="hint">
            Setting it up creates a schedule that stays off until you run it once and watch it work.
          </p>
        </div>
      )}
    </article>
  )
}
