import { PROFILE_FACT_LIMIT, type ProfileFact } from '@velmora/core/types'
import { ErrorNote, StatusLabel, takeFocus } from '../kit/index.ts'
import { useDraft } from '../store/drafts.ts'
import { useAction } from '../store/useAction.ts'
import { tooLongNote } from '../text/index.ts'
import { OnlySuggests } from './OnlySuggests.tsx'
import { FACT_PROVENANCE_LABELS, PROFILE_TOPIC_LABELS } from './profileLabels.ts'

/** One thing that Velmora knows, to be put right or forgotten. */
export function ProfileFactRow({ fact: { id, topic, text, provenance } }: { readonly fact: ProfileFact }) {
  /** The text as it is being edited. */
  const [edited, setEdited] = useDraft<string | null>(`fact/${id}`, null)
  const { busy, error, act } = useAction()
  const change = (run: () => Promise<unknown>) =>
    act(async () => {
      await run()
      setEdited(null)
    })
  return (
    <li data-fact={id}>
      <span className="hint">{PROFILE_TOPIC_LABELS[topic]}</span>
      <div>
        {edited === null ? (
          <>
            <p>{text}</p>
            <OnlySuggests topic={topic} />
          </>
        ) : (
          <textarea
            ref={takeFocus}
            data-kept
            className="text-field"
            aria-label="Edit"
            value={edited}
            onChange={event => setEdited(event.target.value)}
          />
        )}
        <ErrorNote error={error ?? tooLongNote(edited ?? '', PROFILE_FACT_LIMIT, { readsFiles: false })} />
      </div>
      <StatusLabel info={FACT_PROVENANCE_LABELS[provenance]} />
      <span className="fact-actions">
        {edited === null ? (
          <button type="button" className="button small quiet" onClick={() => setEdited(text)}>
            Edit
          </button>
        ) : (
          <button
            type="button"
            className="button small"
            disabled={busy}
            onClick={() => change(() => velmora.updateProfileFact(id, edited))}
          >
            Save
          </button>
        )}
        <button
          type="button"
          className="button small quiet"
          disabled={busy}
          onClick={() => change(() => velmora.deleteProfileFact(id))}
        >
          Delete
        </button>
      </span>
    </li>
  )
}
