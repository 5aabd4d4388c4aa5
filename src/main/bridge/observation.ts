import type { ObservationService } from '@velmora/core'
import { EXCLUDED_APPS_LIST, RETENTION_RANGE } from '@velmora/core/types'
import { bool, int2, record2, str, strArray, whenSent } from '@velmora/ground/validate'
import type { ObservationMethods } from '../../shared/bridge/index.ts'
import type { Handlers } from './registerIpc.ts'

export function observationMethods(observation: ObservationService): Handlers<ObservationMethods> {
  return {
    getObservationStatus: () => observation.status(),
    consentObservation: version => observation.consent(int2(version, 'The consent version', 1, 1000)),
    disableObservation: () => observation.disable(),
    pauseObservation: minutes =>
      observation.pause(minutes === null ? null : int2(minutes, 'The pause', 1, 10_080)),
    resumeObservation: () => observation.resume(),
    setObservationExclusions: input =>
      observation.setExclusions(
        whenSent(record2(input, 'The exclusions', ['apps', 'categories']), {
          apps: value => strArray(value, 'The programs', ...EXCLUDED_APPS_LIST),
          categories: value => strArray(value, 'The categories', 20, 40),
        }),
      ),
    setObservationOptions: input =>
      observation.setOptions(
        whenSent(record2(input, 'The options', ['includeTitles', 'retentionDays']), {
          includeTitles: value => bool(value, 'Keep window titles'),
          retentionDays: value => int2(value, 'Days to keep', ...RETENTION_RANGE),
        }),
      ),
    listObservedActivity: limit =>
      observation.spans(limit === undefined ? 200 : int2(limit, 'The number of entries', 1, 2000)),
    observedPatterns: () => observation.patterns(),
    addObservedPattern: id => observation.addToProfile(str(id, 'The pattern', { max: 300 })),
    wipeObservation: () => observation.wipe(),
  }
}
