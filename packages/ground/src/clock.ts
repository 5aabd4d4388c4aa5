/** Services take a clock as a collaborator, so that tests decide what time it is. */
export interface Clock {
  now(): Date
}

export const systemClock: Clock = { now: () => new Date() }

/**
 * How long a clock may be wrong after a start: with an empty battery it has lost its date, until the network sets it
 * right. What can't be undone waits as long.
 */
export const CLOCK_SETTLES_MS = 120_000
