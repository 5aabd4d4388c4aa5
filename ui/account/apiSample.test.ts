import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { apiSample } from './apiSample.ts'

test('the curl example is a request that a shell can send', async () => {
  const server = createServer(async (request, response) => {
    const { method, url, headers } = request
    response.end(JSON.stringify({ method, url, key: headers.authorization, body: await json(request) }))
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const { port } = server.address() as AddressInfo
  const sample = apiSample('curl', `http://127.0.0.1:${port}/v1`, 'qwen3.5-4b', 'vk_secret')
  const answer = await new Promise<string>((resolve, reject) =>
    execFile('sh', ['-c', sample], (error, stdout) => (error ? reject(error) : resolve(stdout))),
  )
  server.close()
  expect(JSON.parse(answer)).toEqual({
    method: 'POST',
    url: '/v1/chat/completions',
    key: 'Bearer vk_secret',
    body: { model: 'qwen3.5-4b', messages: [{ role: 'user', content: 'Hello!' }] },
  })
})
