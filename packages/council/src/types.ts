import type { ClaudeModelId } from '@velmora/core/types'

/** One question, what each seat says to it, and the verdict. */
export interface Council {
  readonly id: string
  readonly question: string
  readonly createdAt: string
  readonly state: CouncilState
  readonly seats: readonly CouncilSeat[]
  /** The answers, and from its start on the review. */
  readonly rounds: readonly CouncilRound[]
  readonly plannedRounds: 1 | 2
  readonly verdict: CouncilVerdict | null
  /** Why it failed. */
  readonly error: string | null
  /** One model sits on all seats, each with a role of its own. */
  readonly singleModel: boolean
}

export const COUNCIL_STATES = ['running', 'done', 'failed', 'cancelled'] as const
export type CouncilState = (typeof COUNCIL_STATES)[number]

export interface CouncilSeat {
  readonly id: string
  /** The option that answers for it. */
  readonly memberKey: string
  readonly label: string
  readonly role: string | null
  /** How that role thinks. */
  readonly brief: string | null
}

export const ROUND_KINDS = ['answer', 'review'] as const

export interface CouncilRound {
  readonly kind: (typeof ROUND_KINDS)[number]
  /** One for each seat, in their order, whether or not it takes part. */
  readonly entries: readonly CouncilEntry[]
}

export const ENTRY_STATES = ['pending', 'running', 'done', 'failed'] as const

/** After a council was stopped, an entry may stay pending or running. */
export interface CouncilEntry {
  readonly seatId: string
  readonly state: (typeof ENTRY_STATES)[number]
  /** The reply so far, or the whole one. */
  readonly text: string | null
  /** The reply reached the longest length that was allowed, and its end is missing. */
  readonly cut?: boolean
  readonly error: string | null
}

export const VERDICT_STATES = ['running', 'done'] as const

export interface CouncilVerdict {
  readonly state: (typeof VERDICT_STATES)[number]
  readonly text: string | null
  /** Like that of an entry. */
  readonly cut?: boolean
}

/** A council in a list. */
export interface CouncilSummary extends Pick<Council, 'id' | 'question' | 'state' | 'createdAt'> {
  /** How many there are. */
  readonly seats: number
}

/** Somebody who may sit on a council, or what would have to be done for that. */
export interface CouncilOption {
  readonly key: string
  readonly label: string
  readonly source: 'local' | 'anthropic'
  readonly available: boolean
  /** Why it isn't available. */
  readonly reason: string | null
}

export interface CouncilStartInput {
  readonly question: string
  /** Keys of options. Without any, the council picks its members itself. */
  readonly members?: readonly string[]
  readonly rounds?: 1 | 2
}

export const MAX_MEMBERS = 5
/** In characters. */
export const MAX_QUESTION = 8_000
/** Who says nothing for so long is left out. */
export const SILENCE_MINUTES = 5
export const DEFAULT_CLAUDE: `anthropic:${ClaudeModelId}` = 'anthropic:claude-sonnet-5-5'
