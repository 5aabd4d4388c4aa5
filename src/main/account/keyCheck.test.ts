import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { checkAnthropicKey, simulatedKeyCheck } from './keyCheck.ts'

const KEY = `sk-ant-${'a'.repeat(20)}`
let server: Server
let baseUrl: string
let status: number | 'silent'
let requests: string[]

beforeAll(async () => {
  server = createServer((request, response) => {
    requests.push(`${request.url} ${request.headers['x-api-key']}`)
    if (status !== 'silent') response.writeHead(status, { location: '/elsewhere' }).end('{}')
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  baseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => {
  server.closeAllConnections()
  server.close()
})

test.each([
  [200, 'ok'],
  [302, 'network'],
  [400, 'rejected'],
  [401, 'rejected'],
  [403, 'forbidden'],
  [429, 'rate_limited'],
  [503, 'unavailable'],
  [529, 'unavailable'],
  ['silent', 'network'],
] as const)('an answer of %s means %s', async (answer, outcome) => {
  status = answer
  requests = []
  const result = await checkAnthropicKey(KEY, { baseUrl, timeoutMs: answer === 'silent' ? 500 : 10_000 })
  expect(result.ok ? 'ok' : result.reason).toBe(outcome)
  expect(requests).toEqual([`/v1/models?limit=1 ${KEY}`])
})

test.each([`${KEY}\n`, `${KEY} b`, 'sk-ant-short', 'hello'])('%j is malformed and asks nobody', async key => {
  requests = []
  expect(await checkAnthropicKey(key, { baseUrl })).toMatchObject({ reason: 'malformed' })
  expect(requests).toEqual([])
})

test('a simulated check answers what its mode names', () => {
  expect(simulatedKeyCheck('ok', KEY)).toEqual({ ok: true })
  expect(simulatedKeyCheck('forbidden', KEY)).toMatchObject({ reason: 'forbidden' })
  expect(simulatedKeyCheck('ok', 'hello')).toMatchObject({ reason: 'malformed' })
  expect(simulatedKeyCheck('malformed', KEY)).toBeUndefined()
  expect(simulatedKeyCheck('constructor', KEY)).toBeUndefined()
})
