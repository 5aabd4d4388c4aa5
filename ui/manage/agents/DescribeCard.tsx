import { AGENT_LIMITS } from '@velmora/core/types'
import { ErrorNote, takeFocus } from '../../kit/index.ts'
import type { Action } from '../../store/useAction.ts'
import { tooLongNote } from '../../text/index.ts'

interface DescribeCardProps {
  readonly description: string
  readonly onDescribe: (description: string) => void
  /** The draft that the model is asked for; it goes on when the card is closed. */
  readonly drafting: Pick<Action, 'busy' | 'error'>
  readonly onDraft: () => void
  readonly onFillIn: () => void
  readonly onCancel: () => void
}

/** Where a specialist begins: a job in the user's own words. */
export function DescribeCard(props: DescribeCardProps) {
  const { description, onDescribe, drafting, onDraft, onFillIn, onCancel } = props
  return (
    <section className="card item-form" aria-label="Describe a specialist">
      <label className="field">
        <span>Describe the specialist</span>
        <textarea
          ref={takeFocus}
          data-kept
          className="text-field area"
          rows={3}
          placeholder="An agent that reviews incoming requests in my Requests folder each morning and drafts replies — never sends anything."
          value={description}
          onChange={event => onDescribe(event.target.value)}
        />
      </label>
      <p className="hint">
        Velmora drafts a configuration with the least access the job needs. Nothing is saved until you review
        and save it.
      </p>
      <ErrorNote
        error={drafting.error ?? tooLongNote(description, AGENT_LIMITS.description, { readsFiles: false })}
      />
      <div className="actions">
        <button
          type="button"
          className="button primary"
          disabled={drafting.busy || !description.trim()}
          onClick={onDraft}
        >
          {drafting.busy ? 'Drafting…' : 'Draft it'}
        </button>
        <button type="button" className="button" onClick={onFillIn}>
          Fill in the form myself
        </button>
        <button type="button" className="button quiet" onClick={onCancel}>
          Cancel
        </button>
      </div>
    </section>
  )
}
