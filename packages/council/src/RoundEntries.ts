import type { Voice } from './prompts.ts'
import type { CouncilEntry, CouncilRound, CouncilSeat } from './types.ts'

/** What the seats say in one round. */
export class RoundEntries {
  readonly #kind: CouncilRound['kind']
  readonly #entries: Map<CouncilSeat, CouncilEntry>

  constructor(
    kind: CouncilRound['kind'],
    seats: readonly CouncilSeat[],
    admitted: readonly CouncilSeat[] = seats,
  ) {
    this.#kind = kind
    this.#entries = new Map(
      seats.map(seat => [seat, { seatId: seat.id, ...(admitted.includes(seat) ? PENDING : SAT_OUT) }]),
    )
  }

  set(seat: CouncilSeat, state: CouncilEntry['state'], { text = null, error = null }: Said = {}): void {
    this.#entries.set(seat, { seatId: seat.id, state, text, error })
  }

  get round(): CouncilRound {
    return { kind: this.#kind, entries: [...this.#entries.values()] }
  }

  /** Fails, with the first reason that there is, when nobody has answered. */
  get voices(): readonly Voice[] {
    const voices = [...this.#entries].flatMap(([seat, { text }]) => (text ? [{ seat, text }] : []))
    if (voices.length > 0) return voices
    const failed = this.round.entries.find(({ error }) => error)
    throw new Error(failed?.error ?? 'No council member could answer.')
  }
}

type Said = Partial<Pick<CouncilEntry, 'text' | 'error'>>

const PENDING = { state: 'pending', text: null, error: null } as const
const SAT_OUT = {
  state: 'failed',
  text: null,
  error: 'Gave no first answer, so it sat this round out.',
} as const
