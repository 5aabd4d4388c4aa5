import type { CouncilEntry, CouncilRound, CouncilSeat } from './types.ts'

/** A seat and what it says. */
export interface Voice {
  readonly seat: CouncilSeat
  readonly text: string
  /** The end is missing. */
  readonly cut: boolean
}

/** What each seat has come to: its improved answer, or else its first one. Who said nothing has no voice. */
export function voicesIn(seats: readonly CouncilSeat[], rounds: readonly CouncilRound[]): readonly Voice[] {
  return seats.flatMap(seat => {
    const said = rounds
      .toReversed()
      .flatMap(({ kind, entries }) =>
        entries
          .filter(({ seatId }) => seatId === seat.id)
          .map(entry => ({ text: answerIn(kind, entry), cut: isCut(entry) })),
      )
    const last = said.find(({ text }) => text !== '')
    return last ? [{ seat, ...last }] : []
  })
}

function answerIn(kind: CouncilRound['kind'], { text }: CouncilEntry): string {
  return kind === 'review' ? withoutChangeNote(text ?? '') : (text ?? '')
}

/** Also when the council was stopped while the seat was speaking. */
function isCut({ state, cut = false }: CouncilEntry): boolean {
  return cut || state !== 'done'
}

/** An improved answer without the note that tells what changed: its end, or for some models its first paragraph. */
function withoutChangeNote(text: string): string {
  const answer = text.trim().replace(/^\**Changed:[\s\S]*?(?:\n\n|$)/, '')
  return answer.replace(/(?:^|\n)[ \t]*\**Changed:[\s\S]*$/, '').trim()
}
