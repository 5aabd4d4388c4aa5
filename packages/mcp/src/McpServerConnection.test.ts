import { readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type JsonRecord, Redactor, UserError, until } from '@velmora/ground'
import { isAlive, temporaryFolder } from '@velmora/ground/testing'
import { expect, it, onTestFinished, vi } from 'vitest'
import { McpServerConnection } from './McpServerConnection.ts'
import type { McpServerSpec } from './spec.ts'
import { serverSpec, testServer } from './testing/toolServer.ts'

function connect(more: Partial<McpServerSpec> = {}, redactor = new Redactor()) {
  const states: string[] = []
  const server = new McpServerConnection(serverSpec(more), redactor, (state, detail) =>
    states.push(detail ? `${state}: ${detail}` : state),
  )
  onTestFinished(() => server.stop())
  return { server, states }
}

async function textOf(server: McpServerConnection, tool: string): Promise<unknown> {
  return (await server.callTool(tool, {})).content[0]?.text
}

it('reads all pages of tools, and starts once for all who need it', async () => {
  const { server, states } = connect(testServer({ pages: [['one', 'two'], ['echo'], ['three']] }))
  const [, answer] = await Promise.all([server.start(), server.callTool('echo', { a: 1 }), server.start()])
  expect(answer).toEqual({ content: [{ type: 'text', text: '{"a":1}' }], isError: false })
  expect(server.tools.map(({ name }) => name)).toEqual(['one', 'two', 'echo', 'three'])
  expect(server.server).toEqual({ name: 'test', version: '1.2.3' })
  expect(states).toEqual(['starting', 'ready: 4 tools'])
})

it('hears of tools that a server has only later', async () => {
  const { server, states } = connect(testServer({ pages: [['grow']] }))
  await server.callTool('grow', {})
  await expect.poll(() => server.tools.map(({ name }) => name)).toEqual(['grow', 'grown'])
  expect(states).toEqual(['starting', 'ready: 1 tools', 'ready: 2 tools'])
})

it('takes tools and results that the protocol doesn’t describe', async () => {
  const odd = { name: 'odd', inputSchema: { properties: {} }, outputSchema: { type: 'array' }, title: 7 }
  const results = { odd: { content: [{ type: 'hologram' }, { type: 'text', text: 'Here.' }] }, bare: 'Done.' }
  const { server } = connect(testServer({ pages: [[odd, { name: 'bare' }]], results }))
  expect((await server.callTool('odd', {})).content).toHaveLength(2)
  await expect(server.callTool('bare', {})).rejects.toThrow('The server’s answer can’t be read.')
  expect(server.tools).toEqual([
    { name: 'odd', inputSchema: { properties: {} } },
    { name: 'bare', inputSchema: { type: 'object' } },
  ])
})

it('leaves out what is nested endlessly', async () => {
  const deep: JsonRecord = JSON.parse(`${'{"not":'.repeat(500)}{}${'}'.repeat(500)}`)
  const results = { deep: { content: [], structuredContent: deep } }
  const { server } = connect(testServer({ pages: [[{ name: 'deep', inputSchema: deep }]], results }))
  expect(await server.callTool('deep', {})).toEqual({ content: [], isError: false })
  expect(server.tools).toEqual([{ name: 'deep', inputSchema: { type: 'object' } }])
})

it('takes an answer as long as a large picture, and ends a server whose answer never ends', async () => {
  const { server } = connect()
  expect(await textOf(server, 'picture')).toHaveLength(20_000_000)
  const reason = 'Notes ended before it answered: It sent a message that is too long.'
  await expect(server.callTool('endless', {})).rejects.toThrow(reason)
})

it('gives a server time that has named an address where the user signs in', async () => {
  const errors = ['Please authorize this client by visiting:\nhttps://shop.example/authorize\n']
  const limits = { startupTimeoutMs: 1_500, signInTimeoutMs: 20_000 }
  const { server, states } = connect({ ...testServer({ signIn: 2_500, errors }), ...limits })
  await server.start()
  expect(states).toEqual(['starting', 'starting: waits for a sign-in', 'ready: 1 tools'])
  const left = connect({ ...testServer({ silent: true, errors }), ...limits, signInTimeoutMs: 2_000 })
  await expect(left.server.start()).rejects.toThrow('It did not answer in time.')
  expect(left.server.needsSignIn).toBe(true)
})

it('gives the server a path and its own variables, and none of this program’s secrets', async () => {
  vi.stubEnv('SOME_API_KEY', 'secret')
  onTestFinished(() => void vi.unstubAllEnvs())
  const { server } = connect({ env: { NOTES_TOKEN: 'abc' } })
  const environment = JSON.parse(String(await textOf(server, 'environment')))
  expect(environment).toMatchObject({
    PATH: expect.stringContaining(process.env.PATH ?? ''),
    NOTES_TOKEN: 'abc',
  })
  expect(environment).not.toHaveProperty('SOME_API_KEY')
})

