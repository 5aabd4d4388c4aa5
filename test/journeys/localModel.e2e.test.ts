import { join } from 'node:path'
import { type Schedule, SqliteStore } from '@velmora/core'
import { installRealModel, llamaServer } from '@velmora/models/testing'
import { aiFolder, test } from './journey.ts'

test.skipIf(!llamaServer)(
  'a task runs on this computer’s own model, without a key',
  async ({ desktop, start }) => {
    installRealModel(aiFolder(desktop), 'finish')
    const { person } = await start({ user: 'without a model', model: [] })
    await person.sees('Velmora Orvessa 4B · on this computer', 'What should Velmora do?')
    await person.types('Say hello\n')
    await person.sees('Say hello', 'Answered', 'Hello from a model on this computer.')
  },
)

test.skipIf(!llamaServer)(
  'a run that was missed starts this computer’s own model, although it doesn’t start with Velmora',
  async ({ desktop, start }) => {
    installRealModel(aiFolder(desktop), 'finish')
    const first = await start({ user: 'without a model', model: [] })
    await first.person.sees('What should Velmora do?')
    await first.person.quits()
    const store = await SqliteStore.open(join(desktop.home, 'data/velmora.db'))
    store.upsertSchedule(MISSED)
    store.setSetting('ai.autoload', false)
    store.close()

    const { person } = await start({ user: 'without a model', model: [] })
    await person.press('Activity')
    await person.press('Done')
    await person.sees('Finished tasks', 'Morning hello')
  },
)

const LONG_AGO = new Date(Date.now() - 30 * 24 * 60 * 60 * 1000).toISOString()

const MISSED: Schedule = {
  id: 'sched_1',
  name: 'Morning hello',
  prompt: 'Say hello',
  agentId: 'operator',
  cron: '0 8 * * *',
  missed: 'run_once',
  autonomy: 'guided',
  budgetUsd: null,
  successCriteria: [],
  enabled: true,
  testTaskId: null,
  testPassedAt: LONG_AGO,
  checkedThrough: LONG_AGO,
  createdAt: LONG_AGO,
  updatedAt: LONG_AGO,
}
