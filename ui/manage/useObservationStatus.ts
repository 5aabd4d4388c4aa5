import type { ObservationStatus } from '../../src/shared/bridge/index.ts'
import { useReload } from '../store/useReload.ts'

/** Whether Velmora notes which programs are used; null until the first answer. */
export function useObservationStatus(): ObservationStatus | null {
  return useReload(() => velmora.getObservationStatus(), {
    on: event => event.type === 'observation.changed',
    everyMs: 15_000,
  }).value
}

/** Switched on, and the consent is for the wording in force. */
export function isObserving(status: ObservationStatus | null): boolean {
  return status?.enabled === true && status.consentCurrent
}
