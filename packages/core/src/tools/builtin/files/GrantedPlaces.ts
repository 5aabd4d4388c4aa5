import { isRecord } from '@velmora/ground/json'
import type { SqliteStore } from '../../../store/SqliteStore.ts'

const KEY = 'grants.places'

/** Far more than anybody grants. The oldest are forgotten first. */
const MAX_KNOWN = 2_000

/**
 * Remembers where each granted file or folder led when it was first used. Whoever can write beside it could put a link
 * in its place later, and the user never allowed what that leads to.
 */
export class GrantedPlaces {
  readonly #settings: Pick<SqliteStore, 'getSetting' | 'setSetting'>

  constructor(settings: Pick<SqliteStore, 'getSetting' | 'setSetting'>) {
    this.#settings = settings
  }

  /**
   * Takes the place where the entry leads now, and gives the one that counts. Of a drive that is away nothing is
   * remembered: with it, the same entry has another place.
   */
  firstOf(entry: string, now: string, isThere: boolean): string {
    const stored = this.#settings.getSetting(KEY)
    const known = isRecord(stored) ? stored : {}
    const first = Object.hasOwn(known, entry) ? known[entry] : undefined
    if (typeof first === 'string') return first
    if (!isThere) return now
    const entries = [...Object.entries(known), [entry, now] as const]
    this.#settings.setSetting(KEY, Object.fromEntries(entries.slice(-MAX_KNOWN)))
    return now
  }
}
