import { type AlikeStep, type PolicyDecision, TERMINAL_TOOL, type ToolCallState } from '@velmora/core/types'
import { useEffect, useState } from 'react'
import type { ApprovalView, ToolCallView } from '../../../src/shared/bridge/index.ts'
import { askedBecause } from '../../activity/askedBecause.ts'
import { bringIntoView, Icon, StatusDot } from '../../kit/index.ts'
import { actionClassWord, decisionText, type StatusInfo, stepLabel } from '../../text/index.ts'
import type { ActionItem } from './buildTimeline.ts'
import { Disclosure } from './Disclosure.tsx'
import { EarlierFile } from './EarlierFile.tsx'
import { RunningProgram } from './RunningProgram.tsx'
import { Screenshot } from './Screenshot.tsx'
import { errorWords, pageWords, permissionWords, summaryWords } from './stepWords.ts'
import { TimelineEntry } from './TimelineEntry.tsx'

/** One tool call: what it did in a line, all of it when opened, and below what the user should know anyway. */
export function TimelineStep({ item }: { readonly item: ActionItem }) {
  const { call, approvals, at } = item
  const status = stepLabel(stateOf(item), call.action)
  const reported = call.tool === 'task_complete'
  const refused = call.state === 'denied' || call.state === 'rejected'
  const outcome = approvalOutcome(approvals)
  const said = pageWords(call)
  const error = errorWords(call)
  return (
    <TimelineEntry kind="step" at={at} id={elementId(call.id)} tone={status.tone}>
      <Disclosure
        className="step"
        summary={
          <>
            <StepMark info={status} />
            <StepTitle
              text={reported ? 'Reported the task as finished' : summaryWords(call.action?.summary ?? '')}
            />
            <span className="step-kind">
              {call.action && !reported && `${actionClassWord(call.action.class)} · `}
              <span>{status.label}</span>
            </span>
            <Icon name="chevron-down" size={14} />
          </>
        }
      >
        {() => <StepRecord item={item} />}
      </Disclosure>
      <Screenshot call={call} />
      {call.tool === TERMINAL_TOOL && call.state === 'executing' && <RunningProgram call={call} />}
      <EarlierFile call={call} alike={approvedWith(approvals)} />
      {outcome && <p className="entry-line">{outcome}</p>}
      {said && <p className="entry-line">{said}</p>}
      {error && !refused && <p className="entry-line error-note">{error}</p>}
      {call.decision?.effect === 'deny' && <p className="entry-line">{permissionText(call.decision)}</p>}
      {call.verification?.passed === false && (
        <p className="entry-line">Check failed: {call.verification.detail}</p>
      )}
    </TimelineEntry>
  )
}

function approvedWith(approvals: readonly ApprovalView[]): readonly AlikeStep[] {
  const last = approvals.at(-1)
  return last?.isForAlike ? (last.alike ?? []) : []
}

/** The engine moves a step on only when its task runs again; until then the user's own word says where it stands. */
function stateOf({ call, approvals }: ActionItem): ToolCallState {
  const decided = approvals.at(-1)?.state
  const known = decided === 'approved' || decided === 'rejected'
  return known && call.state === 'awaiting_approval' ? decided : call.state
}

/** Opens a step and brings it to the middle; a step that isn't drawn stays hidden. */
export function revealToolCall(callId: string): void {
  const entry = document.getElementById(elementId(callId))
  const step = entry?.querySelector('details')
  if (!entry || !step) return
  step.open = true
  bringIntoView(entry, 'center')
}

/** What became of the newest request to approve a step; null when there was none. */
export function approvalOutcome(approvals: readonly ApprovalView[]): string | null {
  const last = approvals.at(-1)
  switch (last?.state) {
    case undefined:
      return null
    case 'pending':
      return 'Waiting for your approval (below).'
    case 'approved':
      return last.decidedBy?.kind === 'remote' ? 'Approved from another device.' : 'Approved by you.'
    case 'rejected':
      return last.note ? `Rejected by you: “${last.note}”` : 'Rejected by you.'
    case 'expired':
      return 'The approval request expired.'
    case 'superseded':
      return 'It needed no answer any more.'
  }
}

function elementId(callId: string): string {
  return `call-${callId}`
}

/** Where there is no room, a path is cut in its middle: the files of one folder differ only at the end. */
function StepTitle({ text }: { readonly text: string }) {
  const name = text.includes('://') ? '' : (/[/\\][^/\\]+$/.exec(text)?.[0] ?? '')
  return (
    <span className="step-title">
      <span>{text.slice(0, text.length - name.length)}</span>
      <span>{name}</span>
    </span>
  )
}

function StepMark({ info }: { readonly info: StatusInfo }) {
  const { tone } = info
  return (
    <span className="step-mark" data-tone={tone}>
      {tone === 'ok' || tone === 'danger' ? (
        <Icon name={tone === 'ok' ? 'check' : 'x'} size={16} />
      ) : (
        <StatusDot {...info} />
      )}
    </span>
  )
}

function permissionText(decision: PolicyDecision): string | null {
  const reason = permissionWords(decision)
  return reason && decisionText({ ...decision, reason })
}

function StepRecord({ item: { call, approvals, notes } }: { readonly item: ActionItem }) {
  const asked = approvals.at(-1)
  const permission = asked
    ? askedBecause(asked).reason
    : call.decision?.effect === 'allow' && permissionText(call.decision)
  return (
    <div className="step-record">
      <h3>Call</h3>
      <p className="code">
        {call.tool} · {call.id}
        {call.attempt > 1 && ` · attempt ${call.attempt}`}
      </p>
      {permission && (
        <>
          <h3>Permission</h3>
          <p>{permission}</p>
        </>
      )}
      {call.verification?.passed && (
        <>
          <h3>Checked</h3>
          <p>
            {call.verification.detail} <span className="code">({call.verification.method})</span>
          </p>
        </>
      )}
      <h3>Input</h3>
      <pre className="well">{prettyJson(call.input)}</pre>
      {notes.length > 0 && (
        <>
          <h3>Notes</h3>
          <p className="as-typed">{notes.join('\n')}</p>
        </>
      )}
      {call.resultText && <WhatTheAgentSaw call={call} />}
    </div>
  )
}

/** The page has only the beginning of a long text until somebody wants to read it. */
function WhatTheAgentSaw({ call }: { readonly call: ToolCallView }) {
  const { id, resultTruncated } = call
  const [whole, setWhole] = useState<ToolCallView | null>(null)
  useEffect(() => {
    if (resultTruncated) velmora.getToolCall(id).then(setWhole, () => {})
  }, [id, resultTruncated])
  const shown = whole ?? call
  return (
    <>
      <h3>What the agent saw{shown.resultTruncated && ' (shortened)'}</h3>
      <pre className="well">{shown.resultText}</pre>
    </>
  )
}

function prettyJson(value: unknown): string {
  try {
    return JSON.stringify(value, null, 2) ?? String(value)
  } catch {
    return String(value)
  }
}
