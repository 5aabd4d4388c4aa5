/** A conversation with a model, in the words in which the model is told it. */
export interface Talk {
  /** In the unit that its owner counts in. */
  readonly size: number
  /** Shortens it until it fits, as far as it can. */
  makeRoom(room: number): void
}

/** What stays of a conversation that was too long. */
const LESS = 0.7

/**
 * Asks a model about a conversation that leaves it room to answer. How long a text is for a model can only be estimated:
 * of numbers or Chinese it takes in far less. What it refuses as too long is shortened until it fits, and from then on
 * the conversation stays that short. When nothing can be shortened any more, the refusal stands.
 */
export function askInRoom(talk: Talk, room: number, isTooLong: (error: unknown) => boolean) {
  let most = room
  let refused = Number.POSITIVE_INFINITY
  return async <Answer>(ask: () => Promise<Answer>): Promise<Answer> => {
    for (;;) {
      talk.makeRoom(most)
      try {
        return await ask()
      } catch (error) {
        if (!isTooLong(error) || talk.size >= refused) throw error
        refused = talk.size
        most = refused * LESS
      }
    }
  }
}
