import type { CouncilService } from '@velmora/council'
import { type CouncilStartInput, MAX_MEMBERS, MAX_QUESTION } from '@velmora/council/types'
import { InvalidInput, record2, str, strArray, whenSent } from '@velmora/ground/validate'
import type { CouncilMethods } from '../../shared/bridge/index.ts'
import { councilIdOf } from './ids.ts'
import type { Handlers } from './registerIpc.ts'

export function councilMethods(councils: CouncilService): Handlers<CouncilMethods> {
  return {
    councilOptions: () => councils.options(),
    startCouncil: input => councils.start(startInput(input)),
    listCouncils: () => councils.list(),
    getCouncil: id => councils.get(councilIdOf(id)),
    cancelCouncil: id => councils.cancel(councilIdOf(id)),
    concludeCouncil: id => councils.conclude(councilIdOf(id)),
    deleteCouncil: async id => {
      await councils.delete(councilIdOf(id))
      return councils.list()
    },
  }
}

export function startInput(value: unknown): CouncilStartInput {
  const input = record2(value, 'The council', ['question', 'members', 'rounds'])
  return {
    question: str(input.question, 'The question', { max: MAX_QUESTION }),
    ...whenSent<Required<Omit<CouncilStartInput, 'question'>>>(input, {
      members: members => strArray(members, 'The members', MAX_MEMBERS, 120),
      rounds: roundsOf,
    }),
  }
}

function roundsOf(value: unknown): 1 | 2 {
  if (value === 1 || value === 2) return value
  throw new InvalidInput('Rounds must be 1 or 2.')
}
