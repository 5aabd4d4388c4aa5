import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { answerAppRequest, isAppUrl, isDevUiRequest, parseDevUiOrigin } from './protocol.ts'

const folder = mkdtempSync(join(tmpdir(), 'velmora-interface-'))
const root = join(folder, 'build')
const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() }

beforeAll(() => {
  mkdirSync(join(root, 'assets'), { recursive: true })
  mkdirSync(join(folder, 'build2'))
  mkdirSync(join(folder, 'saved'))
  for (const name of [
    'build/index.html',
    'build/assets/A.js',
    'build/100%.svg',
    'build/notes.txt',
    'build2/a.html',
    'secret.html',
    'saved/page 1.png',
    'saved/page.html',
  ])
    writeFileSync(join(folder, name), name)
})
afterAll(() => rmSync(folder, { recursive: true }))

const get = (url: string, method = 'GET') =>
  answerAppRequest({ method, url }, { pages: root, screenshots: join(folder, 'saved') }, log)

test.each([
  ['app://velmora/index.html?x=1#y', 'build/index.html'],
  ['app://velmora/assets/%41.js', 'build/assets/A.js'],
  ['app://velmora/100%25.svg', 'build/100%.svg'],
  ['app://velmora/assets/../index.html', 'build/index.html'],
  ['app://velmora/screenshots/page%201.png', 'saved/page 1.png'],
])('%s is served', async (url, text) => {
  const { status, body } = await get(url)
  expect([status, String(body)]).toEqual([200, text])
})

test.each([
  'app://velmora',
  'app://velmora/',
  'app://velmora/%2E%2E%2Fsecret.html',
  'app://velmora/%2E%2E%2Fbuild2/a.html',
  'app://velmora/%252E%252E%252Fsecret.html',
  'app://velmora/%2E%2E%2Fbuild',
  'app://velmora/notes.txt',
  'app://velmora/screenshots/page.html',
  'app://velmora/screenshots/%2E%2E%2Fsecret.html',
  'app://velmora/index.html%00',
  'app://velmora/%zz.html',
  'app://velmora:80/index.html',
  'app://other/index.html',
  'https://velmora/index.html',
  'app://velmora/missing.html',
])('%s is not found', async url => {
  expect(await get(url)).toMatchObject({ status: 404, body: Buffer.from('Not found') })
})

test('pages carry the policy, other files do not, and only reading is allowed', async () => {
  const policy = 'Content-Security-Policy'
  expect((await get('app://velmora/index.html')).headers[policy]).toMatch(/^default-src 'none'; script-src/)
  expect((await get('app://velmora/assets/A.js')).headers).toEqual({
    'Content-Type': 'text/javascript; charset=utf-8',
    'X-Content-Type-Options': 'nosniff',
    'Cache-Control': 'no-cache',
  })
  const head = await get('app://velmora/index.html', 'HEAD')
  expect([head.status, head.body]).toEqual([200, undefined])
  expect(await get('app://velmora/index.html', 'POST')).toEqual({ status: 405, headers: {} })
})

test('only the exact scheme and host are the interface', () => {
  expect(isAppUrl('app://velmora/x')).toBe(true)
  for (const url of ['app://velmora.example/x', 'apps://velmora/x', 'app:velmora', ''])
    expect(isAppUrl(url)).toBe(false)
})

test.each([
  ['http://localhost:5173', 'http://localhost:5173'],
  [' http://127.0.0.1:5173/ ', 'http://127.0.0.1:5173'],
  ['https://localhost:5173', null],
  ['http://localhost', null],
  ['http://localhost:80', null],
  ['http://example.com:5173', null],
  ['http://localhost:5173/app', null],
  ['http://localhost:5173/?a', null],
  ['http://me@localhost:5173', null],
  ['', null],
])('the development address %j is taken as %j', (value, origin) => {
  expect(parseDevUiOrigin(value, false)).toBe(origin)
  expect(parseDevUiOrigin(value, true)).toBeNull()
})

test('only plain requests to the development origin pass', () => {
  const origin = 'http://localhost:5173'
  expect(isDevUiRequest('http://localhost:5173/a.js', origin)).toBe(true)
  expect(isDevUiRequest('ws://localhost:5173/', origin)).toBe(true)
  for (const url of [
    'https://localhost:5173/',
    'wss://localhost:5173/',
    'http://localhost:5174/',
    'http://127.0.0.1:5173/',
  ])
    expect(isDevUiRequest(url, origin)).toBe(false)
  expect(isDevUiRequest('http://localhost:5173/', null)).toBe(false)
})
