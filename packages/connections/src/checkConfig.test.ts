import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import { checkConfig, validService } from './checkConfig.ts'
import type { ApiConfig, ConnectionConfig, McpConfig } from './types.ts'

const api = (more: Partial<ApiConfig>): ApiConfig => ({
  method: 'api',
  baseUrl: 'https://api.example.com/v1',
  testPath: '/me',
  auth: { kind: 'bearer' },
  headers: {},
  ...more,
})

const server = (more: Partial<McpConfig>): McpConfig => ({
  method: 'mcp',
  command: process.execPath,
  args: [],
  secretEnv: null,
  tools: [],
  ...more,
})

it.each<[string, ConnectionConfig]>([
  ['Add at least one folder.', { method: 'files', directories: [' '] }],
  ['"notes" is not a full folder path.', { method: 'files', directories: ['notes'] }],
  ['At most 20 websites.', { method: 'browser', domains: Array.from({ length: 21 }, (_, i) => `a${i}.com`) }],
  ['"intranet" is not a website name (use example.com).', { method: 'browser', domains: ['intranet'] }],
  ['"a/b.exe" is not a program name (use myapp.exe).', { method: 'desktop', apps: ['a/b.exe'] }],
  ['The base address is not a valid web address.', api({ baseUrl: 'example' })],
  [
    'API connections use https (plain http only for this computer).',
    api({ baseUrl: 'http://api.example.com' }),
  ],
  ['Put the token in the token field, never in the address.', api({ baseUrl: 'https://me:x@a.example' })],
  ['The base address cannot have a query or fragment.', api({ baseUrl: 'https://a.example?key=1' })],
  ['The test path must start with "/" and stay under the base address.', api({ testPath: '/../admin' })],
  [
    '"Cookie" cannot be a fixed header (tokens go in the token field).',
    api({ headers: { Cookie: 'session=1' } }),
  ],
  ['The "X-Long" header is too long.', api({ headers: { 'X-Long': 'x'.repeat(201) } })],
  ['The token header name is not valid.', api({ auth: { kind: 'header', name: 'X Key' } })],
  [
    'Give the full path of the MCP server program you installed (Velmora never installs one for you).',
    server({ command: 'npx' }),
  ],
  ['There is no program at /missing.', server({ command: '/missing' })],
  ['Too many or too long arguments.', server({ args: ['x'.repeat(501)] })],
  ['The token variable name must look like MY_SERVICE_TOKEN.', server({ secretEnv: 'path' })],
])('refuses with “%s”', (message, config) => {
  expect(() => checkConfig(config)).toThrow(message)
})

it('keeps settings in one form', () => {
  expect(checkConfig({ method: 'browser', domains: [' Notion.so', '*.Notion.so', '', 'notion.so'] })).toEqual(
    {
      method: 'browser',
      domains: ['notion.so', '*.notion.so'],
    },
  )
  expect(checkConfig(api({ baseUrl: 'HTTPS://API.example.com:443/v1//', testPath: ' ' }))).toMatchObject({
    baseUrl: 'https://api.example.com/v1',
    testPath: '/',
  })
  expect(checkConfig(api({ baseUrl: 'http://localhost:8080/' }))).toMatchObject({
    baseUrl: 'http://localhost:8080',
  })
  expect(validService('  Studio \n wiki ')).toBe('Studio wiki')
})

it('keeps the tools that a server published, and takes none from elsewhere', () => {
  const tool = { mcpName: 'read', description: '', enabled: true, readOnly: true }
  const present = server({ tools: [tool] })
  expect(checkConfig(server({ args: ['x'] }), present)).toMatchObject({ args: ['x'], tools: [tool] })
  expect(checkConfig(present)).toMatchObject({ tools: [] })
  const folder = temporaryFolder()
  expect(() => checkConfig(server({ command: join(folder) }))).toThrow('There is no program at')
})
