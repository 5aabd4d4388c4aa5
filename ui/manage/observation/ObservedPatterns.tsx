import { ErrorNote } from '../../kit/index.ts'
import { useAction } from '../../store/useAction.ts'
import { useReload } from '../../store/useReload.ts'
import { OBSERVATION_CHANGES } from './useObservationStatus.ts'

/** What recurs in the recorded activity. The user decides what of it joins their profile. */
export function ObservedPatterns() {
  const { value, error: loadError, reload } = useReload(() => velmora.observedPatterns(), OBSERVATION_CHANGES)
  const { busy, error, act } = useAction()
  const patterns = value ?? (loadError ? [] : null)
  if (!patterns) return null
  const add = (id: string) =>
    act(async () => {
      await velmora.addObservedPattern(id)
      await reload()
    })
  return (
    <section className="observed">
      <h3>What Velmora noticed</h3>
      {patterns.length === 0 && <p className="hint">Nothing yet — patterns need a few days of activity.</p>}
      <ul>
        {patterns.map(({ id, text, inProfile }) => (
          <li key={id}>
            <span>{text}</span>
            {inProfile ? (
              <span className="hint">In your profile</span>
            ) : (
              <button type="button" className="button small" disabled={busy} onClick={() => add(id)}>
                Add to my profile
              </button>
            )}
          </li>
        ))}
      </ul>
      <ErrorNote error={error} />
    </section>
  )
}
