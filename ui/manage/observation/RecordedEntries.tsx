import { useState } from 'react'
import { ConfirmButton } from '../../kit/index.ts'
import type { Action } from '../../store/useAction.ts'
import { useReload } from '../../store/useReload.ts'
import { formatDuration, formatWhen } from '../../text/index.ts'
import { APP_CATEGORY_LABELS } from './appCategories.ts'
import { OBSERVATION_CHANGES } from './useObservationStatus.ts'

/** Everything that was recorded, to be read and deleted. */
export function RecordedEntries({
  count,
  action: { busy, act },
}: {
  readonly count: number
  readonly action: Action
}) {
  const [shown, setShown] = useState(false)
  return (
    <div className="recorded">
      <div className="actions">
        <button type="button" className="button" aria-expanded={shown} onClick={() => setShown(!shown)}>
          {shown ? 'Hide what was recorded' : `See what was recorded (${count})`}
        </button>
        <ConfirmButton
          label="Delete everything recorded"
          confirmLabel="Yes, delete everything"
          className="button quiet"
          disabled={busy}
          onConfirm={close =>
            act(async () => {
              await velmora.wipeObservation()
              close()
            })
          }
        />
      </div>
      <p className="hint if-deleted">
        Deletes all recorded activity and the “observed” items in your profile, and replaces the encryption
        key.
      </p>
      {shown && <ObservedActivityList />}
    </div>
  )
}

function ObservedActivityList() {
  const { value, error } = useReload(() => velmora.listObservedActivity(100), OBSERVATION_CHANGES)
  const spans = value ?? (error ? [] : null)
  if (!spans) return <p className="hint">Loading…</p>
  if (spans.length === 0) return <p className="hint">Nothing recorded yet.</p>
  return (
    <ul aria-label="Recorded activity">
      {spans.map(({ id, name, category, start, seconds, title }) => (
        <li key={id}>
          <strong>{name}</strong>
          <span>
            {APP_CATEGORY_LABELS[category]} · {formatWhen(start)} · {formatDuration(seconds * 1000)}
            {title && ` · ${title}`}
          </span>
        </li>
      ))}
    </ul>
  )
}
