import type {
  ObservationCategory,
  ObservationPattern,
  ObservationSpan,
  ObservationStatus,
} from '@velmora/core/types'

/** Notes on which programs are used. What changes something answers how it then stands. */
export interface ObservationMethods {
  getObservationStatus(): Promise<ObservationStatus>
  /** Turns it on; `version` is that of the wording which the user agreed to. */
  consentObservation(version: number): Promise<ObservationStatus>
  disableObservation(): Promise<ObservationStatus>
  /** Null pauses until resumed. */
  pauseObservation(minutes: number | null): Promise<ObservationStatus>
  resumeObservation(): Promise<ObservationStatus>
  /** A list that isn't sent stays as it is. */
  setObservationExclusions(exclusions: {
    readonly apps?: readonly string[]
    readonly categories?: readonly ObservationCategory[]
  }): Promise<ObservationStatus>
  setObservationOptions(options: {
    readonly includeTitles?: boolean
    readonly retentionDays?: number
  }): Promise<ObservationStatus>
  /** Newest first; 200 unless a limit is given. */
  listObservedActivity(limit?: number): Promise<readonly ObservationSpan[]>
  observedPatterns(): Promise<readonly ObservationPattern[]>
  addObservedPattern(patternId: string): Promise<ObservationPattern>
  /** Deletes everything recorded, with what the work profile has of it. */
  wipeObservation(): Promise<ObservationStatus>
}
