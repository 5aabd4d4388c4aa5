export interface ObservationStatus {
  readonly enabled: boolean
  readonly consentCurrent: boolean
  readonly recording: boolean
}

export interface ObservationMethods {
  getObservationStatus(): Promise<ObservationStatus>
  pauseObservation(minutes: number | null): Promise<ObservationStatus>
  resumeObservation(): Promise<ObservationStatus>
}
