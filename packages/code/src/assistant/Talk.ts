import type { Talk as RoomyTalk } from '@velmora/core'
import type { CodeTurn } from '../models/conversation.ts'
import { KnownFiles } from './KnownFiles.ts'
import { shortenTurns, sizeOfAll } from './shortenTurns.ts'

/** What the model reads of a call that never ran. */
export const STOPPED = 'This was stopped before it was done.'

/** A conversation as the model has it, with all that it has read and done. */
export class Talk implements RoomyTalk {
  readonly turns: CodeTurn[]
  readonly known: KnownFiles

  /** Goes on from an earlier one, which stays as it is. */
  constructor(earlier?: Talk) {
    this.turns = [...(earlier?.turns ?? [])]
    this.known = new KnownFiles(earlier?.known)
  }

  get size(): number {
    return sizeOfAll(this.turns)
  }

  /** Shortens it to a number of tokens, from its oldest turns on. */
  makeRoom(room: number): void {
    shortenTurns(this.turns, room, path => this.known.shortened(path))
  }

  /** Ends an answer, so that the next question can follow. `why` tells the model what it didn't say itself. */
  end(why: string): void {
    const last = this.turns.findLast(turn => turn.role === 'assistant')
    const answered = new Set(this.turns.map(turn => (turn.role === 'tool' ? turn.callId : '')))
    for (const { id, name } of last?.calls ?? [])
      if (!answered.has(id)) this.turns.push({ role: 'tool', callId: id, name, content: STOPPED })
    if (this.turns.at(-1)?.role !== 'assistant') this.turns.push({ role: 'assistant', content: why })
  }
}
