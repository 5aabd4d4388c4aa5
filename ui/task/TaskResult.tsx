import { type CompletionResult, type CriterionEvidence, requestOf } from '@velmora/core/types'
import { Fragment, type ReactNode } from 'react'
import type { TaskView, ToolCallView } from '../../src/shared/bridge/index.ts'
import { ErrorNote, StatusDot } from '../kit/index.ts'
import { Markdown } from '../kit/markdown/Markdown.tsx'
import { useAction } from '../store/useAction.ts'
import { plural, type StatusInfo, taskLabel, taskStateLabel, verificationStatus } from '../text/index.ts'
import { failureWords } from './failureWords.ts'
import { startAfter, useGoOnIn } from './startAfter.ts'

interface TaskResultProps {
  readonly task: TaskView
  /** Those that the evidence may cite. */
  readonly toolCalls: readonly ToolCallView[]
  readonly onShowCall: (callId: string) => void
}

/** How a task ended: the verdict, what came of it, and each criterion beside the evidence that was cited. */
export function TaskResult({ task, toolCalls, onShowCall }: TaskResultProps) {
  const { result, state, stateReason } = task
  if (!result) {
    if (state === 'cancelled') {
      return (
        <ResultCard
          status={taskStateLabel('cancelled')}
          summary={<Reason text={stateReason || 'This task was cancelled.'} />}
        />
      )
    }
    if (state !== 'failed') return null
    const { what, detail, refused } = failureWords(task)
    return (
      <ResultCard status={verificationStatus('failed')} summary={<Reason text={what} />}>
        {detail && (
          <details className="disclosure">
            <summary>What exactly was said</summary>
            <Reason text={detail} />
          </details>
        )}
        <NextStep task={task} refused={refused} />
      </ResultCard>
    )
  }
  return (
    <ResultCard
      status={task.cause?.kind === 'undone' ? taskLabel(task) : verificationStatus(result.verification)}
      hint={evidenceHint(result)}
      summary={<Markdown text={result.summary} />}
    >
      {result.verification === 'unverified' && result.evidence.length === 0 && (
        <p className="hint">
          The agent finished without citing results Velmora could check, so this is not verified.
        </p>
      )}
      {result.evidence.length > 0 && (
        <ul className="evidence">
          {result.evidence.map((entry, index) => (
            <Evidence key={index} entry={entry} toolCalls={toolCalls} onShowCall={onShowCall} />
          ))}
        </ul>
      )}
      {state === 'failed' && <NextStep task={task} />}
    </ResultCard>
  )
}

function ResultCard({
  status,
  hint,
  summary,
  children,
}: {
  readonly status: StatusInfo
  readonly hint?: string | null
  readonly summary: ReactNode
  readonly children?: ReactNode
}) {
  return (
    <section className="card result" aria-label="Result">
      <p className="verdict">
        <StatusDot {...status} />
        <strong>{status.label}</strong>
        {hint && <span className="hint">{hint}</span>}
      </p>
      {summary}
      {children}
    </section>
  )
}

/** What can be done about a task that failed. */
function NextStep({
  task,
  refused,
}: {
  readonly task: TaskView
  /** Asking for the same again would not help. */
  readonly refused?: boolean | undefined
}) {
  const { busy, error, act } = useAction()
  const goOnIn = useGoOnIn(task.id)
  const tryAgain = () =>
    act(async () => {
      const { id } = await startAfter(task, requestOf(task), { successCriteria: task.successCriteria })
      goOnIn(id)
    })
  // A schedule runs again by itself, and a delegated task when the one that needs it asks.
  const canTryAgain = !refused && (task.origin.kind === 'local' || task.origin.kind === 'remote')
  return (
    <div className="actions">
      {canTryAgain && (
        <button type="button" className="button small" disabled={busy} onClick={tryAgain}>
          Try again
        </button>
      )}
      <span className="hint">
        {refused
          ? 'Say below what it is for, or ask for a part of it.'
          : `${canTryAgain ? 'Or say' : 'Say'} below what should be different.`}
      </span>
      <ErrorNote error={error} />
    </div>
  )
}

/** No model wrote it, so that its underscores and line breaks mean themselves. */
function Reason({ text }: { readonly text: string }) {
  return <p className="reason">{text}</p>
}

function evidenceHint({ evidence }: CompletionResult): string | null {
  if (evidence.length === 0) return null
  const accepted = evidence.filter(entry => entry.accepted).length
  return `${accepted} of ${plural(evidence.length, 'criterion', 'criteria')} backed by recorded results`
}

interface EvidenceProps extends Omit<TaskResultProps, 'task'> {
  readonly entry: CriterionEvidence
}

function Evidence({ entry, toolCalls, onShowCall }: EvidenceProps) {
  const { accepted, criterion, explanation, rejectionReason, toolCallIds } = entry
  const cited = toolCalls.filter(({ id, action }) => action && toolCallIds.includes(id))
  return (
    <li>
      <StatusDot tone={accepted ? 'ok' : 'idle'} hollow={!accepted} />
      <div>
        <p className="criterion">{criterion}</p>
        {explanation && <p>{explanation}</p>}
        {accepted ? (
          !explanation && <p>Backed by the cited results.</p>
        ) : (
          <p className="hint">{whyUnchecked(rejectionReason)}</p>
        )}
        {cited.length > 0 && (
          <p className="hint">
            Evidence:{' '}
            {cited.map(({ id, action }, index) => (
              <Fragment key={id}>
                {index > 0 && ', '}
                <button type="button" className="link" title={id} onClick={() => onShowCall(id)}>
                  {action?.summary}
                </button>
              </Fragment>
            ))}
          </p>
        )}
      </div>
    </li>
  )
}

/** What the completion check found wrong is about the calls that the agent cited. */
function whyUnchecked(reason = ''): string {
  if (/^(?:cited call [^;]* did not succeed[^;]*(?:; |$))+$/.test(reason))
    return 'The step that should show this didn’t work.'
  if (/^no /.test(reason) || !reason) return 'No step shows this.'
  return 'Velmora could not check this by itself.'
}
