import { askInRoom } from '@velmora/core'
import { exceedsContext, roomTakenBy } from '@velmora/inference'
import { tokensOf } from '../models/conversation.ts'
import type { Talk } from './Talk.ts'
import type { PatientModel } from './untilAnswered.ts'

/** The part of what the model can take in that a request may fill. */
const FULL = 0.75
const TOO_LONG =
  'This is too long for the model. Attach fewer or shorter files, begin a new chat, or choose a model with more room.'

/** Asks a model about a conversation, which is shortened until it leaves room to answer. */
export function askAbout(talk: Talk, model: PatientModel, system: string): PatientModel['ask'] {
  const besides = tokensOf(system)
  const refusing = { isTooLong: exceedsContext, roomTakenBy }
  const ask = askInRoom(talk, model.room.window * FULL - besides, refusing, besides)
  return async question => {
    try {
      return await ask(() => model.ask(question))
    } catch (error) {
      throw exceedsContext(error) ? new Error(TOO_LONG, { cause: error }) : error
    }
  }
}
