import { observationMethods } from '../bridge/observation.ts'
import type { ObservationManager } from '../observation/ObservationManager.ts'
import type { ServicePart } from './ServicePart.ts'

/** Notes on which programs are used. */
export function observationPart({ service: observation }: ObservationManager): ServicePart {
  return {
    name: 'observation',
    service: observation,
    bridge: () => observationMethods(observation),
    attach: ({ window, statusChanged }) =>
      observation.subscribe(() => {
        window.send({ type: 'observation.changed' })
        // The profile may have got something from it, or lost it.
        window.send({ type: 'discovery.changed' })
        statusChanged()
      }),
    start: () => observation.start(),
    stop: () => observation.stop(),
    wake: () => observation.wake(),
    tray() {
      if (!observation.isEnabled()) return []
      return observation.isRecording()
        ? [{ label: 'Pause activity observation', run: () => observation.pause(null) }]
        : [{ label: 'Resume activity observation', run: () => observation.resume() }]
    },
  }
}
