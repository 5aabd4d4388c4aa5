import { newId } from '@velmora/ground'
import { describeCron } from '../schedule/cron/describeCron.ts'
import { parseCron } from '../schedule/cron/parseCron.ts'
import { frequencyOf, scoreOf } from './grades.ts'
import type { Suggestion } from './records.ts'

/** An automation as a template or the model has it; the rest of a suggestion follows from it. */
export type Idea = Omit<
  Suggestion,
  | 'id'
  | 'timetable'
  | 'factIds'
  | 'frequency'
  | 'score'
  | 'status'
  | 'scheduleId'
  | 'source'
  | 'createdAt'
  | 'updatedAt'
>

interface Origin extends Pick<Suggestion, 'factIds' | 'source'> {
  readonly now: Date
}

export function suggestionOf(idea: Idea, { factIds, source, now }: Origin): Suggestion {
  const cron = parseCron(idea.cron)
  const frequency = frequencyOf(cron)
  return {
    ...idea,
    id: newId('sugg'),
    timetable: describeCron(cron),
    factIds,
    frequency,
    score: scoreOf({ ...idea, frequency }),
    status: 'proposed',
    scheduleId: null,
    source,
    createdAt: now.toISOString(),
    updatedAt: now.toISOString(),
  }
}
