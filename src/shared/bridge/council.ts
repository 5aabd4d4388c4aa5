import type { Council, CouncilOption, CouncilStartInput, CouncilSummary } from '@velmora/council/types'

export type {
  Council,
  CouncilEntry,
  CouncilOption,
  CouncilRound,
  CouncilSeat,
  CouncilState,
  CouncilSummary,
} from '@velmora/council/types'
export { DEFAULT_CLAUDE, MAX_MEMBERS, MAX_QUESTION, SILENCE_MINUTES } from '@velmora/council/types'

export interface CouncilMethods {
  /** Who may sit on a council now. */
  councilOptions(): Promise<readonly CouncilOption[]>
  /** Answers at once; `council.updated` tells how the council goes on. */
  startCouncil(input: CouncilStartInput): Promise<Council>
  /** Newest first. */
  listCouncils(): Promise<readonly CouncilSummary[]>
  getCouncil(councilId: string): Promise<Council | null>
  cancelCouncil(councilId: string): Promise<Council | null>
  /** Has a verdict written from what was said before the council ended without one. */
  concludeCouncil(councilId: string): Promise<Council | null>
  /** Answers those that remain. */
  deleteCouncil(councilId: string): Promise<readonly CouncilSummary[]>
}
