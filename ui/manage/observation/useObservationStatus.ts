import type { ObservationStatus } from '@velmora/core/types'
import type { ReloadRules } from '../../store/Reloader.ts'
import { useReload } from '../../store/useReload.ts'

/** When what was observed is read again: the program in front changes without an event. */
export const OBSERVATION_CHANGES: ReloadRules = {
  on: event => event.type === 'observation.changed',
  everyMs: 15_000,
}

/** Whether Velmora notes which programs are used; null until the first answer. */
export function useObservationStatus(): ObservationStatus | null {
  return useReload(() => velmora.getObservationStatus(), OBSERVATION_CHANGES).value
}

/** Switched on, and the consent is for the wording in force. */
export function isObserving(status: ObservationStatus | null): boolean {
  return status?.enabled === true && status.consentCurrent
}
