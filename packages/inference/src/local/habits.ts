import type { LocalEndpoint } from '@velmora/core/types'
import type { LeftOut } from './stepsAsText.ts'

/** What a model on this computer takes and what it doesn't, learnt from its refusals. */
export interface Habits {
  /** The names of the tools whose schema its server can't read. */
  looseTools: ReadonlySet<string>
  /** It wants to answer each thing that the user says before the next one. */
  takesTurns: boolean
  /** So many tokens it reads again of a request that it has just read: some can only go back to where they stood before. */
  readsAgain: number
  /** Unknown until it is sent the first step. */
  leftOut?: LeftOut | undefined
}

/** By server and model: whoever asks next needn't learn it again. */
const known = new Map<string, Habits>()

export function habitsOf({ baseUrl, model }: LocalEndpoint): Habits {
  const key = `${baseUrl} ${model}`
  const habits = known.get(key) ?? { looseTools: new Set(), takesTurns: false, readsAgain: 0 }
  known.set(key, habits)
  return habits
}