it.skipIf(process.platform === 'win32')(
  'starts a script whose interpreter only stands beside it',
  async () => {
    const folder = temporaryFolder()
    symlinkSync(process.execPath, join(folder, 'node'))
    const [program = ''] = testServer().args
    const command = join(folder, 'server.mjs')
    writeFileSync(command, `#!/usr/bin/env node\n${readFileSync(program)}`, { mode: 0o755 })
    vi.stubEnv('PATH', '/none')
    onTestFinished(() => void vi.unstubAllEnvs())
    const { server } = connect({ command, args: [] })
    await server.start()
    expect(server.state).toBe('ready')
  },
)

it.each([
  [
    'the program’s last words, without secrets',
    testServer({ crash: 3, errors: ['1\n2\n3\n4\n5\n', 'No access for hunter22.'] }),
    'Could not start Notes: The program exited with code 3.\n2\n3\n4\n5\nNo access for [REDACTED].',
  ],
  [
    'a missing program',
    { command: '/missing' },
    'Could not start Notes: "/missing" could not be started: it was not found. Check that it is installed.',
  ],
  [
    'silence',
    { ...testServer({ silent: true }), startupTimeoutMs: 300 },
    'Could not start Notes: It did not answer in time.',
  ],
])('says why a server can’t be started: %s', async (_, spec, message) => {
  const redactor = new Redactor()
  redactor.register('hunter22')
  const { server } = connect(spec, redactor)
  await expect(server.start()).rejects.toThrow(new UserError(message))
  expect(server.state).toBe('failed')
})

it('starts a server again that exits, until it has exited too often, and then only for a call', async () => {
  const { server, states } = connect({ restart: { maxRestarts: 1, windowMs: 300_000 } })
  const reason = 'Notes ended before it answered: The program exited with code 7.'
  const crash = () => expect(server.callTool('exit', {})).rejects.toThrow(reason)
  await crash()
  expect(await until(() => server.state === 'ready', 20_000)).toBe(true)
  await crash()
  const spent = 'Notes exited 1 times within 5 minutes; not restarting.'
  expect(states).toEqual([
    'starting',
    'ready: 1 tools',
    'restarting: exited unexpectedly; restarting in 500 ms',
    'restarting',
    'ready: 1 tools',
    `failed: ${spent}`,
  ])
  expect(server.error).toBe(spent)
  expect(await textOf(server, 'echo')).toBe('{}')
})

it('fails a call that takes too long with the protocol’s own code, and one that is given up', async () => {
  const { server } = connect()
  await expect(server.callTool('hang', {}, { timeoutMs: 100 })).rejects.toMatchObject({ code: -32001 })
  const controller = new AbortController()
  const call = server.callTool('hang', {}, { signal: controller.signal })
  controller.abort(new Error('paused'))
  await expect(call).rejects.toThrow('paused')
})

it('lets a call go on as long as the server reports progress', async () => {
  const { server } = connect()
  await server.start()
  const work = (steps: number, timeoutMs: number) => server.callTool('work', { steps }, { timeoutMs })
  expect(await work(15, 1_000)).toMatchObject({ content: [{ text: 'Done.' }] })
  await expect(work(1, 50)).rejects.toMatchObject({ code: -32001 })
})

it('starts a server anew that hangs, and leaves one alone that only takes long', async () => {
  const { server, states } = connect({ lifeSignTimeoutMs: 1_000 })
  const pid = await textOf(server, 'pid')
  await expect(server.callTool('hang', {}, { timeoutMs: 100 })).rejects.toThrow()
  expect(await textOf(server, 'pid')).toBe(pid)
  await expect(server.callTool('stuck', {}, { timeoutMs: 100 })).rejects.toThrow()
  await expect
    .poll(() => states.slice(2), { timeout: 20_000 })
    .toEqual(['restarting: exited unexpectedly; restarting in 500 ms', 'restarting', 'ready: 1 tools'])
  expect(await textOf(server, 'pid')).not.toBe(pid)
})

it.skipIf(process.platform === 'win32')('ends with everything that the server started', async () => {
  const { server, states } = connect()
  const left = Number(await textOf(server, 'leave'))
  await server.stop()
  expect(await until(() => !isAlive(left), 5_000)).toBe(true)
  expect([server.state, server.tools.length, states.at(-1)]).toEqual(['stopped', 1, 'stopped'])
})

it('can be stopped while it starts, and started anew at once', async () => {
  const { server } = connect()
  const first = expect(server.start()).rejects.toThrow('Notes was stopped before it finished starting.')
  const stopped = server.stop()
  const second = server.start()
  await Promise.all([first, stopped, second])
  expect(server.state).toBe('ready')
})
