import { defaultRedactor, messageOf } from '@velmora/ground'
import { withoutThoughts } from './askModel.ts'
import { type CouncilMembers, isLocal } from './CouncilMembers.ts'
import { answerPrompt, chairPrompt, reviewPrompt, type Voice, withoutChangeNote } from './prompts.ts'
import type { Council, CouncilEntry, CouncilRound, CouncilSeat } from './types.ts'

interface Collaborators {
  readonly members: Pick<CouncilMembers, 'ask'>
  /** A passing change shows words that are still being written, and needn't be kept. */
  readonly change: (change: (council: Council) => Council, passing?: 'passing') => void
  readonly signal: AbortSignal
}

type Prompts = (seat: CouncilSeat) => Parameters<CouncilMembers['ask']>[1]

const PAINT_MS = 120

/** Leads one council from the question to the verdict. Once its signal fires, it asks nobody any more. */
export class CouncilRun {
  readonly #council: Council
  readonly #with: Collaborators
  #paintedAt = Number.NEGATIVE_INFINITY

  constructor(council: Council, collaborators: Collaborators) {
    this.#council = council
    this.#with = collaborators
  }

  /** Never fails: the council itself tells what went wrong. */
  async run(): Promise<void> {
    const { change, signal } = this.#with
    try {
      const text = await this.#deliberate()
      change(council => ({ ...council, state: 'done', verdict: { state: 'done', text } }))
    } catch (error) {
      if (signal.aborted) return
      change(council => ({ ...council, state: 'failed', error: reasonOf(error, 500), verdict: null }))
    }
  }

  async #deliberate(): Promise<string> {
    const { question, seats, plannedRounds } = this.#council
    const first = await this.#round('answer', seats, seat => answerPrompt(seat, question))
    if (plannedRounds === 1 || first.length === 1) return this.#verdict(first)
    const answered = first.map(({ seat }) => seat)
    const second = await this.#round('review', answered, seat => reviewPrompt(seat, question, first))
    return this.#verdict(
      first.map(({ seat, text }) => {
        const improved = second.find(voice => voice.seat === seat)?.text ?? ''
        return { seat, text: withoutChangeNote(improved) || text }
      }),
    )
  }

  /** Models answer side by side, but one on this computer answers one seat after another. */
  async #round(
    kind: CouncilRound['kind'],
    admitted: readonly CouncilSeat[],
    promptFor: Prompts,
  ): Promise<readonly Voice[]> {
    const { seats } = this.#council
    const entries = new Map(seats.map(seat => [seat, newEntry(seat, admitted.includes(seat))]))
    const show = (passing?: 'passing') => {
      const round: CouncilRound = { kind, entries: [...entries.values()] }
      this.#with.change(council => {
        const others = council.rounds.filter(other => other.kind !== kind)
        return { ...council, rounds: [...others, round] }
      }, passing)
    }
    const set = (seat: CouncilSeat, entry: Omit<CouncilEntry, 'seatId'>, passing?: 'passing') => {
      entries.set(seat, { seatId: seat.id, ...entry })
      show(passing)
    }
    const answer = async (seat: CouncilSeat) => {
      set(seat, { state: 'running', text: null, error: null })
      try {
        const text = await this.#ask(seat, promptFor(seat), text =>
          set(seat, { state: 'running', text, error: null }, 'passing'),
        )
        if (text === '') throw new Error('It gave no answer (it may have run out of room while thinking).')
        set(seat, { state: 'done', text, error: null })
      } catch (error) {
        this.#with.signal.throwIfAborted()
        set(seat, { state: 'failed', text: null, error: reasonOf(error, 300) })
      }
    }

    if (kind === 'review') show()
    const queues = new Set(admitted.map(queueOf))
    await Promise.all(
      [...queues].map(async queue => {
        for (const seat of admitted) if (queueOf(seat) === queue) await answer(seat)
      }),
    )
    const voices = admitted.flatMap(seat => {
      const text = entries.get(seat)?.text
      return text ? [{ seat, text }] : []
    })
    if (voices.length > 0) return voices
    const failure = [...entries.values()].find(({ error }) => error)?.error
    throw new Error(failure ?? 'No council member could answer.')
  }

  /** Written by the first chair that manages; models of this computer are asked last. */
  async #verdict(voices: readonly Voice[]): Promise<string> {
    const { change, signal } = this.#with
    const show = (text: string | null, passing?: 'passing') =>
      change(council => ({ ...council, verdict: { state: 'running', text } }), passing)
    const byPlace = (a: Voice, b: Voice) =>
      Number(isLocal(a.seat.memberKey)) - Number(isLocal(b.seat.memberKey))
    const prompt = chairPrompt(this.#council.question, voices)
    let failure: unknown = new Error('The chair gave no verdict. Try again.')
    show(null)
    for (const { seat } of voices.toSorted(byPlace)) {
      try {
        const text = await this.#ask(seat, prompt, text => show(text, 'passing'))
        if (text !== '') return text
      } catch (error) {
        signal.throwIfAborted()
        failure = error
      }
    }
    throw failure
  }

  /** All seats and the verdict share one clock. A dropped piece is no loss, since the next one holds it too. */
  async #ask(
    { memberKey }: CouncilSeat,
    prompt: ReturnType<Prompts>,
    paint: (text: string) => void,
  ): Promise<string> {
    const { members, signal } = this.#with
    signal.throwIfAborted()
    const onText = (reply: string) => {
      const now = performance.now()
      if (now - this.#paintedAt < PAINT_MS) return
      const text = withoutThoughts(reply)
      if (text === '') return
      this.#paintedAt = now
      paint(text)
    }
    return members.ask(memberKey, prompt, onText, signal)
  }
}

export function newEntry({ id }: CouncilSeat, isAdmitted = true): CouncilEntry {
  return isAdmitted
    ? { seatId: id, state: 'pending', text: null, error: null }
    : {
        seatId: id,
        state: 'failed',
        text: null,
        error: 'Gave no first answer, so it sat this round out.',
      }
}

function queueOf({ id, memberKey }: CouncilSeat): string {
  return isLocal(memberKey) ? memberKey : id
}

function reasonOf(error: unknown, longest: number): string {
  return defaultRedactor.redact(messageOf(error)).slice(0, longest)
}
