import type { ProfileQuestion } from '@velmora/core/types'
import type { ReloadRules } from '../store/Reloader.ts'
import { useReload } from '../store/useReload.ts'

export const DISCOVERY_CHANGES: ReloadRules = { on: event => event.type === 'discovery.changed' }

/** The questions to ask now; none until they are known. */
export function useDiscovery(): readonly ProfileQuestion[] {
  return useReload(() => velmora.discoveryQuestions(), DISCOVERY_CHANGES).value ?? []
}
