import { expect, it } from 'vitest'
import { type ConnectionConfig, type ConnectionOption, needsToken } from '../../../src/shared/bridge/index.ts'
import { connectionConfig, type SetupForm, setupForm } from './setupForm.ts'

const option = (preset: ConnectionConfig): ConnectionOption => ({
  method: preset.method,
  title: '',
  what: '',
  needs: [],
  status: 'requires_setup',
  preset,
})

it.each<ConnectionConfig>([
  { method: 'mcp', command: '/bin/server', args: ['a b', 'c'], secretEnv: 'MY_TOKEN', tools: [] },
  {
    method: 'mcp',
    command: '/bin/mail',
    args: [],
    secretEnv: null,
    variables: [{ name: 'MAIL_HOST', value: 'mail.example' }, { name: 'MAIL_PASSWORD' }],
    tools: [],
  },
  {
    method: 'api',
    baseUrl: 'https://a.example',
    testPath: '/me',
    auth: { kind: 'header', name: 'X-Key' },
    headers: { Accept: 'text/plain', 'X-Time': '10:30' },
  },
  { method: 'browser', domains: ['a.example', 'b.example'] },
  { method: 'desktop', apps: ['a.exe'] },
  { method: 'files', directories: ['/a'] },
  { method: 'manual', steps: ' Print it. ' },
])('gives back what a way proposes: %j', preset => {
  expect(connectionConfig(preset.method, setupForm('Name', option(preset)))).toEqual(preset)
})

it('reads headers line by line, and asks for a token where one is sent', () => {
  const preset = { method: 'api', baseUrl: '', testPath: '/', auth: { kind: 'bearer' }, headers: {} } as const
  const form = { ...setupForm('', option(preset)), testPath: ' ', headersText: 'A : b:c\nnone\n: d\nA: e' }
  expect(connectionConfig('api', form)).toMatchObject({ testPath: '/', headers: { A: 'e', '': 'd' } })
  const asks = (method: 'api' | 'mcp', change: Partial<SetupForm> = {}) =>
    needsToken({ config: connectionConfig(method, { ...form, ...change }) })
  expect([asks('api'), asks('api', { tokenKind: 'none' })]).toEqual([true, false])
  expect([asks('mcp'), asks('mcp', { tokenVariable: 'T' })]).toEqual([false, true])
})
