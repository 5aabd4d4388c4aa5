import type { LocalEndpoint } from '@velmora/core/types'
import type { LeftOut } from './stepsAsText.ts'

/** What a model on this computer takes and what it doesn't, learnt from its refusals. */
export interface Habits {
  /** The names of the tools whose schema its server can't read. */
  looseTools: ReadonlySet<string>
  /** It wants to answer each thing that the user says before the next one. */
  takesTurns: boolean
  /** Its server doesn't find what it has just read: then each request would take it twice as long. */
  readsTwice: boolean
  /** Unknown until it is sent the first step. */
  leftOut?: LeftOut | undefined
}

/** By server and model: whoever asks next needn't learn it again. */
const known = new Map<string, Habits>()

export function habitsOf({ baseUrl, model }: LocalEndpoint): Habits {
  const key = `${baseUrl} ${model}`
  const habits = known.get(key) ?? { looseTools: new Set(), takesTurns: false, readsTwice: false }
  known.set(key, habits)
  return habits
}
