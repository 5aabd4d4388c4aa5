import { type FormEvent, type KeyboardEvent, useState } from 'react'
import type { ApprovalView } from '../../src/shared/bridge/index.ts'
import { showWhole, takeFocus } from '../kit/index.ts'
import { formatUntil, formatWhen } from '../text/index.ts'
import { ApprovalTerms, GrantedNames } from './ApprovalTerms.tsx'
import { DecisionCard, TaskLink } from './DecisionCard.tsx'
import { useDecision } from './useDecision.ts'

interface ApprovalCardProps {
  readonly approval: ApprovalView
  /** Named on the card where several tasks ask. */
  readonly taskTitle?: string
  readonly onOpenTask?: () => void
}

/** What an agent wants to do, exactly, and the user's word on it. */
export function ApprovalCard({ approval, taskTitle, onOpenTask }: ApprovalCardProps) {
  const { id, action, grantTargets, requestedAt, expiresAt } = approval
  const { busy, error, act } = useDecision()
  const [form, setForm] = useState<'unopened' | 'open' | 'closed'>('unopened')
  const [note, setNote] = useState('')

  const expired = !(Date.parse(expiresAt) > Date.now())
  const approve = (remember: boolean) => act(() => velmora.decideApproval(id, 'approve', { remember }))
  return (
    <DecisionCard
      kind="Approval"
      plate="Needs your approval"
      time={`${formatWhen(requestedAt)} · ${expired ? 'expired' : `expires ${formatUntil(expiresAt)}`}`}
      heading={action.summary}
      task={
        taskTitle && (
          <>
            In <TaskLink title={taskTitle} onOpen={onOpenTask} />
          </>
        )
      }
      error={error}
    >
      <ApprovalTerms approval={approval} />
      {form === 'open' ? (
        <RejectForm
          note={note}
          onNote={setNote}
          busy={busy}
          onReject={() => act(() => velmora.decideApproval(id, 'reject', { note }))}
          onClose={() => setForm('closed')}
        />
      ) : (
        <>
          <div className="actions">
            <button
              type="button"
              className="button primary"
              disabled={busy || expired}
              onClick={() => approve(false)}
            >
              Approve once
            </button>
            {grantTargets.length > 0 && (
              <button
                type="button"
                className="button"
                disabled={busy || expired}
                onClick={() => approve(true)}
              >
                Approve and always allow
              </button>
            )}
            <button
              type="button"
              className="button danger end"
              disabled={busy || expired}
              // Whoever closes the form by key goes on from here.
              ref={form === 'closed' ? takeFocus : undefined}
              onClick={() => setForm('open')}
            >
              Reject…
            </button>
          </div>
          {grantTargets.length > 0 && (
            <p className="hint">
              “Always allow” also adds <GrantedNames targets={grantTargets} /> to what Velmora may use without
              asking first. You can remove it in Settings → Permissions.
            </p>
          )}
        </>
      )}
    </DecisionCard>
  )
}

interface RejectFormProps {
  readonly note: string
  readonly onNote: (note: string) => void
  readonly busy: boolean
  readonly onReject: () => void
  readonly onClose: () => void
}

function RejectForm({ note, onNote, busy, onReject, onClose }: RejectFormProps) {
  const submit = (event: FormEvent) => {
    event.preventDefault()
    onReject()
  }
  const closeOnEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
    // Claims the key, which would otherwise also leave the task's page.
    event.preventDefault()
    if (!busy) onClose()
  }
  return (
    <form ref={showWhole} className="reject-form" onSubmit={submit}>
      <label className="field">
        <span>Tell the agent why (optional)</span>
        <input
          className="text-field"
          maxLength={2000}
          placeholder="For example: send it only to Maria, not to the whole team"
          autoComplete="off"
          ref={takeFocus}
          value={note}
          onChange={event => onNote(event.target.value)}
          onKeyDown={closeOnEscape}
        />
      </label>
      <div className="actions">
        <button type="submit" className="button danger" disabled={busy}>
          Reject
        </button>
        <button type="button" className="button quiet" disabled={busy} onClick={onClose}>
          Keep deciding
        </button>
      </div>
    </form>
  )
}
