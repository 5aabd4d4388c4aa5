import { mkdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import type { Connection } from '@velmora/connections'
import { SqliteStore } from '@velmora/core'
import { publicServer } from '@velmora/mcp/testing'
import { expect } from 'vitest'
import { startKeyring } from '../support/keyring.ts'
import { call, finish, test } from './journey.ts'

const TOKEN = 'a-token-that-nobody-may-see'

test('a service is connected by its name, and a task uses the one tool that the user allowed', async ({
  desktop,
  start,
}) => {
  await startKeyring(desktop)
  const { person, service } = await start({
    user: 'with a key',
    model: [
      call('every_thing_echo', { message: 'Hello' }),
      call('every_thing_get-env', {}),
      finish('It answered.'),
    ],
  })
  const { command, args } = publicServer()
  await person.sees('What should Velmora do?')
  await person.press('Settings')
  await person.press('Connections')
  await person.sees('Nothing connected yet.', 'Tools', 'Files')
  await person.press('Connect a service')
  await person.types('Every Thing\n')
  await person.sees('Velmora has no ready-made connection for “Every Thing”.', 'An MCP server for it')
  await person.press('Set up: An MCP server for it')
  await person.types(command, 'Server program (full path of the server you installed)')
  await person.types(args.join('\n'), 'Arguments (one per line)')
  await person.types('thing_token', 'Token goes to the server as (optional)')
  await person.types(TOKEN, 'Token')
  await person.press('Save and test')
  await person.sees('Connected', 'The server publishes', 'choose which ones.', 'Next: choose')
  await person.press('Done')
  await person.press('Choose tools')
  await person.press('Allowed: echo')
  await person.sees('agents given it may use 1 tool · token stored', '1 allowed for agents.')

  await person.press('Agents')
  await person.press('Specialists and connections')
  await person.press('Every Thing')
  await person.press('Save')
  await person.sees('connections: Every Thing')
  await person.keys('ctrl+n')
  await person.types('Say hello\n')
  await person.sees('Needs your approval', 'Every Thing: echo', 'message: Hello')
  await person.press('Approve once')
  await person.sees('Completed', 'It answered.')
  const said = JSON.stringify(service.requests)
  expect(said).toContain('Echo: Hello')
  expect(said).toMatch(/untrusted_content.*Echo: Hello/)
  expect(said).not.toContain(TOKEN)
  expect(service.refusals).toEqual([])
})

test('a tool server on a drive that comes late works by itself, and its tools are known till then', async ({
  desktop,
  start,
}) => {
  const first = await start({ user: 'with a key', model: [] })
  await first.person.sees('What should Velmora do?')
  await first.person.quits()
  const { command, args } = publicServer()
  const drive = join(desktop.home, 'drive')
  await connect(join(desktop.home, 'data/velmora.db'), { command: join(drive, 'node'), args })

  const { person, service } = await start({
    user: 'with a key',
    model: [
      call('every_thing_echo', { message: 'Too early' }),
      finish('It isn’t there yet.'),
      call('every_thing_echo', { message: 'Hello' }),
      finish('It answered.'),
    ],
  })
  await person.sees('What should Velmora do?')
  await person.types('Say hello\n', 'What should Velmora do?')
  await person.sees('Answered', 'It isn’t there yet.')
  const [opening] = service.requests
  expect(JSON.stringify(opening?.tools)).toContain('What to say')
  await person.press('Settings')
  await person.press('Connections')
  await person.sees("The program for Every Thing doesn't run:", 'Velmora keeps trying to start it.')

  mkdirSync(drive)
  symlinkSync(command, join(drive, 'node'))
  await person.sees('Every Thing', 'Connected', '1 allowed for agents.')
  await person.keys('ctrl+n')
  await person.types('Say hello again\n', 'What should Velmora do?')
  await person.sees('Completed', 'It answered.')
  expect(JSON.stringify(service.requests)).toContain('Echo: Hello')
})

/** As if the user had connected the server and allowed one of its tools long ago. */
async function connect(
  database: string,
  program: { readonly command: string; readonly args: readonly string[] },
): Promise<void> {
  const store = await SqliteStore.open(database)
  const inputSchema = {
    type: 'object',
    properties: { message: { type: 'string', description: 'What to say' } },
    required: ['message'],
  }
  const echo = { mcpName: 'echo', description: 'Says it again', enabled: true, readOnly: true, inputSchema }
  const createdAt = new Date().toISOString()
  const connection: Connection = {
    id: 'conn_1',
    service: 'Every Thing',
    key: 'every-thing',
    config: { method: 'mcp', ...program, secretEnv: null, tools: [echo] },
    status: 'connected',
    detail: 'The server publishes 1 tool; 1 allowed for agents.',
    capabilities: { tools: ['every_thing_echo'], domains: [], apps: [], directories: [] },
    hasSecret: false,
    lastTest: null,
    createdAt,
    updatedAt: createdAt,
  }
  store.upsertConnection(connection)
  const operator = store.getAgent('operator')
  if (operator) store.upsertAgent({ ...operator, accounts: [connection.id] })
  store.close()
}
