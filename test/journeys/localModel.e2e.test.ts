import { installRealModel, llamaServer } from '@velmora/models/testing'
import { aiFolder, test } from './journey.ts'

test.skipIf(!llamaServer)(
  'a task runs on this computer’s own model, without a key',
  async ({ desktop, start }) => {
    installRealModel(aiFolder(desktop), 'finish')
    const { person } = await start({ user: 'without a model', model: [] })
    await person.sees('Velmora Orvessa 4B · on this computer', 'What should Velmora do?')
    await person.types('Say hello\n')
    await person.sees('Say hello', 'Completed', 'Hello from a model on this computer.')
  },
)
