import { createHash, randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import { Downloader, type DownloaderOptions, type DownloadRequest } from './Downloader.ts'
import type { DownloadProgress } from './ProgressMeter.ts'
import { quickFetch } from './quickFetch.ts'
import { type FileHost, startFileHost } from './testing/fileHost.ts'

const MIB = 2 ** 20
const content = Buffer.concat([Buffer.from('FILE'), randomBytes(3 * MIB + 17)])
const sha256 = createHash('sha256').update(content).digest('hex')
let host: FileHost
let dest: string
let url: string

beforeEach(async () => {
  host = await startFileHost()
  onTestFinished(() => host.close())
  dest = join(temporaryFolder(), 'models/file.gguf')
  url = host.add('/file', content)
})

function download(request: Partial<DownloadRequest> = {}, options: Partial<DownloaderOptions> = {}) {
  const downloader = new Downloader({ backoffMs: 1, progressIntervalMs: 0, ...options })
  return downloader.download({ url, dest, sha256, size: content.length, ...request })
}

/** Sends the file up to a point, then breaks off. */
function breaksAfter(bytes: number, from = 0) {
  return (_: unknown, response: ServerResponse) => {
    const range = { 'content-range': `bytes ${from}-${content.length - 1}/${content.length}` }
    response.writeHead(from > 0 ? 206 : 200, { 'content-length': content.length - from, ...range })
    response.write(content.subarray(from, from + bytes), () => setTimeout(() => response.destroy(), 50))
  }
}
const refuses =
  (status: number, headers = {}) =>
  (_: unknown, response: ServerResponse) =>
    void response.writeHead(status, headers).end('no')

describe('A file arrives whole', () => {
  test('over a connection that breaks, from where it broke', async () => {
    host.misbehave(breaksAfter(MIB), refuses(503))
    const seen: DownloadProgress[] = []
    expect(await download({ onProgress: progress => seen.push(progress) })).toMatchObject({
      attempts: 3,
      resumedFrom: 0,
    })
    expect(readFileSync(dest).equals(content)).toBe(true)
    const [, second, third] = host.requests.map(({ range }) => Number(range?.slice(6, -1)))
    expect(second).toBeGreaterThan(0)
    expect(third).toBe(second)
    expect(seen.at(-1)).toMatchObject({ bytes: content.length, total: content.length })
    expect(existsSync(`${dest}.part`) || existsSync(`${dest}.part.json`)).toBe(false)
  })

  test('after the program was closed in the middle, and is not fetched again once it is there', async () => {
    host.misbehave(breaksAfter(2 * MIB))
    await expect(download({}, { retries: 0 })).rejects.toMatchObject({ code: 'network' })
    const other = host.add('/mirror', content)
    const { resumedFrom } = await download({ url: other })
    expect(resumedFrom).toBeGreaterThan(MIB)
    const { length } = host.requests
    expect(await download()).toMatchObject({ attempts: 0, resumedFrom: content.length })
    expect(host.requests).toHaveLength(length)
  })

  test.for<[string, () => void]>([
    ['the rest of another file', () => writeFileSync(`${dest}.part.json`, '{"sha256":"00","size":1}')],
    ['a rest that nothing tells about', () => writeFileSync(`${dest}.part.json`, '')],
    [
      'a server that resumes elsewhere',
      () => host.misbehave(refuses(206, { 'content-range': 'bytes 5-9/10' })),
    ],
    ['a server that refuses to resume', () => host.misbehave(refuses(416))],
    ['a page of words in its place', () => host.misbehave(refuses(200, { 'content-length': 2 }))],
    ['a server that always sends all', () => host.misbehave((_, response) => void response.end(content))],
  ])('despite %s', async ([, spoil]) => {
    host.misbehave(breaksAfter(MIB))
    await expect(download({}, { retries: 0 })).rejects.toThrow('The connection')
    spoil()
    await download()
    expect(readFileSync(dest).equals(content)).toBe(true)
  })

  test('although the network put a page of its own in its place, at first and later', async () => {
    const page = (_: unknown, response: ServerResponse) => void response.end('<html>Sign in</html>')
    host.misbehave(page, breaksAfter(2 * MIB), page)
    expect(await download({ begins: 'FILE' })).toMatchObject({ attempts: 4 })
    expect(Number(host.requests.at(-1)?.range?.slice(6, -1))).toBeGreaterThan(MIB)
    expect(readFileSync(dest).equals(content)).toBe(true)
  })

  test('when another file of the same size stood in its place', async () => {
    await download()
    writeFileSync(dest, randomBytes(content.length))
    expect(await download()).toMatchObject({ attempts: 1 })
    expect(readFileSync(dest).equals(content)).toBe(true)
  })

  test('however often it stops, as long as it gets on', async () => {
    const steps = [0, 1, 2].map(step => breaksAfter(MIB + 5, step * (MIB + 5)))
    host.misbehave(...steps.slice(0, 2))
    expect(await download({}, { retries: 1 })).toMatchObject({ attempts: 3 })
  })
})

describe('What fails its check is gone', () => {
  test.for<[string, Partial<DownloadRequest>, string]>([
    ['other content', { sha256: 'ab'.repeat(32) }, 'expected abababababab…). It was deleted.'],
    ['too much', { size: 5 }, 'The server sent more data than expected.'],
  ])('%s', async ([, request, message]) => {
    await expect(download(request)).rejects.toMatchObject({
      code: 'integrity',
      message: expect.stringContaining(message),
    })
    for (const path of [dest, `${dest}.part`, `${dest}.part.json`]) expect(existsSync(path)).toBe(false)
  })
})

describe('It gives up with a reason', () => {
  test.for<[string, () => Partial<DownloadRequest>, Partial<DownloaderOptions>, string, string]>([
    ['no encryption', () => ({ url: 'http://example.org/a' }), {}, 'insecure_url', 'http://example.org)'],
    [
      'a redirect without encryption',
      () => {
        host.misbehave(refuses(302, { location: 'http://example.org/a' }))
        return {}
      },
      {},
      'insecure_url',
      'Downloads must use https://',
    ],
    [
      'redirects without end',
      () => {
        host.misbehave(...Array(10).fill(refuses(302, { location: '/file' })))
        return {}
      },
      {},
      'network',
      'Too many redirects.',
    ],
    ['a missing file', () => ({ url: `${url}s` }), {}, 'http_404', 'The download server answered 404.'],
    [
      'a full disk',
      () => ({}),
      { statfs: async () => 2 ** 29 },
      'insufficient_disk',
      'needs 1.0 GB free and 0.5 GB',
    ],
    [
      'a silent server',
      () => {
        host.misbehave(() => {})
        return {}
      },
      { stallMs: 50, retries: 0 },
      'network',
      'The download stalled.',
    ],
    [
      'no way there',
      () => ({}),
      { fetch: () => Promise.reject(new TypeError('x', { cause: { code: 'ENOTFOUND' } })), retries: 1 },
      'offline',
      'This computer appears to be offline',
    ],
  ])('%s', async ([, request, options, code, message]) => {
    await expect(download(request(), options)).rejects.toMatchObject({
      code,
      message: expect.stringContaining(message),
    })
  })
})

test('What keeps it waiting is told at once, and no longer than it lasts', async () => {
  const offline = () => Promise.reject(new TypeError('x', { cause: { code: 'ENOTFOUND' } }))
  const troubles: (string | undefined)[] = []
  host.misbehave((_, response) => void setTimeout(() => response.destroy(), 200))
  let attempts = 0
  await download(
    { onProgress: ({ trouble }) => troubles.push(trouble?.message) },
    { quietMs: 20, fetch: (url, init) => (attempts++ === 0 ? offline() : quickFetch(url, init)) },
  )
  expect([...new Set(troubles)]).toEqual([
    expect.stringContaining('appears to be offline'),
    'The server doesn’t answer.',
    expect.stringContaining('The connection failed'),
    undefined,
  ])
})

test('Cancelling ends a long wait at once and keeps what there is', async () => {
  host.misbehave(breaksAfter(MIB), refuses(503, { 'retry-after': '600' }))
  const stop = new AbortController()
  const running = download({ signal: stop.signal })
  const failed = expect(running).rejects.toMatchObject({ code: 'cancelled' })
  await expect.poll(() => host.requests.length).toBe(2)
  stop.abort()
  await failed
  expect(existsSync(`${dest}.part`) && existsSync(`${dest}.part.json`)).toBe(true)
})
