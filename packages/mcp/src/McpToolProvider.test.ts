import { toolContext } from '@velmora/core/testing'
import type { ActionDraft } from '@velmora/core/tools'
import { expect, it, onTestFinished } from 'vitest'
import { McpServerConnection } from './McpServerConnection.ts'
import { McpToolProvider } from './McpToolProvider.ts'
import { defaultFromServerResult } from './serverResult.ts'
import type { McpToolMapping, McpToolResult } from './spec.ts'
import { publicServer, serverSpec, testServer } from './testing/toolServer.ts'

const LOOK: ActionDraft = {
  class: 'observe',
  summary: 'Look',
  targets: [],
  consequential: false,
  reversible: true,
  needsForeground: false,
}

function mapping(mcpName: string, more: Partial<McpToolMapping> = {}): McpToolMapping {
  return {
    mcpName,
    name: `notes_${mcpName}`,
    title: `Notes: ${mcpName}`,
    category: 'connection',
    background: true,
    readOnly: false,
    idempotent: false,
    classify: () => LOOK,
    timeoutMs: 10_000,
    ...more,
  }
}

function provide(program: ReturnType<typeof testServer>, mappings: readonly McpToolMapping[]) {
  const provider = new McpToolProvider(new McpServerConnection(serverSpec(program)), mappings)
  onTestFinished(() => provider.stop())
  return provider
}

it('offers the mapped tools of a public server, and no others', async () => {
  const provider = provide(publicServer(), [mapping('echo'), mapping('missing'), mapping('get-tiny-image')])
  expect(provider.status()).toMatchObject({ state: 'stopped', detail: 'stopped', toolCount: 0 })
  await provider.start()
  expect(provider.list()).toMatchObject([
    { name: 'notes_echo', provider: 'conn-test', inputSchema: { type: 'object', required: ['message'] } },
    { name: 'notes_get-tiny-image' },
  ])
  expect(provider.list()).toBe(provider.list())
  expect(provider.withheld()).toContain('get-env')
  expect(provider.status().detail).toMatch(/^\S+ \d\S+ · 2 tools available, \d+ withheld$/)

  const echo = await provider.execute('notes_echo', { message: 'hello' }, toolContext())
  expect(echo).toMatchObject({ ok: true, sideEffect: 'applied', untrusted: true })
  expect(echo.content).toEqual([{ type: 'text', text: 'Echo: hello' }])
  const image = await provider.execute('notes_get-tiny-image', {}, toolContext())
  expect(image.content.map(part => part.type)).toEqual(['text', 'image', 'text'])
  expect(await provider.execute('notes_get-env', {}, toolContext())).toMatchObject({
    error: 'Unknown tool "notes_get-env".',
    sideEffect: 'none',
  })
})

it('turns a failed call into a result, unless the call was given up', async () => {
  const provider = provide(testServer({ pages: [['exit', 'hang']] }), [
    mapping('exit'),
    mapping('hang', { readOnly: true, timeoutMs: 100 }),
  ])
  const late = await provider.execute('notes_hang', {}, toolContext())
  expect(late).toMatchObject({ ok: false, sideEffect: 'none', untrusted: true })
  expect(late.error).toContain('timed out')
  const gone = await provider.execute('notes_exit', {}, toolContext())
  expect(gone).toMatchObject({ ok: false, sideEffect: 'unknown' })
  const given = AbortSignal.abort(new Error('paused'))
  await expect(provider.execute('notes_hang', {}, toolContext({}, given))).rejects.toThrow('paused')
})

it('converts arguments and results, and verifies only what succeeded', async () => {
  const verified = { passed: true, method: 'look', detail: 'There.' }
  const converted = mapping('echo', {
    toServerArgs: input => ({ sent: input.text }),
    verify: async (_input, result) => ({ ...result, verification: verified }),
  })
  const failing = { ...converted, mcpName: 'fail', name: 'notes_fail' }
  const results = { fail: { isError: true, content: [] } }
  const provider = provide(testServer({ pages: [['echo', 'fail']], results }), [converted, failing])
  expect(await provider.execute('notes_echo', { text: 'a' }, toolContext())).toMatchObject({
    content: [{ text: '{"sent":"a"}' }],
    verification: verified,
  })
  const failed = await provider.execute('notes_fail', {}, toolContext())
  expect(failed).toEqual({
    ok: false,
    content: [],
    error: 'The tool reported an error.',
    sideEffect: 'none',
    untrusted: true,
  })
})

it('keeps of a result what a model can read', () => {
  const result: McpToolResult = {
    isError: false,
    structuredContent: { count: 1 },
    content: [
      { type: 'image', mimeType: 'image/gif', data: 'R0lG' },
      { type: 'resource', resource: { uri: 'file:///a', text: 'Inside.' } },
      { type: 'resource', resource: { uri: 'file:///b', blob: 'AAAA' } },
      {
        type: 'resource_link',
        uri: 'https://example.com/report.pdf',
        name: 'Report',
        mimeType: 'application/pdf',
      },
      { type: 'audio', mimeType: 'audio/wav', data: 'AAAA' },
      { type: 'image', mimeType: 'image/jpeg', data: '/9j/' },
    ],
  }
  expect(defaultFromServerResult(result, true)).toEqual({
    ok: true,
    content: [
      { type: 'text', text: 'Inside.' },
      { type: 'text', text: 'A resource: file:///b' },
      { type: 'text', text: 'Report (application/pdf): https://example.com/report.pdf' },
      { type: 'image', mediaType: 'image/jpeg', dataBase64: '/9j/' },
    ],
    data: { count: 1 },
    sideEffect: 'none',
    untrusted: true,
  })
  const bare = defaultFromServerResult({ ...result, content: [] }, true)
  expect(bare.content).toEqual([{ type: 'text', text: '{"count":1}' }])
})

it.each([
  ['Error: sent, but not stored', 'unknown'],
  ['❌ Failed to send email', 'unknown'],
  ['{"success":false,"message":"No such folder"}', 'none'],
  ['Failed: 0, sent: 3', 'applied'],
  ['{"success":true,"error":null}', 'applied'],
  ['Sent “Error in your bill” to Ben', 'applied'],
])('tells by its answer whether a tool did what it was to do: %s', (text, sideEffect) => {
  const result = { isError: false, content: [{ type: 'text', text }] }
  const ok = sideEffect === 'applied'
  expect(defaultFromServerResult(result, false)).toMatchObject({ ok, sideEffect })
  expect(defaultFromServerResult(result, true).ok).toBe(true)
})

it('ends an error with no half of a secret', () => {
  const text = `${'.'.repeat(480)} sk-ant-${'k3y'.repeat(7)}`
  const { error } = defaultFromServerResult({ isError: true, content: [{ type: 'text', text }] }, true)
  expect(error).toMatch(/\. \[REDACTED\]$/)
})
