import type { Scheduler } from '@velmora/core'
import { type Logger, within } from '@velmora/ground'
import { AiService } from '@velmora/models'
import { scheduleMethods } from '../bridge/schedules.ts'
import type { ServicePart } from './ServicePart.ts'
import { tellSkippedRuns } from './tellSkippedRuns.ts'

/** How long it waits for the model. What falls due meanwhile still counts as on time. */
const MODEL_MS = 60_000

/** Work on timetables. */
export function schedulerPart(scheduler: Scheduler, log: Pick<Logger, 'info'>): ServicePart {
  let models: AiService | undefined
  const start = () => {
    scheduler.start()
    const enabled = scheduler.list().filter(schedule => schedule.enabled).length
    log.info(`scheduler started (${enabled} enabled schedules)`)
  }
  return {
    name: 'scheduler',
    service: scheduler,
    bridge: () => scheduleMethods(scheduler),
    attach({ window, find, notifier }) {
      models = find(AiService)
      const offs = [
        scheduler.subscribe(() => window.send({ type: 'schedules.changed' })),
        tellSkippedRuns(scheduler, (title, body) => notifier.warn(title, body, { view: 'schedules' })),
      ]
      return () => {
        for (const off of offs) off()
      }
    },
    start(isClosed) {
      if (!models) return start()
      // What was missed runs at once, and would only pause without the model that is still being loaded.
      void within(models.start(), MODEL_MS).then(() => {
        if (!isClosed()) start()
      })
    },
    stop: () => scheduler.stop(),
    wake: () => scheduler.wake(),
  }
}
