import {
  type AlikeStep,
  type ApprovalDetail,
  NOTE_LIMIT,
  type OfferedFolder,
  summaryAlone,
} from '@velmora/core/types'
import { type FormEvent, type KeyboardEvent, useId, useRef, useState } from 'react'
import type { ApprovalView } from '../../src/shared/bridge/index.ts'
import { ErrorNote, Icon, showWhole, takeFocus } from '../kit/index.ts'
import { wordsOf } from '../kit/markdown/wordsOf.ts'
import { useDraft } from '../store/drafts.ts'
import { formatUntil, tooLongNote } from '../text/index.ts'
import { ActionHeading } from './ActionHeading.tsx'
import { ApprovalDetails } from './ApprovalDetails.tsx'
import { ApprovalPreview, isCut } from './ApprovalPreview.tsx'
import { actionParts } from './actionParts.ts'
import { askedBecause } from './askedBecause.ts'
import { DecisionCard, taskLine } from './DecisionCard.tsx'
import { ForeseenPicture } from './ForeseenPicture.tsx'
import { useDecision } from './useDecision.ts'

interface ApprovalCardProps {
  readonly approval: ApprovalView
  /** It has waited longest, so its main button stands out. */
  readonly first: boolean
  readonly paused: boolean
  /** Named on the card where several tasks ask. */
  readonly taskTitle?: string
  readonly onOpenTask?: () => void
}

/** What an agent wants to do, and the user's word on it. */
export function ApprovalCard({ approval, first, paused, taskTitle, onOpenTask }: ApprovalCardProps) {
  const { id, action, said, grantTargets, folder, alike = [], expiresAt } = approval
  const { busy, error, act } = useDecision()
  const [note, setNote] = useDraft(`reject/${id}`, '')
  const [form, setForm] = useState<'unopened' | 'open' | 'closed'>(note ? 'open' : 'unopened')
  const [whole, setWhole] = useState(false)
  const [showsDetails, setShowsDetails] = useState(false)
  const detailsId = useId()
  const becauseId = useId()
  const text = useRef<HTMLDivElement>(null)

  const { heading, others } = actionParts({ ...action, summary: action.heading ?? summaryAlone(action) })
  const shown = { details: [...(approval.details ?? []), ...alsoDeleted(alike)], targets: others }
  const { reason, warnings } = askedBecause(approval)
  const expired = !(Date.parse(expiresAt) > Date.now())
  const unread = !whole && isCut(shown)
  const approve = (options: {
    readonly remember?: boolean
    readonly folder?: boolean
    readonly alike?: boolean
  }) => act(() => velmora.decideApproval(id, 'approve', { remember: false, ...options }))
  const main = first ? 'button primary' : 'button'
  const approving = { type: 'button', disabled: busy || expired } as const
  const showWhole = () => {
    setWhole(true)
    // A second press must not approve what has only now come into sight.
    text.current?.focus({ preventScroll: true })
  }
  return (
    <DecisionCard
      name={`Needs your approval: ${action.summary}`}
      describedBy={becauseId}
      heading={<ActionHeading parts={heading} />}
      time={expired ? 'expired' : `expires ${formatUntil(expiresAt)}`}
      task={taskLine({ title: taskTitle, onOpen: onOpenTask, paused, word: 'approval' })}
    >
      {said && (
        <p className="asks-said">
          <span className="hint">Velmora says:</span> “{wordsOf(said)}”
        </p>
      )}
      <div className="decision-body">
        {shown.details.length + shown.targets.length > 0 && (
          <ApprovalPreview
            {...shown}
            picture={approval.pictured && <ForeseenPicture toolCallId={approval.toolCallId} />}
            whole={whole}
            ref={text}
          />
        )}
        <div className="decision-foot">
          <p id={becauseId} className="asks-because">
            {approval.opens ? <span className="opens">{approval.opens}</span> : reason}
            {approval.opens && ' “Approve and always allow” does so in every conversation.'}
            {alike.length > 0 &&
              ` “${deleteAll(alike)}” answers the next ${alike.length === 1 ? 'question' : 'questions'}, too, unless a file changes before its turn.`}
            {folder && ` ${offered(folder, grantTargets.length > 0)}`}
            {warnings.map((notice, index) => [' ', <strong key={index}>{notice}</strong>])}
          </p>
          <ErrorNote error={error} />
          {form === 'open' ? (
            <RejectForm
              note={note}
              onNote={setNote}
              busy={busy}
              onReject={() =>
                act(async () => {
                  await velmora.decideApproval(id, 'reject', { note })
                  setNote('')
                })
              }
              onClose={() => setForm('closed')}
            />
          ) : (
            <div className="actions">
              {unread ? (
                <button type="button" className={main} disabled={expired} onClick={showWhole}>
                  Show the whole text first
                </button>
              ) : (
                <button key="approve" {...approving} className={main} onClick={() => approve({})}>
                  Approve once
                </button>
              )}
              {!unread && alike.length > 0 && (
                <button {...approving} className="button" onClick={() => approve({ alike: true })}>
                  {deleteAll(alike)}
                </button>
              )}
              {!unread && folder && (
                <button {...approving} className="button" onClick={() => approve({ folder: true })}>
                  {allow(folder)}
                </button>
              )}
              {!unread && grantTargets.length > 0 && (
                <button {...approving} className="button" onClick={() => approve({ remember: true })}>
                  Approve and always allow
                </button>
              )}
              <button
                type="button"
                className="button quiet end details-toggle"
                aria-expanded={showsDetails}
                aria-controls={detailsId}
                onClick={() => setShowsDetails(!showsDetails)}
              >
                Details
                <Icon name="chevron-down" size={14} />
              </button>
              <button
                type="button"
                className="button danger"
                disabled={busy || expired}
                // Whoever closes the form by key goes on from here.
                ref={form === 'closed' ? takeFocus : undefined}
                onClick={() => setForm('open')}
              >
                Reject…
              </button>
            </div>
          )}
        </div>
        {showsDetails && <ApprovalDetails id={detailsId} approval={approval} />}
      </div>
    </DecisionCard>
  )
}

