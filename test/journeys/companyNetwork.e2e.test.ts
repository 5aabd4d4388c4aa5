import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { startFileHost } from '@velmora/download/testing'
import { expect, onTestFinished } from 'vitest'
import { startCompanyNetwork } from '../support/companyNetwork.ts'
import { call, finish, test } from './journey.ts'

test('behind a company’s proxy and certificate, a task asks its model and reads the web', async ({
  desktop,
  start,
}) => {
  const folder = join(desktop.home, 'company')
  mkdirSync(folder)
  const network = await startCompanyNetwork(folder)
  onTestFinished(() => network.stop())
  const news = await startFileHost()
  onTestFinished(() => news.close())
  news.add('/today', Buffer.from('The lake is open.'))
  network.serve('news.example', news.origin)

  const { person, service } = await start({
    user: 'with a key',
    model: [call('web_read', { url: 'https://news.example/today' }), finish('The lake is open.')],
    env: { ...network.env, VELMORA_TEST_ANTHROPIC: 'https://api.anthropic.com' },
  })
  network.serve('api.anthropic.com', service.origin)
  await person.types('Is the lake open?\n')
  await person.press('Approve once')
  await person.sees('Is the lake open?', 'Read news.example', 'Done', 'The lake is open.')
  expect(JSON.stringify(service.requests.at(-1)?.messages)).toContain(
    'news.example/today\\n\\nThe lake is open.',
  )
  expect(new Set(network.asked)).toEqual(new Set(['api.anthropic.com:443', 'news.example:443']))
})
