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
  await person.sees('Needs your approval', 'Every Thing: echo {"message":"Hello"}')
  await person.press('Approve once')
  await person.sees('Completed', 'It answered.')
  const said = JSON.stringify(service.requests)
  expect(said).toContain('Echo: Hello')
  expect(said).toMatch(/untrusted_content.*Echo: Hello/)
  expect(said).not.toContain(TOKEN)
  expect(service.refusals).toEqual([])
})
