import type { PageRequest } from '../browser/PageRequest.ts'
import type { PageRules, SchemeAnswer } from '../platform.ts'

/** Where a page comes from, and what it may reach besides. */
export interface PageHome extends PageRules {
  /** The address by which the browser knows one of ours, and back. */
  toWeb(url: string): string
  fromWeb(webAddress: string): string
  /** Null when the address is not of this home. */
  answer(request: PageRequest): Promise<SchemeAnswer> | null
}
