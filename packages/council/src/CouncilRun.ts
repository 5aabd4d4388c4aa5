import { stripThinking } from '@velmora/core/types'
import { defaultRedactor, limitTime, messageOf } from '@velmora/ground'
import type { Prompt, Reply } from './askModel.ts'
import { type CouncilMembers, isLocal } from './CouncilMembers.ts'
import { answerPrompt, chairPrompt, reviewPrompt } from './prompts.ts'
import { RoundEntries } from './RoundEntries.ts'
import { type Council, type CouncilRound, type CouncilSeat, SILENCE_MINUTES } from './types.ts'
import { type Voice, voicesIn } from './voices.ts'

interface Collaborators {
  readonly members: Pick<CouncilMembers, 'ask'>
  /** A passing change shows words that are still being written, and needn't be kept. */
  readonly change: (change: (council: Council) => Council, passing?: 'passing') => void
  readonly signal: AbortSignal
  readonly silenceMs?: number | undefined
}

const PAINT_MS = 120
const LEFT_OUT = `It said nothing for ${SILENCE_MINUTES} minutes, so the council goes on without it.`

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
  run(): Promise<void> {
    return this.#lead(() => this.#deliberate())
  }

  /** Has only the verdict written, from what the members have said by now. */
  conclude(): Promise<void> {
    const { seats, rounds } = this.#council
    return this.#lead(() => this.#verdict(voicesIn(seats, rounds)))
  }

  async #lead(work: () => Promise<Reply>): Promise<void> {
    const { change, signal } = this.#with
    try {
      const { text, cut } = await work()
      const verdict = { state: 'done', text, ...(cut && { cut }) } as const
      change(council => ({ ...council, state: 'done', verdict }))
    } catch (error) {
      if (signal.aborted) return
      change(council => ({ ...council, state: 'failed', error: reasonOf(error, 500), verdict: null }))
    }
  }

  async #deliberate(): Promise<Reply> {
    const { question, seats, plannedRounds } = this.#council
    const answers = await this.#round('answer', seats, seat => answerPrompt(seat, question))
    answers.mustHaveVoices()
    const first = voicesIn(seats, [answers.round])
    if (plannedRounds === 1 || first.length === 1) return this.#verdict(first)
    const answered = first.map(({ seat }) => seat)
    const review = await this.#round('review', answered, seat => reviewPrompt(seat, question, first))
    return this.#verdict(voicesIn(seats, [answers.round, review.round]))
  }

  /** Models answer side by side, but one on this computer answers one seat after another. */
  async #round(
    kind: CouncilRound['kind'],
    admitted: readonly CouncilSeat[],
    promptFor: (seat: CouncilSeat) => Prompt,
  ): Promise<RoundEntries> {
    const entries = new RoundEntries(kind, this.#council.seats, admitted)
    if (kind === 'review') this.#show(entries)
    const queues = new Set(admitted.map(queueOf))
    await Promise.all(
      [...queues].map(async queue => {
        for (const seat of admitted)
          if (queueOf(seat) === queue) await this.#answer(seat, promptFor(seat), entries)
      }),
    )
    return entries
  }

  async #answer(seat: CouncilSeat, prompt: Prompt, entries: RoundEntries): Promise<void> {
    entries.set(seat, 'running')
    this.#show(entries)
    try {
      const { text, cut } = await this.#ask(seat, prompt, text => {
        entries.set(seat, 'running', { text })
        this.#show(entries, 'passing')
      })
      if (text === '') throw new Error('It gave no answer (it may have run out of room while thinking).')
      entries.set(seat, 'done', { text, cut })
    } catch (error) {
      this.#with.signal.throwIfAborted()
      entries.set(seat, 'failed', { error: reasonOf(error, 300) })
    }
    this.#show(entries)
  }

  #show({ round }: RoundEntries, passing?: 'passing'): void {
    this.#with.change(council => {
      const others = council.rounds.filter(({ kind }) => kind !== round.kind)
      return { ...council, rounds: [...others, round] }
    }, passing)
  }

  /** Written by the first chair that manages; models of this computer are asked last. */
  async #verdict(voices: readonly Voice[]): Promise<Reply> {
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
        const reply = await this.#ask(seat, prompt, text => show(text, 'passing'))
        if (reply.text !== '') return reply
      } catch (error) {
        signal.throwIfAborted()
        failure = error
      }
    }
    throw failure
  }

  /** All seats and the verdict share one clock. A dropped piece is no loss, since the next one holds it too. */
  async #ask({ memberKey }: CouncilSeat, prompt: Prompt, paint: (text: string) => void): Promise<Reply> {
    const { members, signal, silenceMs = SILENCE_MINUTES * 60_000 } = this.#with
    signal.throwIfAborted()
    const leftOut = new Error(LEFT_OUT)
    const patience = limitTime(signal, silenceMs, leftOut)
    const onText = (reply: string) => {
      patience.extend()
      const now = performance.now()
      if (now - this.#paintedAt < PAINT_MS) return
      const text = stripThinking(reply, 'unfinished')
      if (text === '') return
      this.#paintedAt = now
      paint(text)
    }
    try {
      return await members.ask(memberKey, prompt, onText, patience.signal)
    } catch (error) {
      throw patience.signal.reason === leftOut ? leftOut : error
    } finally {
      patience.release()
    }
  }
}

function queueOf({ id, memberKey }: CouncilSeat): string {
  return isLocal(memberKey) ? memberKey : id
}

function reasonOf(error: unknown, longest: number): string {
  return defaultRedactor.redact(messageOf(error)).slice(0, longest)
}
