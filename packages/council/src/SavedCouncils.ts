import { isRecord, JsonFile, messageOf, recordsIn, textIn } from '@velmora/ground'
import { oneOf } from '@velmora/ground/validate'
import {
  COUNCIL_STATES,
  type Council,
  type CouncilRound,
  type CouncilSeat,
  ENTRY_STATES,
  ROUND_KINDS,
  VERDICT_STATES,
} from './types.ts'

type Members = Readonly<Record<string, unknown>>

/** The file of the councils, newest first. What goes wrong with it is logged, and the councils go on in memory. */
export class SavedCouncils {
  readonly #file: JsonFile<{ readonly councils: readonly Council[] }>
  readonly #log: (message: string) => void
  #written: Promise<void> = Promise.resolve()

  constructor(path: string, log: (message: string) => void) {
    this.#file = new JsonFile(path, parseCouncils)
    this.#log = log
  }

  async read(): Promise<readonly Council[]> {
    const problem = (reason: string) => this.#log(`council: could not read saved councils: ${reason}`)
    try {
      const saved = await this.#file.read()
      if (this.#file.damaged) problem('the file is damaged')
      return saved?.councils ?? []
    } catch (error) {
      problem(messageOf(error))
      return []
    }
  }

  write(councils: readonly Council[]): void {
    this.#written = this.#file
      .write({ councils })
      .catch(error => this.#log(`council: could not save: ${messageOf(error)}`))
  }

  /** Done when the last state is on the disk. */
  written(): Promise<void> {
    return this.#written
  }
}

/** Throws for a state that it doesn't know. */
function parseCouncils(content: unknown) {
  if (!isRecord(content) || !Array.isArray(content.councils)) return undefined
  return { councils: recordsIn(content, 'councils').map(parseCouncil) }
}

function parseCouncil(saved: Members): Council {
  const state = oneOf(saved.state, 'state', COUNCIL_STATES)
  const wasRunning = state === 'running'
  const { verdict } = saved
  return {
    id: textIn(saved, 'id'),
    question: textIn(saved, 'question'),
    createdAt: textIn(saved, 'createdAt'),
    state: wasRunning ? 'failed' : state,
    seats: recordsIn(saved, 'seats').map(parseSeat),
    rounds: recordsIn(saved, 'rounds').map(parseRound),
    plannedRounds: saved.plannedRounds === 1 ? 1 : 2,
    verdict: isRecord(verdict)
      ? {
          state: oneOf(verdict.state, 'state', VERDICT_STATES),
          text: textOrNull(verdict, 'text'),
          ...cutIn(verdict),
        }
      : null,
    error: wasRunning ? 'Velmora closed before the council finished.' : textOrNull(saved, 'error'),
    singleModel: saved.singleModel === true,
  }
}

function parseSeat(seat: Members): CouncilSeat {
  return {
    id: textIn(seat, 'id'),
    memberKey: textIn(seat, 'memberKey'),
    label: textIn(seat, 'label'),
    role: textOrNull(seat, 'role'),
    brief: textOrNull(seat, 'brief'),
  }
}

function parseRound(round: Members): CouncilRound {
  return {
    kind: oneOf(round.kind, 'kind', ROUND_KINDS),
    entries: recordsIn(round, 'entries').map(entry => ({
      seatId: textIn(entry, 'seatId'),
      state: oneOf(entry.state, 'state', ENTRY_STATES),
      text: textOrNull(entry, 'text'),
      ...cutIn(entry),
      error: textOrNull(entry, 'error'),
    })),
  }
}

function cutIn({ cut }: Members): { readonly cut?: true } {
  return cut === true ? { cut } : {}
}

function textOrNull(record: Members, name: string): string | null {
  return textIn(record, name) || null
}
