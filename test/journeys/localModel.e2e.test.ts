import { join } from 'node:path'
import { installRealModel, llamaServer, NO_LLAMA } from '@velmora/models/testing'
import { test } from './journey.ts'

test.skipIf(!llamaServer)(
  `a task runs on this computer’s own model, without a key (${NO_LLAMA})`,
  async ({ desktop, start }) => {
    const aiDir = join(desktop.home, 'ai')
    installRealModel(aiDir, 'finish')
    const { person } = await start({ user: 'without a model', model: [], aiDir })
    await person.sees('What should Velmora do?', 'Velmora Orvessa 4B · on this computer')
    await person.types('Say hello\n')
    await person.sees('Say hello', 'Completed', 'Hello from a model on this computer.')
  },
)
