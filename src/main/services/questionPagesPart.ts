import { entityId } from '@velmora/ground/validate'
import type { QuestionMethods } from '../../shared/bridge/index.ts'
import type { Handlers } from '../bridge/registerIpc.ts'
import { QuestionPages } from './QuestionPages.ts'
import type { ServicePart } from './ServicePart.ts'
import type { Core } from './Services.ts'

export function questionPagesPart({ engine, store, registry }: Core): ServicePart {
  const pages = new QuestionPages({ engine, store, registry })
  const stop = pages.follow()
  return {
    name: 'question pages',
    bridge: (): Handlers<QuestionMethods> => ({
      openQuestionPage: taskId => pages.open(entityId(taskId, 'Task id')),
    }),
    stop,
  }
}
