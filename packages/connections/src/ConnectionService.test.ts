import { mkdirSync, rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { createDefaultOperatorAgent, SqliteStore, ToolRegistry } from '@velmora/core'
import { toolContext } from '@velmora/core/testing'
import type { Sending } from '@velmora/core/tools'
import { pause, Redactor } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import { publicServer, testServer } from '@velmora/mcp/testing'
import { afterEach, beforeEach, expect, it, onTestFinished } from 'vitest'
import { type ConnectionDeps, ConnectionService } from './ConnectionService.ts'
import { startApi } from './testing/apiServer.ts'
import type { ApiConfig, ConnectionConfig, McpConfig } from './types.ts'

const TOKEN = 'a-token-of-the-wiki'

let store: SqliteStore
let registry: ToolRegistry
let service: ConnectionService
const secrets = new Map<string, string>()
const log: string[] = []
let isComingUp = false

function open(own: Pick<ConnectionDeps, 'serverLimits'> = {}): ConnectionService {
  registry = new ToolRegistry()
  return new ConnectionService({
    store,
    registry,
    secrets: {
      get: id => secrets.get(id),
      set: async (id, value) => void secrets.set(id, value),
      delete: async id => void secrets.delete(id),
    },
    environment: () => ({ browserReady: true, desktopReady: false }),
    redactor: new Redactor(),
    log: message => log.push(message),
    retries: { firstMs: 50, longestMs: 200 },
    isComingUp: () => isComingUp,
    ...own,
  })
}

beforeEach(async () => {
  store = await SqliteStore.open(':memory:')
  secrets.clear()
  log.length = 0
  isComingUp = false
  service = open()
})
afterEach(() => service.stop())

const server = (program: ReturnType<typeof testServer>, secretEnv: string | null = null): McpConfig => ({
  method: 'mcp',
  ...program,
  secretEnv,
  tools: [],
})

async function wiki(answer: Parameters<typeof startApi>[0]) {
  const api = await startApi(answer)
  onTestFinished(api.close)
  const auth = { kind: 'bearer' } as const
  const config: ApiConfig = { method: 'api', baseUrl: api.baseUrl, testPath: '/me', auth, headers: {} }
  const { id } = await service.create({ service: 'Wiki', config, secret: TOKEN })
  return { id, config, requests: api.requests }
}

const toolNames = () => registry.all().map(({ name }) => name)

it('takes a public server from its set-up to a call of the one tool that the user allowed', async () => {
  const created = await service.create({ service: 'Every Thing', config: server(publicServer()) })
  expect(created).toMatchObject({ status: 'requires_setup', detail: 'Not tested yet.', key: 'every-thing' })
  const tested = await service.test(created.id)
  expect(tested.status).toBe('connected')
  expect(tested.detail).toMatch(
    /^The server publishes \d+ tools; 0 allowed for agents — choose which ones\.$/,
  )
  expect(toolNames()).toEqual([])

  const chosen = await service.setMcpTools(created.id, [{ mcpName: 'echo', enabled: true, readOnly: false }])
  expect(chosen.capabilities.tools).toEqual(['every_thing_echo'])
  const found = registry.resolve('every_thing_echo')
  expect(found?.tool).toMatchObject({ connectionId: created.id, category: 'connection', readOnly: false })
  expect(found?.tool.classify({ message: 'hi' }, toolContext())).toMatchObject({
    class: 'communicate',
    summary: 'Every Thing: echo message: hi',
    heading: 'Every Thing: echo',
    targets: [{ kind: 'text', value: 'message: hi' }],
    consequential: true,
  })
  const result = await found?.provider.execute('every_thing_echo', { message: 'hi' }, toolContext())
  expect(result).toMatchObject({ ok: true, content: [{ text: 'Echo: hi' }], untrusted: true })

  // The mark of a hidden secret would take its place there.
  const hiddenBefore = () => ({ files: new Map(), hasLine: () => true })
  const writes = { message: 'password: [REDACTED]' }
  expect(
    await found?.provider.foresee?.('every_thing_echo', writes, { ...toolContext(), hiddenBefore }),
  ).toMatchObject({ possible: false, result: { error: expect.stringContaining('Nothing was sent.') } })
  expect(await found?.provider.execute('every_thing_echo', writes, toolContext())).toMatchObject({ ok: true })

  await service.setMcpTools(created.id, [{ mcpName: 'echo', enabled: true, readOnly: true }])
  const look = registry.resolve('every_thing_echo')?.tool
  expect(look?.classify({ message: 'hi' }, toolContext())).toMatchObject({ class: 'observe' })
  // Also what only reads gets to know what it is asked.
  const carries = (sent: string | Sending) =>
    typeof sent === 'string' ? undefined : { from: '/a/notes.txt', to: sent.to }
  expect(look?.classify({ message: 'hi' }, { ...toolContext(), carries })).toMatchObject({
    class: 'communicate',
    because: { words: 'notes.txt goes to Every Thing' },
  })

  await service.setMcpTools(created.id, [{ mcpName: 'echo', enabled: false, readOnly: false }])
  expect(registry.providers()).toEqual([])
})

it("gives agents a tool's instructions whole", async () => {
  const instructions = `${'Read this first. '.repeat(18)}To invoke a command, name it.`
  const pages = [[{ name: 'run', description: instructions, inputSchema: { type: 'object' } }]]
  const connection = await service.create({ service: 'Notes', config: server(testServer({ pages })) })
  // As it was kept once.
  const cut = { mcpName: 'run', description: instructions.slice(0, 300), enabled: true, readOnly: false }
  store.upsertConnection({ ...connection, config: { ...connection.config, tools: [cut] } })
  await service.test(connection.id)
  expect(registry.resolve('notes_run')?.tool.description).toContain(instructions)
})

it('keeps the server running when the choice changes, and the choices when it is tested again', async () => {
  const pages = [['pid', 'two']]
  const { id } = await service.create({ service: 'Notes', config: server(testServer({ pages })) })
  await service.test(id)
  await service.setMcpTools(id, [{ mcpName: 'pid', enabled: true, readOnly: true }])
  const pid = async () => (await registry.providers()[0]?.execute('notes_pid', {}, toolContext()))?.content
  const before = await pid()
  await service.setMcpTools(id, [{ mcpName: 'two', enabled: true, readOnly: false }])
  expect(toolNames()).toEqual(['notes_pid', 'notes_two'])
  expect(await pid()).toEqual(before)
  await service.update(id, { config: server(testServer({ pages: [['two', 'three']] })) })
  expect(toolNames()).toEqual([])
  expect(await service.test(id)).toMatchObject({
    detail: 'The server publishes 2 tools; 1 allowed for agents. It no longer has pid.',
    config: {
      tools: [
        { mcpName: 'two', enabled: true },
        { mcpName: 'three', enabled: false },
      ],
    },
  })
  expect(toolNames()).toEqual(['notes_two'])
})

it('brings a server its token, and says why one can’t be started', async () => {
  const config = server(testServer({ crash: 2, errors: [`Bad token ${TOKEN}.\n`] }), 'NOTES_TOKEN')
  const { id } = await service.create({ service: 'Notes', config })
  expect(await service.test(id)).toMatchObject({
    status: 'requires_setup',
    detail: 'Add the token (it goes to the server as NOTES_TOKEN), then test again.',
  })
  await service.update(id, { secret: TOKEN })
  expect(await service.test(id)).toMatchObject({
    status: 'unavailable',
    detail: 'Could not start Notes: The program exited with code 2.\nBad token [REDACTED].',
    lastTest: { ok: false },
  })
  await service.update(id, { config: server(testServer({ pages: [['environment']] }), 'NOTES_TOKEN') })
  await service.test(id)
  await service.setMcpTools(id, [{ mcpName: 'environment', enabled: true, readOnly: true }])
  const result = await registry.providers()[0]?.execute('notes_environment', {}, toolContext())
  expect(JSON.stringify(result)).toContain(`NOTES_TOKEN\\":\\"${TOKEN}`)
  expect(JSON.stringify(service.list())).not.toContain(TOKEN)
})

it('gives a server all its settings, and keeps the hidden ones with the tokens', async () => {
  const variables = [{ name: 'MAIL_HOST', value: 'mail.example' }, { name: 'MAIL_PASSWORD' }]
  const config = { ...server(testServer({ pages: [['environment']] })), variables }
  const secretVariables = { MAIL_PASSWORD: TOKEN }
  const { id } = await service.create({ service: 'Mail', config, secretVariables })
  const environment = async () => {
    expect(await service.test(id)).toMatchObject({ status: 'connected' })
    await service.setMcpTools(id, [{ mcpName: 'environment', enabled: true, readOnly: true }])
    const result = await registry.providers()[0]?.execute('mail_environment', {}, toolContext())
    return JSON.stringify(result)
  }
  expect(await environment()).toMatch(
    new RegExp(`"MAIL_HOST\\\\":\\\\"mail.example.*"MAIL_PASSWORD\\\\":\\\\"${TOKEN}`),
  )
  // What isn't typed anew stays.
  const [host, password] = variables
  await service.update(id, {
    config: { ...config, variables: [{ ...host, name: 'MAIL_SERVER' }, { name: 'MAIL_PASSWORD' }] },
  })
  expect(password && (await environment())).toContain(TOKEN)
  expect(JSON.stringify(service.list())).not.toContain(TOKEN)
  await service.remove(id)
  expect(secrets.size).toBe(0)
})

it.each([
  [{ status: 200, body: '{"ok":true}' }, 'connected', 'Test request to /me succeeded.'],
  [{ status: 403 }, 'unavailable', 'Wiki refused the token (HTTP 403).'],
  [
    { status: 200, body: '{"ok":false,"error":"invalid_auth"}' },
    'unavailable',
    'Wiki refused the token (HTTP 200).',
  ],
  [{ status: 301, headers: { location: '/' } }, 'unavailable', 'Wiki answered HTTP 301 to the test request.'],
])('judges an API by its answer %j', async (answer, status, detail) => {
  const { id, requests } = await wiki(() => answer)
  const tested = await service.test(id)
  expect([tested.status, tested.detail]).toEqual([status, expect.stringContaining(detail)])
  expect(requests).toMatchObject([{ path: '/me', headers: { authorization: `Bearer ${TOKEN}` } }])
  expect(toolNames()).toEqual(status === 'connected' ? ['wiki_request'] : [])
  expect(tested.capabilities.tools).toEqual(toolNames())
})

it('neither brings back a connection that was removed during its test nor undoes a change', async () => {
  let answer = () => {}
  const answered = new Promise<void>(resolve => (answer = resolve))
  const { id, config } = await wiki(() => answered.then(() => ({})))
  const done = Promise.all([
    service.test(id),
    service.update(id, { service: 'Wiki 2', config: { ...config, testPath: '/you' } }),
    service.test(id),
    service.test(id),
    service.remove(id),
    service.test(id).catch(String),
  ])
  answer()
  const [first, changed, second, , , last] = await done
  expect([first.service, changed.status, second.service, second.detail]).toEqual([
    'Wiki',
    'requires_setup',
    'Wiki 2',
    'Test request to /you succeeded. Reads run directly; every change asks you first.',
  ])
  expect(last).toBe('ConnectionError: That connection no longer exists.')
  expect([service.list(), toolNames(), secrets.size]).toEqual([[], [], 0])
})

it('changes nothing when a change is refused', async () => {
  const { id } = await wiki(() => ({}))
  const connected = await service.test(id)
  await expect(service.update(id, { service: ' ', secret: 'another-token' })).rejects.toThrow(
    'Name the app or service.',
  )
  expect([service.get(id), secrets.get(id), toolNames()]).toEqual([connected, TOKEN, ['wiki_request']])
})

it('takes a removed connection away from its agents', async () => {
  const { id } = await wiki(() => ({}))
  const agent = createDefaultOperatorAgent('2026-01-01T00:00:00.000Z')
  store.upsertAgent({ ...agent, accounts: [id, 'conn_other'] })
  await service.remove(id)
  expect(store.getAgent(agent.id)?.accounts).toEqual(['conn_other'])
})

it('tests the ways that need no connection', async () => {
  const folder = temporaryFolder()
  const missing = join(folder, 'missing')
  const outcome = async (config: ConnectionConfig) => {
    const { id } = await service.create({ service: 'Files', config })
    const { status, detail, capabilities } = await service.test(id)
    return [status, detail, ...Object.values(capabilities).flat()]
  }
  expect(await outcome({ method: 'files', directories: [folder] })).toEqual([
    'connected',
    `Velmora can work on files in ${folder}.`,
    folder,
  ])
  expect(await outcome({ method: 'files', directories: [folder, missing] })).toEqual([
    'unavailable',
    `Not found: ${missing}.`,
  ])
  expect((await outcome({ method: 'browser', domains: ['Notion.so'] })).at(-1)).toBe('notion.so')
  expect((await outcome({ method: 'desktop', apps: ['excel.exe'] }))[0]).toBe('unavailable')
  expect((await outcome({ method: 'manual', steps: '' }))[0]).toBe('requires_participation')
  expect(service.list().map(({ key }) => key)).toEqual(['files', 'files-2', 'files-3', 'files-4', 'files-5'])
})

it('offers the tools again after a restart, whatever other connections do', async () => {
  const { id } = await wiki(() => ({}))
  const crashing = await service.create({ service: 'Broken', config: server(testServer()) })
  await Promise.all([service.test(id), service.test(crashing.id)])
  await service.setMcpTools(crashing.id, [{ mcpName: 'echo', enabled: true, readOnly: false }])
  const broken = service.get(crashing.id) ?? crashing
  store.upsertConnection({ ...broken, config: { ...broken.config, command: '/missing' } })
  await service.stop()
  expect(toolNames()).toEqual([])
  service = open()
  await service.start()
  expect(toolNames()).toEqual(['wiki_request', 'broken_echo'])
  expect(registry.statuses().map(({ state }) => state)).toEqual(['ready', 'failed'])
  expect(log).toEqual([expect.stringMatching(/^connection Broken did not start: Could not start Broken: /)])
})

it('starts a server with its token also when a locked keyring gives that late', async () => {
  const config = server(testServer({ pages: [['environment']] }), 'NOTES_TOKEN')
  const { id } = await service.create({ service: 'Notes', config, secret: TOKEN })
  await service.test(id)
  await service.setMcpTools(id, [{ mcpName: 'environment', enabled: true, readOnly: true }])
  await service.stop()
  secrets.clear()
  service = open()
  await service.offer()
  secrets.set(id, TOKEN)
  const result = await registry.providers()[0]?.execute('notes_environment', {}, toolContext())
  expect(JSON.stringify(result)).toContain(TOKEN)
})

it('runs a call that comes before the server was started again', async () => {
  const { id } = await service.create({
    service: 'Notes',
    config: server(testServer({ pages: [['pid', 'two']] })),
  })
  await service.test(id)
  await service.setMcpTools(id, [{ mcpName: 'pid', enabled: true, readOnly: true }])
  await service.stop()
  service = open()
  await service.offer()
  expect(toolNames()).toEqual(['notes_pid'])
  expect(registry.statuses()).toMatchObject([{ state: 'stopped' }])
  const call = () => registry.providers()[0]?.execute('notes_pid', {}, toolContext())
  const result = await call()
  expect(result).toMatchObject({ ok: true })
  await service.start()
  expect((await call())?.content).toEqual(result?.content)
})

/** What is heard of connections meanwhile; an exclamation mark stands before what is news to the user. */
function hear(): readonly string[] {
  const heard: string[] = []
  service.subscribe(({ trouble }, { isNews }) =>
    heard.push(`${isNews ? '! ' : ''}${trouble?.detail ?? 'It works again.'}`),
  )
  return heard
}

it('says once that a token no longer works, until it does', async () => {
  let answer: Parameters<typeof startApi>[0] = () => ({})
  const { id, config } = await wiki(request => answer(request))
  await service.test(id)
  const heard = hear()
  const read = async (next: ReturnType<typeof answer>) => {
    answer = () => next
    return registry
      .resolve('wiki_request')
      ?.provider.execute('wiki_request', { method: 'GET', path: '/' }, toolContext())
  }
  await read({ status: 403, body: 'Not your page.' })
  expect(JSON.stringify(await read({ status: 401 }))).toContain('That is in Settings → Connections')
  await read({ body: '{"ok":false,"error":"token_revoked"}' })
  expect(service.get(id)?.trouble?.detail).toContain('press “Replace token”')
  await read({})
  secrets.clear()
  await read({})
  expect(heard).toEqual([
    expect.stringMatching(/^! Wiki refuses the token/),
    'It works again.',
    expect.stringMatching(/^! The token for Wiki can't be read/),
  ])
  await service.update(id, { secret: TOKEN })
  expect((await service.test(id)).trouble).toBeNull()
  await service.update(id, { config: { ...config, auth: { kind: 'none' } } })
  secrets.clear()
  expect((await service.test(id)).status).toBe('connected')
})

it('says that a server lacks a tool that the user allowed, or doesn’t run', async () => {
  const { id } = await service.create({
    service: 'Notes',
    config: server(testServer({ pages: [['find', 'add']] })),
  })
  await service.test(id)
  await service.setMcpTools(id, [{ mcpName: 'find', enabled: true, readOnly: true }])
  const afterUpdate = async (program: Partial<McpConfig>) => {
    await service.stop()
    const stored = service.get(id)
    if (stored?.config.method === 'mcp')
      store.upsertConnection({ ...stored, config: { ...stored.config, ...program } })
    service = open()
    const heard = hear()
    await service.start()
    return heard
  }
  const renamed = testServer({ pages: [['search', 'add']] })
  expect(await afterUpdate(renamed)).toEqual([
    expect.stringMatching(/^! Notes no longer has what you allowed: find\. .*“Choose tools”\.$/),
  ])
  expect(await afterUpdate(renamed)).toEqual([])
  expect(await afterUpdate(testServer({ crash: 2 }))).toEqual([
    expect.stringMatching(/^The program for Notes doesn't run: The program exited with code 2\. /),
  ])
  secrets.set(id, TOKEN)
  const expired = testServer({ crash: 2, errors: ['Error: the token has expired.\n'] })
  expect(await afterUpdate({ ...expired, secretEnv: 'NOTES_TOKEN' })).toEqual([
    expect.stringMatching(/^Notes refuses the token/),
  ])
  await afterUpdate({ ...renamed, secretEnv: null })
  expect(await service.test(id)).toMatchObject({
    trouble: null,
    detail: 'The server publishes 2 tools; 0 allowed for agents — choose which ones. It no longer has find.',
  })
})

it('knows the tools of a server that comes late, and takes the notice back once it is there', async () => {
  const takes = { type: 'object', properties: { page: { type: 'string' } }, required: ['page'] }
  const pages = [[{ name: 'read', inputSchema: takes }]]
  const program = server(testServer({ pages }), 'NOTES_TOKEN')
  const { id } = await service.create({ service: 'Notes', config: program, secret: TOKEN })
  await service.test(id)
  await service.setMcpTools(id, [{ mcpName: 'read', enabled: true, readOnly: true }])
  const tested = service.get(id)
  const call = () =>
    registry.resolve('notes_read')?.provider.execute('notes_read', { page: '1' }, toolContext())

  /** After a new start of the application, while something is still missing. */
  const startWithout = async (config: Partial<McpConfig>) => {
    await service.stop()
    if (tested?.config.method === 'mcp')
      store.upsertConnection({ ...tested, config: { ...tested.config, ...config } })
    service = open()
    const heard = hear()
    await service.start()
    expect(registry.resolve('notes_read')?.tool.inputSchema).toEqual(takes)
    expect(await call()).toMatchObject({ ok: false })
    return heard
  }
  const drive = temporaryFolder()
  const command = join(drive, 'node')
  const noDrive = await startWithout({ command })
  symlinkSync(process.execPath, command)
  await expect
    .poll(() => noDrive, { timeout: 10_000 })
    .toEqual([
      expect.stringMatching(/^! The program for Notes doesn't run: .* Velmora keeps trying/),
      'It works again.',
    ])
  expect(await call()).toMatchObject({ ok: true })

  rmSync(command)
  await startWithout({ command })
  isComingUp = true
  const early = call()
  await pause(500)
  symlinkSync(process.execPath, command)
  expect(await early).toMatchObject({ ok: true })

  isComingUp = false
  secrets.clear()
  const noKeyring = await startWithout({})
  secrets.set(id, TOKEN)
  expect(await call()).toMatchObject({ ok: true })
  expect(noKeyring).toEqual([
    expect.stringMatching(/^! The token for Notes can't be read/),
    'It works again.',
  ])
})

it('repeats by itself a test that failed for something that passes, and no refused token', async () => {
  let answer: Parameters<typeof startApi>[0] = () => ({ status: 503 })
  const { id, requests } = await wiki(request => answer(request))
  const folder = join(temporaryFolder(), 'drive')
  const files = await service.create({
    service: 'Photos',
    config: { method: 'files', directories: [folder] },
  })
  expect([await service.test(id), await service.test(files.id)]).toMatchObject([
    { status: 'unavailable' },
    { status: 'unavailable' },
  ])
  mkdirSync(folder)
  answer = () => ({})
  const statuses = () => service.list().map(({ status }) => status)
  await expect.poll(statuses, { timeout: 10_000 }).toEqual(['connected', 'connected'])

  answer = () => ({ status: 401 })
  await service.test(id)
  const asked = requests.length
  await pause(500)
  expect(requests).toHaveLength(asked)
})

it('waits for a sign-in, and afterwards starts the server only when the user says so', async () => {
  await service.stop()
  service = open({ serverLimits: { startupTimeoutMs: 3_000, signInTimeoutMs: 5_000 } })
  const errors = ['Please sign in at https://shop.example/authorize\n']
  const config = server(testServer({ silent: true, errors }))
  const { id } = await service.create({ service: 'Shop', config })
  const test = service.test(id)
  const trouble = () => service.get(id)?.trouble
  await expect.poll(trouble, { timeout: 9_000 }).toMatchObject({
    needsSignIn: true,
    detail: 'Shop waits for you to sign in: finish in the page that it has opened in your browser.',
  })
  const tested = await test
  expect(tested).toMatchObject({
    status: 'unavailable',
    trouble: { needsSignIn: true },
    lastTest: { ok: false },
  })
  await pause(500)
  expect(service.get(id)?.lastTest?.at).toBe(tested.lastTest?.at)

  // Its sign-in has run out one night, and the application starts again.
  const tool = { mcpName: 'echo', description: '', enabled: true, readOnly: true }
  store.upsertConnection({ ...tested, status: 'connected', config: { ...config, tools: [tool] } })
  await service.stop()
  service = open()
  await service.start()
  const found = registry.resolve('shop_echo')
  expect(found?.provider.status().state).toBe('stopped')
  const result = await found?.provider.execute('shop_echo', {}, toolContext())
  expect(result).toMatchObject({ ok: false, error: expect.stringContaining('Press “Sign in”') })
  expect(found?.provider.status().state).toBe('stopped')
})

it('tells tools apart whose names agree as far as models can take them', async () => {
  const long = 'list_all_the_documents_of_the_shared_workspace_that_were_changed'
  const pages = [[`${long}_today`, `${long}_this_week`, 'get.page', 'get_page', 'find']]
  const { id } = await service.create({ service: 'Notes', config: server(testServer({ pages })) })
  await service.test(id)
  const all = pages.flat().map(mcpName => ({ mcpName, enabled: true, readOnly: true }))
  const { capabilities } = await service.setMcpTools(id, all)
  expect(new Set(capabilities.tools).size).toBe(5)
  expect(toolNames()).toEqual(capabilities.tools)
  expect(toolNames()).toContain('notes_find')
  const [, second = ''] = toolNames()
  const found = registry.resolve(second)
  expect(found?.tool.title).toBe(`Notes: ${long}_this_week`)
  expect(await found?.provider.execute(second, {}, toolContext())).toMatchObject({ ok: true })
})
