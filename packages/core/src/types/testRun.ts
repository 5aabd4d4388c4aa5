/**
 * The supervised test run of something that works unattended later. It can only be turned on once a person has
 * watched one run of its current version.
 */
export interface TestRun {
  readonly testTaskId: string | null
  readonly testPassedAt: string | null
}

/** The same for the user. */
export interface TestState {
  readonly state: 'none' | 'running' | 'passed' | 'failed'
  /** A running one that stands still until it is resumed. */
  readonly isPaused?: true
  /** One that passed, but in which nothing was done. */
  readonly onlyAnswered?: true
  readonly taskId: string | null
  /** One sentence. */
  readonly detail: string
}
