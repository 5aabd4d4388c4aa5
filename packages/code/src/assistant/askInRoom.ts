import { exceedsContext, type ModelTarget } from '@velmora/inference'
import { tokensOf } from '../models/conversation.ts'
import type { Talk } from './Talk.ts'
import type { PatientModel } from './untilAnswered.ts'

/** The part of what the model can take in that a request may fill. */
const FULL = 0.75
/** What stays of a conversation that was too long. */
const LESS = 0.7
const TOO_LONG =
  'This is too long for the model. Attach fewer or shorter files, begin a new chat, or choose a model with more room.'

/**
 * Asks a model about a conversation that leaves it room to answer. How long a text is for a model can only be estimated:
 * of numbers or Chinese it takes in far less. What it refuses as too long is shortened until it fits, and from then on
 * the conversation stays that short.
 */
export function askInRoom(model: PatientModel, system: string, talk: Talk): PatientModel['ask'] {
  let room = model.room.window * FULL - tokensOf(system)
  let refused = Number.POSITIVE_INFINITY
  return async <Answer>(question: (target: ModelTarget) => Promise<Answer>) => {
    for (;;) {
      talk.makeRoom(room)
      try {
        return await model.ask(question)
      } catch (error) {
        if (!exceedsContext(error)) throw error
        if (talk.size >= refused) throw new Error(TOO_LONG, { cause: error })
        refused = talk.size
        room = refused * LESS
      }
    }
  }
}
