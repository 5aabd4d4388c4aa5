import type { ObservationStatus } from '@velmora/core/types'
import { memo } from 'react'
import type { Route } from '../../../src/shared/route.ts'
import { StatusLabel } from '../../kit/index.ts'
import type { StatusInfo } from '../../text/index.ts'
import { isObserving, useObservationStatus } from './useObservationStatus.ts'

/** Stands in the rail while Velmora may note which programs are used. */
export const ObservingIndicator = memo(function ObservingIndicator({
  go,
}: {
  readonly go: (route: Route) => void
}) {
  const status = useObservationStatus()
  if (!status || !isObserving(status)) return null
  const { recording } = status
  return (
    <div className="observing">
      <button type="button" className="grow" onClick={() => go({ view: 'settings', section: 'privacy' })}>
        <StatusLabel info={indicated(status)} />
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

function indicated({ recording, problem }: ObservationStatus): StatusInfo {
  if (!recording) return { label: 'Observation paused', tone: 'attention', hollow: true }
  if (problem) return { label: 'Not noting anything', tone: 'attention', lit: true }
  return { label: 'Noting programs used', tone: 'live', lit: true }
}
