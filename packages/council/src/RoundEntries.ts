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

  set(
    seat: CouncilSeat,
    state: CouncilEntry['state'],
    { text = null, error = null, cut = false }: Said = {},
  ): void {
    this.#entries.set(seat, { seatId: seat.id, state, text, ...(cut && { cut }), error })
  }

  get round(): CouncilRound {
    return { kind: this.#kind, entries: [...this.#entries.values()] }
  }

  /** Fails, with the first reason that there is, when nobody has answered. */
  mustHaveVoices(): void {
    const { entries } = this.round
    if (entries.some(({ text }) => text)) return
    throw new Error(entries.find(({ error }) => error)?.error ?? 'No council member could answer.')
  }
}

type Said = Partial<Pick<CouncilEntry, 'text' | 'error' | 'cut'>>

const PENDING = { state: 'pending', text: null, error: null } as const
const SAT_OUT = {
  state: 'failed',
  text: null,
  error: 'Gave no first answer, so it sat this round out.',
} as const
