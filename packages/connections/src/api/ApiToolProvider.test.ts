import { toolContext } from '@velmora/core/testing'
import { Redactor } from '@velmora/ground'
import { expect, it, onTestFinished } from 'vitest'
import { startApi } from '../testing/apiServer.ts'
import type { ApiConfig } from '../types.ts'
import { ApiToolProvider } from './ApiToolProvider.ts'

const TOKEN = 'abc12'

async function connect(answer: Parameters<typeof startApi>[0], more: Partial<ApiConfig> = {}) {
  const api = await startApi(answer)
  onTestFinished(api.close)
  const config: ApiConfig = {
    method: 'api',
    baseUrl: `${api.baseUrl}/v1`,
    testPath: '/',
    auth: { kind: 'bearer' },
    headers: { 'content-type': 'text/plain', Accept: 'application/json' },
    ...more,
  }
  const connection = { id: 'conn_1', key: 'studio-wiki', service: 'Studio wiki', config }
  const token: { value?: string } = { value: TOKEN }
  const provider = new ApiToolProvider(connection, () => token.value, fetch, new Redactor())
  const call = (method: string, path: string, more = {}) =>
    provider.execute('', { method, path, ...more }, toolContext())
  return { ...api, provider, call, token }
}

it('sends a request below the base address, with the token and nowhere else', async () => {
  const { call, requests, provider } = await connect(({ headers, method }) => ({
    body: `${method} for ${headers.authorization}`,
  }))
  expect(provider.list()).toMatchObject([{ name: 'studio_wiki_request', connectionId: 'conn_1' }])
  expect(await call('GET', '/pages?a=1', { query: { b: '2' }, body: { ignored: true } })).toEqual({
    ok: true,
    content: [{ type: 'text', text: 'HTTP 200\nGET for Bearer [REDACTED]' }],
    data: { status: 200 },
    sideEffect: 'none',
    untrusted: true,
  })
  expect(await call('PUT', '/pages/1', { body: null })).toMatchObject({ ok: true, sideEffect: 'applied' })
  expect(requests).toMatchObject([
    { path: '/v1/pages?a=1&b=2', body: '', headers: { accept: 'application/json' } },
    { path: '/v1/pages/1', body: 'null', headers: { 'content-type': 'application/json' } },
  ])
})

it.each([
  ['GET', 404, 'Studio wiki answered HTTP 404.', 'none'],
  ['PUT', 500, 'Studio wiki answered HTTP 500.', 'unknown'],
  [
    'GET',
    302,
    'Studio wiki answered with a redirect (302); Velmora does not follow redirects for API connections.',
    'none',
  ],
  ['POST', 307, 'Studio wiki answered with a redirect (307)', 'unknown'],
])('%s answered with %d is a failure', async (method, status, error, sideEffect) => {
  const { call } = await connect(() => ({ status, headers: { location: '/elsewhere' } }))
  const result = await call(method, '/x')
  expect(result).toMatchObject({ ok: false, sideEffect })
  expect(result.error).toContain(error)
})

it('believes a service that refuses a message in an answer of success', async () => {
  const { call } = await connect(() => ({ body: '{"ok":false,"error":"not_in_channel"}' }))
  const error = 'Studio wiki answered that it didn’t do this.'
  expect(await call('POST', '/chat.postMessage')).toMatchObject({ ok: false, error, sideEffect: 'none' })
  expect(await call('GET', '/chat.list')).toMatchObject({ ok: true })
})

it('sends nothing without a token, or away from the base address', async () => {
  const { call, token, requests } = await connect(() => ({}))
  expect((await call('DELETE', '/../admin')).error).toMatch(/^The path must stay under http/)
  delete token.value
  expect(await call('DELETE', '/x')).toMatchObject({
    ok: false,
    error: 'No token is stored for Studio wiki. Add it in Connections.',
    sideEffect: 'none',
  })
  expect(requests).toEqual([])
})

it('cuts long answers after their secrets are hidden, and says why nothing answered', async () => {
  const body = 'x'.repeat(59_998) + TOKEN.repeat(20_000)
  const { call, close } = await connect(() => ({ body }), { auth: { kind: 'header', name: 'X-Key' } })
  const [part] = (await call('GET', '/')).content
  expect(part).toEqual({ type: 'text', text: `HTTP 200\n${'x'.repeat(59_998)}[R\n… (truncated)` })
  close()
  const gone = await call('POST', '/')
  expect(gone.error).toMatch(/^Studio wiki could not be reached: .*ECONNREFUSED/)
  expect(gone.sideEffect).toBe('unknown')
})

it('asks before every change, and shows the whole address and what is sent', async () => {
  const { provider, baseUrl } = await connect(() => ({}))
  const [tool] = provider.list()
  const task = toolContext()
  const classify = (input: object) => tool?.classify({ ...input }, task)
  expect(classify({ method: 'GET', path: '/a', query: { q: 'b c' } })).toMatchObject({
    class: 'observe',
    summary: 'Studio wiki: read /v1/a?q=b+c',
    targets: [{ kind: 'url', value: `${baseUrl}/v1/a?q=b+c` }],
    consequential: false,
  })
  const sent = { kind: 'text', value: 'text: Hello' }
  expect(classify({ method: 'PUT', path: '/a', body: { text: 'Hello' } })?.targets.at(-1)).toEqual(sent)
  expect(classify({ method: 'DELETE', path: '/a' })).toMatchObject({ class: 'delete', reversible: false })
  expect(classify({ method: 'POST', path: '//evil.example' })).toMatchObject({
    class: 'communicate',
    summary: 'Studio wiki: POST //evil.example',
    targets: [],
    consequential: true,
  })
})

it.each([
  ['/conversations.history?channel=C1', 'observe'],
  ['/search.messages', 'observe'],
  ['/chat.postMessage?channel=C1&text=Hi', 'communicate'],
  ['/chat%2EpostMessage', 'communicate'],
  ['/chat.postMessage%2Fusers.list', 'communicate'],
])('asks before what Slack does by GET: %s', async (path, actionClass) => {
  const { provider } = await connect(() => ({}), { baseUrl: 'https://slack.com/api' })
  expect(provider.list()[0]?.classify({ method: 'GET', path }, toolContext()).class).toBe(actionClass)
})
