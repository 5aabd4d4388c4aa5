import type { CompletionResult, CriterionEvidence } from '@velmora/core/types'
import { Fragment, type ReactNode } from 'react'
import type { TaskView, ToolCallView } from '../../src/shared/bridge/index.ts'
import { StatusDot } from '../kit/index.ts'
import { Markdown } from '../kit/markdown/Markdown.tsx'
import { plural, type StatusInfo, taskStateLabel, verificationStatus } from '../text/index.ts'

interface TaskResultProps {
  readonly task: TaskView
  /** Those that the evidence may cite. */
  readonly toolCalls: readonly ToolCallView[]
  readonly onShowCall: (callId: string) => void
}

/** How a task ended: the verdict, what came of it, and each criterion beside the evidence that was cited. */
export function TaskResult({ task, toolCalls, onShowCall }: TaskResultProps) {
  const { result, state, stateReason, error } = task
  if (!result) {
    if (state === 'cancelled') {
      return (
        <ResultCard
          status={taskStateLabel('cancelled')}
          summary={<Reason text={stateReason || 'This task was cancelled.'} />}
        />
      )
    }
    return state === 'failed' ? (
      <ResultCard
        status={verificationStatus('failed')}
        summary={<Reason text={error || stateReason || 'The task stopped because of an error.'} />}
      />
    ) : null
  }
  return (
    <ResultCard
      status={verificationStatus(result.verification)}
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
  return (
    <li>
      <StatusDot tone={accepted ? 'ok' : 'idle'} hollow={!accepted} />
      <div>
        <p className="criterion">{criterion}</p>
        <p>
          {accepted
            ? explanation || 'Backed by the cited results.'
            : `Not accepted — ${rejectionReason || 'no usable evidence'}.`}
        </p>
        {toolCallIds.length > 0 && (
          <p className="hint">
            Evidence:{' '}
            {toolCallIds.map((id, index) => (
              <Fragment key={index}>
                {index > 0 && ', '}
                <button type="button" className="link" title={id} onClick={() => onShowCall(id)}>
                  {toolCalls.find(call => call.id === id)?.action?.summary || id}
                </button>
              </Fragment>
            ))}
          </p>
        )}
      </div>
    </li>
  )
}