/** Nothing that is deleted stays out of sight: none of it folds. */
function alsoDeleted(alike: readonly AlikeStep[]): readonly ApprovalDetail[] {
  return alike.length === 0
    ? []
    : [{ label: 'Asks next about', value: alike.map(({ value }) => value).join('\n') }]
}

function deleteAll({ length }: readonly AlikeStep[]): string {
  return length === 1 ? 'Delete both' : `Delete all ${length + 1}`
}

/** Names the folder, since the agent may have asked for another one in it. */
function allow({ value, forNewTexts }: OfferedFolder): string {
  return `Allow ${forNewTexts ? 'new files in' : 'all of'} ${value.split(/[/\\]/).at(-1)}`
}

/** What that answer opens. */
function offered(folder: OfferedFolder, isFirstUse: boolean): string {
  const uses = [
    ...(folder.forNewTexts ? ['add plain text files'] : []),
    ...(isFirstUse ? ['read everything'] : []),
  ]
  return `“${allow(folder)}” lets it ${uses.join(' and ')} there without asking, in this conversation.`
}

/** With its lower edge, which the form has moved down. */
function showCard(form: HTMLElement | null): void {
  showWhole(form?.closest('article') ?? null)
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
    <form ref={showCard} className="reject-form" onSubmit={submit}>
      <label className="field">
        <span>Tell the agent why (optional)</span>
        <input
          data-kept
          className="text-field"
          placeholder="For example: send it only to Maria, not to the whole team"
          autoComplete="off"
          ref={takeFocus}
          value={note}
          onChange={event => onNote(event.target.value)}
          onKeyDown={closeOnEscape}
        />
      </label>
      <ErrorNote error={tooLongNote(note, NOTE_LIMIT)} />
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
