import type { ModelProvider, RoomTaken } from '../agent/contract.ts'

/** A conversation with a model, in the words in which the model is told it. */
export interface Talk {
  /** In the unit that its owner counts in. */
  readonly size: number
  /** Shortens it until it fits, as far as it can. */
  makeRoom(room: number): void
}

/** What stays of a conversation that was too long, where nobody tells by how much. */
const LESS = 0.7
/** Of all that a model takes in at once, an answer may need the rest. */
const FULL = 0.75

/** A request that takes up more leaves hardly any room for an answer. */
export const CROWDED = 0.875

/** Whether an answer broke off because its request took up more than that share of the room. */
export function lacksRoom({ roomTaken }: Counted, share = FULL): boolean {
  return roomTaken?.cutAnswer === true && roomTaken.tokens > roomTaken.context * share
}

/** An answer whose service may have counted how long the request was. */
export interface Counted {
  readonly roomTaken?: RoomTaken | undefined
}

type Refusing = Pick<ModelProvider, 'isTooLong' | 'roomTakenBy'>

/**
 * Asks a model about a conversation that leaves it room to answer. How long a text is for a model can only be estimated:
 * of tables or Chinese it takes in far less. What it refuses as too long, or has no room left to answer, is shortened until
 * it fits; where nobody tells by how much, the conversation stays that short. When nothing can be shortened any more, the
 * refusal or the half answer stands. `besides` is how many tokens each request takes up beside the conversation.
 */
export function askInRoom(talk: Talk, room: number, model: Refusing, besides = 0) {
  let most = room
  let refused = Number.POSITIVE_INFINITY
  const mayBeShorter = (taken: RoomTaken | undefined) => {
    if (talk.size >= refused) return false
    refused = talk.size
    most = refused * Math.min(LESS, taken ? shareThatFits(taken, besides) : LESS)
    return true
  }
  return async <Answer extends Counted>(ask: () => Promise<Answer>): Promise<Answer> => {
    for (;;) {
      talk.makeRoom(most)
      try {
        const answer = await ask()
        const { roomTaken } = answer
        if (lacksRoom(answer) && mayBeShorter(roomTaken)) continue
        // The next texts may be of another kind. A service that counts refuses at once.
        if (roomTaken) {
          most = room
          refused = Number.POSITIVE_INFINITY
        }
        return answer
      } catch (error) {
        if (!model.isTooLong?.(error) || !mayBeShorter(model.roomTakenBy?.(error))) throw error
      }
    }
  }
}

function shareThatFits({ tokens, context }: RoomTaken, besides: number): number {
  // Where the prompt and the tools take up most of it, the conversation and the answer share the rest.
  return Math.max(context * FULL - besides, (context - besides) / 2, 0) / Math.max(1, tokens - besides)
}
