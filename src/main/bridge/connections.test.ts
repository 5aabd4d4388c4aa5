import { ConnectionService } from '@velmora/connections'
import { SqliteStore, ToolRegistry } from '@velmora/core'
import { expect, test } from 'vitest'
import { connectionMethods } from './connections.ts'

async function open() {
  const secrets = new Map<string, string>()
  const events: string[] = []
  const connections = new ConnectionService({
    store: await SqliteStore.open(':memory:'),
    registry: new ToolRegistry(),
    secrets: {
      get: id => secrets.get(id),
      set: async (id, value) => void secrets.set(id, value),
      delete: async id => void secrets.delete(id),
    },
    environment: () => ({ browserReady: true, desktopReady: false }),
  })
  const methods = connectionMethods({
    connections,
    platform: { dialogs: { ask: never, errorBox: never, pickFolder: never, pickFile: async () => null } },
    mainWindow: () => undefined,
    connectionsChanged: () => events.push('connections'),
    agentsChanged: () => events.push('agents'),
  })
  return { methods, secrets, events }
}

async function never(): Promise<never> {
  throw new Error('Nobody asks.')
}

const config = { method: 'browser', domains: ['example.com'] }

test('the page connects a service, changes its token, tests and removes it', async () => {
  const { methods, secrets, events } = await open()
  const { id } = await methods.createConnection({ service: 'Wiki', config, secret: '' })
  expect(secrets.size).toBe(0)
  expect(await methods.updateConnection(id, { secret: 'a-token' })).toMatchObject({ hasSecret: true })
  expect(await methods.updateConnection(id, { service: 'Our wiki' })).toMatchObject({ hasSecret: true })
  expect(await methods.updateConnection(id, { secret: '' })).toMatchObject({ hasSecret: false })
  expect(await methods.testConnection(id)).toMatchObject({ status: 'available_browser' })
  await methods.deleteConnection(id)
  expect(await methods.listConnections()).toEqual([])
  expect(events).toEqual([...Array(6).fill('connections'), 'agents'])
})

test('nothing unchecked reaches the connections', async () => {
  const { methods, events } = await open()
  const id = `conn_${'0'.repeat(24)}`
  const choice = { mcpName: 'read', enabled: true, readOnly: 'yes' }
  const refusals = [
    [() => methods.createConnection({ service: 'Wiki', config, secret: ' ' }), 'The token is empty.'],
    [() => methods.createConnection({ service: 'Wiki', config, key: 'x' }), 'unexpected field "key"'],
    [() => methods.updateConnection('../x', { service: 'Wiki' }), 'Connection id is not a valid id.'],
    [() => methods.setConnectionTools(id, { length: 1 }), 'The tool choices must be a list.'],
    [() => methods.setConnectionTools(id, [choice]), 'Only reads must be true or false.'],
    [() => methods.testConnection(id), 'That connection no longer exists.'],
  ] as const
  for (const [request, message] of refusals) await expect(async () => request()).rejects.toThrow(message)
  expect(events).toEqual([])
})
