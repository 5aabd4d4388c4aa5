import { answer, call, testEngine, testTool } from '@velmora/core/testing'
import { expect, test } from 'vitest'
import { type ServedScript, startChatServer } from '../testing/index.ts'
import { OpenAICompatibleProvider } from './OpenAICompatibleProvider.ts'

const FILES = 30
const finish = call('task_complete', { outcome: 'done', summary: 'All.', evidence: [] })
const read = testTool('read', {
  run: ({ number }) => answer(`Boiler ${number} is new. ${'Nothing of weight. '.repeat(800)}`),
})

test('a model that says nothing still knows at the end what it thought of thirty files', async () => {
  const script: ServedScript = Array.from({ length: FILES + 1 }, (_, step) => {
    const next = step < FILES ? call('read', { number: step + 1 }) : finish
    const thought = `Boiler ${step} costs ${step * 111} euros. ${'Now I go on with the next one. '.repeat(30)}`
    return { ...(step > 0 && { progress: [thought] }), ...next }
  })
  const server = await startChatServer(script, 16_384)
  const model = new OpenAICompatibleProvider({ endpoint: () => server.endpoint, notReady: 'Off.' })
  const { engine } = await testEngine({ model, tools: [read] })
  const { id } = engine.createTask({ intent: 'What do the boilers cost?' })
  await engine.idle()
  await server.close()
  expect(engine.getTaskDetail(id)?.task.state).toBe('completed')
  const last = JSON.stringify(server.requests.at(-1))
  const lost = Array.from({ length: FILES - 1 }, (_, i) => `Boiler ${i + 1} costs ${(i + 1) * 111} euros`)
  expect(lost.filter(finding => !last.includes(finding))).toEqual([])
  // The thoughts make room before what the model reads next does.
  expect(last).toContain(`Boiler ${FILES} is new. ${'Nothing of weight. '.repeat(800)}`)
  const said = engine.getTaskDetail(id)?.events.filter(({ kind }) => kind === 'agent.message')
  expect(said).toEqual([])
})
