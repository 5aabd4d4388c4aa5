import { setImmediate } from 'node:timers/promises'
import { createDefaultOperatorAgent, Scheduler, SqliteStore } from '@velmora/core'
import { expect, test } from 'vitest'
import { idleEngine } from '../testing/idleEngine.ts'
import { tellSkippedRuns } from './tellSkippedRuns.ts'

const at = (day: number, hour: number) => new Date(2026, 5, day, hour)

test('all runs that did not start are told of in one notice, and the same trouble only once', async () => {
  const store = await SqliteStore.open(':memory:')
  store.upsertAgent(createDefaultOperatorAgent(''))
  const clock = { time: at(1, 9), now: () => clock.time }
  const engine = idleEngine(store)
  const scheduler = new Scheduler({ store, engine, clock })
  const schedule = (name: string, cron: string) => {
    const { id } = scheduler.create({ name, cron, prompt: 'Look' })
    const made = store.getSchedule(id)
    if (made) store.upsertSchedule({ ...made, enabled: true, checkedThrough: clock.time.toISOString() })
  }
  schedule('News', '0 8 * * *')
  const told: string[] = []
  tellSkippedRuns(scheduler, (title, body) => told.push(`${title}: ${body}`))
  const lookOn = async (time: Date) => {
    clock.time = time
    scheduler.tick()
    await setImmediate()
    return told.splice(0)
  }

  expect(await lookOn(at(3, 9))).toEqual([
    'A scheduled run did not start: News — 2 runs fell due while Velmora was not running or the computer was asleep. Skipped, as this schedule is set to.',
  ])
  expect(await lookOn(at(4, 9))).toEqual([])
  // One more was missed, but the newest starts.
  expect(await lookOn(at(6, 8))).toEqual([])

  engine.setAutomationEnabled(false, 'Enough')
  schedule('Backup', '0 8 * * *')
  expect(await lookOn(at(7, 8))).toEqual(['2 scheduled runs did not start: News, Backup'])
})
