import './observation.css'
import type { ObservationStatus } from '@velmora/core/types'
import { useState } from 'react'
import { ErrorNote, Notice, StatusLabel } from '../../kit/index.ts'
import { useAction } from '../../store/useAction.ts'
import { useAttempt } from '../../store/useAttempt.ts'
import { formatUntil, type StatusInfo } from '../../text/index.ts'
import { ObservationConsent } from './ObservationConsent.tsx'
import { ObservationOptions } from './ObservationOptions.tsx'
import { ObservedPatterns } from './ObservedPatterns.tsx'
import { RecordedEntries } from './RecordedEntries.tsx'
import { isObserving, useObservationStatus } from './useObservationStatus.ts'

/** "Learn from how I work": asks for consent, shows what is noted, and lets the user pause, limit and delete it. */
export function ObservationCard() {
  const status = useObservationStatus()
  const { error, attempt } = useAttempt()
  const action = useAction(attempt)
  if (!status) return null
  const isOn = isObserving(status)
  return (
    <section
      className="settings-section observation"
      aria-label="Activity observation"
      data-anchor="observation"
    >
      <div className="observation-head">
        <h2 className="section-heading">Learn from how I work</h2>
        <StatusLabel info={statusInfo(status, isOn)} />
      </div>
      <p className="section-description">
        Optional. Off unless you turn it on. Notes which programs you use, never what you do in them.
      </p>
      {isOn ? (
        <>
          <Switches status={status} action={action} />
          <ObservationOptions status={status} action={action} attempt={attempt} />
          <ObservedPatterns />
        </>
      ) : (
        <TurnOn status={status} />
      )}
      {(isOn || status.storedSpans > 0) && <RecordedEntries count={status.storedSpans} action={action} />}
      <ErrorNote error={error} />
    </section>
  )
}

function statusInfo(status: ObservationStatus, isOn: boolean): StatusInfo {
  const { recording, current, pausedUntil, problem } = status
  if (!isOn) return { label: 'Off', tone: 'idle', hollow: true }
  if (recording && problem) return { label: 'Not noting anything', tone: 'attention', lit: true }
  if (recording)
    return { label: current ? `Observing — now: ${current.name}` : 'Observing', tone: 'live', lit: true }
  const label = pausedUntil ? `Paused — resumes ${formatUntil(pausedUntil)}` : 'Paused'
  return { label, tone: 'attention', hollow: true }
}

function TurnOn({ status }: { readonly status: ObservationStatus }) {
  const [isAsking, setIsAsking] = useState(false)
  const { supported, storedSpans } = status
  if (!supported) return <p className="hint">Not available on this computer.</p>
  if (isAsking) return <ObservationConsent status={status} onCancel={() => setIsAsking(false)} />
  return (
    <p className="hint">
      <button type="button" className="button" onClick={() => setIsAsking(true)}>
        Turn on…
      </button>
      {storedSpans > 0 && ` · ${storedSpans} recorded entries are still kept (delete them below).`}
    </p>
  )
}

function Switches({
  status,
  action: { busy, act },
}: {
  readonly status: ObservationStatus
  readonly action: ReturnType<typeof useAction>
}) {
  const button = (label: string, run: () => Promise<unknown>) => (
    <button key={label} type="button" className="button" disabled={busy} onClick={() => act(run)}>
      {label}
    </button>
  )
  return (
    <>
      <div className="actions">
        {status.recording
          ? [
              button('Pause for an hour', () => velmora.pauseObservation(60)),
              button('Pause', () => velmora.pauseObservation(null)),
            ]
          : button('Resume', () => velmora.resumeObservation())}
        {button('Turn off', () => velmora.disableObservation())}
      </div>
      {status.problem && (
        <Notice tone="attention">
          Velmora can’t see which program is in front, and tries again every few seconds. {status.problem}
        </Notice>
      )}
      {status.skippedProtected > 0 && (
        <p className="hint">
          {status.skippedProtected} protected windows (passwords, banking, private browsing…) were skipped and
          left no record.
        </p>
      )}
    </>
  )
}
