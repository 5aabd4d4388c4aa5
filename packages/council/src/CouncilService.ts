import { randomBytes } from 'node:crypto'
import { UserError } from '@velmora/ground'
import { CouncilMembers, type ModelSources } from './CouncilMembers.ts'
import { CouncilRun } from './CouncilRun.ts'
import { RoundEntries } from './RoundEntries.ts'
import { SavedCouncils } from './SavedCouncils.ts'
import { chooseMembers, seatMembers } from './seats.ts'
import type { Council, CouncilOption, CouncilStartInput, CouncilSummary } from './types.ts'
import { voicesIn } from './voices.ts'

export interface CouncilServiceDeps extends ModelSources {
  /** Where the councils are kept. */
  readonly file: string
  /** Hears every change, also of words that are still being written. */
  changed(council: Council): void
  log(message: string): void
  readonly silenceMs?: number
}

const MAX_KEPT = 60

/** Puts a question to several models, which read each other's answers, and has one of them write the verdict. */
export class CouncilService {
  readonly #deps: CouncilServiceDeps
  readonly #members: CouncilMembers
  readonly #saved: SavedCouncils
  readonly #runs = new Map<string, AbortController>()
  #loading: Promise<void> | undefined
  /** Newest first. */
  #councils: readonly Council[] = []

  constructor(deps: CouncilServiceDeps) {
    this.#deps = deps
    this.#members = new CouncilMembers(deps)
    this.#saved = new SavedCouncils(deps.file, deps.log)
  }

  options(): readonly CouncilOption[] {
    return this.#members.options()
  }

  async list(): Promise<readonly CouncilSummary[]> {
    await this.#load()
    return this.#councils.map(({ id, question, state, createdAt, seats }) => {
      return { id, question, state, createdAt, seats: seats.length }
    })
  }

  async get(id: string): Promise<Council | null> {
    await this.#load()
    return this.#find(id)
  }

  /** The council goes on by itself; `changed` tells how. */
  async start({ question, members, rounds = 2 }: CouncilStartInput): Promise<Council> {
    await this.#load()
    const chosen = chooseMembers(this.options(), members)
    const seats = seatMembers(chosen)
    const council: Council = {
      id: `cn_${randomBytes(8).toString('hex')}`,
      question,
      createdAt: new Date().toISOString(),
      state: 'running',
      seats,
      rounds: [new RoundEntries('answer', seats).round],
      plannedRounds: rounds,
      verdict: null,
      error: null,
      singleModel: chosen.length === 1,
    }
    const all = [council, ...this.#councils]
    this.#keep(all.slice(0, MAX_KEPT))
    for (const { id } of all.slice(MAX_KEPT)) this.#end(id)
    this.#run(council, run => run.run())
    return council
  }

  /** Has a verdict written from what the members of a council said before it ended without one. */
  async conclude(id: string): Promise<Council | null> {
    await this.#load()
    const ended = this.#find(id)
    if (ended?.state !== 'cancelled' && ended?.state !== 'failed') return ended
    if (voicesIn(ended.seats, ended.rounds).length === 0)
      throw new UserError('Nobody has said anything yet. Ask the council again.')
    const council: Council = { ...ended, state: 'running', verdict: null, error: null }
    this.#keep(this.#councils.map(other => (other === ended ? council : other)))
    this.#run(council, run => run.conclude())
    return council
  }

  /** Also tells of a council that had ended before. */
  async cancel(id: string): Promise<Council | null> {
    await this.#load()
    this.#end(id)
    this.#change(id, council => ({ ...council, state: 'cancelled' }))
    return this.#find(id)
  }

  /** Stops every council that runs. */
  cancelAll(): void {
    for (const id of this.#runs.keys()) void this.cancel(id)
  }

  async delete(id: string): Promise<void> {
    await this.#load()
    this.#end(id)
    this.#keep(this.#councils.filter(council => council.id !== id))
  }

  /** Asks the models nothing more. The next start tells of the councils that this cut short. */
  async shutdown(): Promise<void> {
    for (const id of this.#runs.keys()) this.#end(id)
    await this.#saved.written()
  }

  #load(): Promise<void> {
    this.#loading ??= this.#saved.read().then(councils => {
      this.#councils = councils
    })
    return this.#loading
  }

  #find(id: string): Council | null {
    return this.#councils.find(council => council.id === id) ?? null
  }

  #run(council: Council, lead: (run: CouncilRun) => Promise<void>): void {
    const { id } = council
    const ending = new AbortController()
    const run = new CouncilRun(council, {
      members: this.#members,
      change: (change, passing) => this.#change(id, change, passing),
      signal: ending.signal,
      silenceMs: this.#deps.silenceMs,
    })
    this.#runs.set(id, ending)
    void lead(run).finally(() => {
      if (this.#runs.get(id) === ending) this.#runs.delete(id)
    })
  }

  #end(id: string): void {
    this.#runs.get(id)?.abort()
    this.#runs.delete(id)
  }

  /** Only a council that runs can change, so nothing that comes late touches one that has ended or is gone. */
  #change(id: string, change: (council: Council) => Council, passing?: 'passing'): void {
    const council = this.#find(id)
    if (council?.state !== 'running') return
    const changed = change(council)
    const councils = this.#councils.map(other => (other === council ? changed : other))
    if (passing) this.#councils = councils
    else this.#keep(councils)
    this.#deps.changed(changed)
  }

  #keep(councils: readonly Council[]): void {
    this.#councils = councils
    this.#saved.write(councils)
  }
}
