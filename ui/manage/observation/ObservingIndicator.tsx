import { memo } from 'react'
import type { Route } from '../../../src/shared/route.ts'
import { StatusLabel } from '../../kit/index.ts'
import { isObserving, useObservationStatus } from './useObservationStatus.ts'

/** Stands in the rail while Velmora may note which programs are used. */
export const ObservingIndicator = memo(function ObservingIndicator({
  go,
}: {
  readonly go: (route: Route) => void
}) {
  const status = useObservationStatus()
  if (!isObserving(status)) return null
  const recording = status?.recording === true
  return (
    <div className="observing">
      <button type="button" className="grow" onClick={() => go({ view: 'settings', section: 'privacy' })}>
        <StatusLabel
          info={
            recording
              ? { label: 'Noting programs used', tone: 'live', lit: true }
              : { label: 'Observation paused', tone: 'attention', hollow: true }
          }
        />
      </button>
      <button
        type="button"
        className="button quiet small"
        onClick={() => {
          const change = recording ? velmora.pauseObservation(null) : velmora.resumeObservation()
          change.catch(() => {})
        }}
      >
        {recording ? 'Pause' : 'Resume'}
      </button>
    </div>
  )
})
