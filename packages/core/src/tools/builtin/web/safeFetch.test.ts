import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { networkInterfaces } from 'node:os'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { isPrivateAddress, resolveHost } from './address.ts'
import { MAX_BYTES, PageTimeout, type SafeFetchOptions, safeFetch } from './safeFetch.ts'
import { publicFetch, type WebFetch } from './webClient.ts'

vi.mock('node:os', async original => ({
  ...(await original<object>()),
  networkInterfaces: vi.fn(() => ({})),
}))

const PUBLIC = async () => ['93.184.216.34']

/** Answers from a list and keeps what it was asked. */
function web(...answers: readonly Response[]) {
  const requests: { url: string; method: string; body?: string; headers: Record<string, string> }[] = []
  const left = [...answers]
  const fetch: WebFetch = async (url, { method, body, headers }) => {
    requests.push({ url, method, headers, ...(body !== undefined && { body }) })
    return left.shift() ?? new Response('')
  }
  return { fetch, requests }
}

const redirect = (location: string) => new Response('moved', { status: 302, headers: { location } })

function read(raw: string, options: Partial<SafeFetchOptions> = {}) {
  return safeFetch(raw, { fetch: web().fetch, resolve: PUBLIC, ...options })
}

afterEach(() => void vi.useRealTimers())

test('private addresses', () => {
  const addresses = `10.0.0.1 172.31.255.255 100.64.0.1 169.254.169.254 192.168.1.1 127.0.0.1 0.0.0.0 224.0.0.1
    ::1 :: fe80::1 fe80::1%eth0 FD00::1 ff02::1 ::ffff:127.0.0.1 ::ffff:7f00:1 0:0:0:0:0:ffff:0a00:0001 64:ff9b::7f00:1 somewhere`
  expect(addresses.split(/\s+/).filter(address => !isPrivateAddress(address))).toEqual([])
  const others = [
    '172.32.0.1',
    '100.128.0.1',
    '8.8.8.8',
    '2606:4700::1111',
    '::ffff:8.8.8.8',
    '64:ff9b::808:808',
  ]
  expect(others.filter(isPrivateAddress)).toEqual([])
})

test.each([
  ['no address', '"no address" is not a web address.'],
  ['ftp://example.org/', 'Only http and https addresses can be read.'],
  ['https://user:pw@example.org/', 'Addresses with a user name or password are not read.'],
  ['http://LOCALHOST:8080/', 'Local network addresses are not read.'],
  ['http://localhost./', 'Local network addresses are not read.'],
  ['https://printer.local/', 'Local network addresses are not read.'],
  ['http://[::1]/', 'Local network addresses are not read.'],
  ['http://0x7f.1/', 'Local network addresses are not read.'],
])('%s is refused before anybody is asked', async (raw, message) => {
  const ask = vi.fn()
  await expect(read(raw, { fetch: ask, resolve: ask })).rejects.toThrow(message)
  expect(ask).not.toHaveBeenCalled()
})

test('public addresses of this computer and its network are local too', async () => {
  const of = (address: string, cidr: string, family: 'IPv4' | 'IPv6') =>
    ({ address, cidr, family, netmask: '', mac: '', internal: false, scopeid: 0 }) as const
  vi.mocked(networkInterfaces).mockReturnValue({
    eth0: [of('198.51.100.7', '198.51.100.7/24', 'IPv4'), of('2001:db8:1::7', '2001:db8:1::7/64', 'IPv6')],
  })
  for (const host of ['198.51.100.7', '[::ffff:198.51.100.7]', '[2001:db8:1::1]'])
    await expect(read(`http://${host}:8080/`)).rejects.toThrow('Local network addresses are not read.')
  for (const host of ['198.51.100.1', '[2001:db8:2::1]'])
    await expect(read(`http://${host}/`)).resolves.toMatchObject({ status: 200 })
})

test('a host is judged by all its addresses', async () => {
  const local = 'Local network addresses are not read.'
  await expect(
    read('https://a.example', { resolve: async () => ['8.8.8.8', '192.168.1.20'] }),
  ).rejects.toThrow(local)
  await expect(read('https://a.example', { resolve: async () => [] })).rejects.toThrow(local)
  const unknown = () => Promise.reject(new Error('ENOTFOUND'))
  await expect(read('https://a.example', { resolve: unknown })).rejects.toThrow(
    'a.example could not be found.',
  )
})

test('a host that only the proxy can find is read, but nothing local', async () => {
  vi.stubEnv('ALL_PROXY', 'http://proxy.example:3128')
  onTestFinished(() => void vi.unstubAllEnvs())
  const { fetch, requests } = web(redirect('http://192.168.1.1/'))
  const visit = (host: string) => read(`https://${host}/`, { resolve: resolveHost, fetch })
  await expect(visit('news.invalid')).rejects.toThrow('Local network addresses are not read.')
  expect(requests).toHaveLength(1)
  await expect(read('http://news.invalid/', { resolve: PUBLIC, fetch })).rejects.toThrow('only https')
  for (const host of ['intranet', 'printer.local', '127.0.0.1', '[::1]', '10.1.2.3'])
    await expect(visit(host)).rejects.toThrow(/Local network|could not be found/)
  expect(requests).toHaveLength(1)
})

test('the address of the connection is judged too', async () => {
  let visits = 0
  const server = createServer((_, answer) => {
    visits++
    answer.end('secret')
  })
  await new Promise<void>(done => server.listen(0, 'localhost', done))
  try {
    const { port } = server.address() as AddressInfo
    const visit = read(`http://site.example:${port}/`, {
      fetch: (url, init) => publicFetch(url.replace('site.example', 'localhost'), init),
    })
    await expect(visit).rejects.toThrow('Local network addresses are not read.')
    expect(visits).toBe(0)
  } finally {
    server.close()
  }
})

test('redirects are followed by hand, five at most', async () => {
  const hops = ['/1', '2', 'https://b.example/ü', '?4', '#5'].map(location =>
    redirect(Buffer.from(location).toString('latin1')),
  )
  const { fetch, requests } = web(...hops, new Response('end', { status: 404 }))
  const page = await read('https://a.example/x/', {
    fetch,
    method: 'POST',
    body: 'q=1',
    headers: { accept: 'x' },
  })
  expect(page).toMatchObject({
    url: 'https://b.example/%C3%BC?4#5',
    status: 404,
    text: 'end',
    truncated: false,
  })
  expect(requests.map(({ method, body }) => method + (body ?? ''))).toEqual([
    'POSTq=1',
    ...Array(5).fill('GET'),
  ])
  expect(requests[0]?.headers).toMatchObject({ accept: 'x', 'accept-language': 'en-US,en;q=0.9' })

  const endless = web(...Array.from({ length: 6 }, () => redirect('/')))
  await expect(read('https://a.example', { fetch: endless.fetch })).rejects.toThrow(
    'redirected too many times',
  )
  const inside = web(redirect('http://192.168.0.1/'))
  await expect(read('https://a.example', { fetch: inside.fetch })).rejects.toThrow('Local network addresses')
  expect(inside.requests).toHaveLength(1)
})

test('a large page is cut', async () => {
  let pieces = 0
  const body = new ReadableStream<Uint8Array>({
    pull(stream) {
      pieces++
      stream.enqueue(new Uint8Array(1_000_000).fill(97))
    },
  })
  const { text, truncated } = await read('https://a.example', { fetch: web(new Response(body)).fetch })
  expect([text.length, truncated]).toEqual([5_000_000, true])
  expect(text.length).toBeLessThanOrEqual(MAX_BYTES)
  expect(pieces).toBeLessThan(10)
})

test('a page that breaks off tells why', async () => {
  const broken = new TypeError('terminated', { cause: new Error('other side closed') })
  const body = new ReadableStream<Uint8Array>({ pull: stream => stream.error(broken) })
  const { fetch } = web(new Response(body))
  await expect(read('https://a.example', { fetch })).rejects.toThrow('other side closed')
})

test.each([
  ['text/html; charset=Windows-1252', [0x93, 0x61, 0x94, 0x80], '“a”€'],
  ['text/html', [...Buffer.from('<meta content="text/html; charset=windows-1252">'), 0x96], /–$/],
  ['text/html', [...Buffer.from('<meta charset="utf-16"> ü')], / ü$/],
  ['text/html; charset="utf-8"', [0xef, 0xbb, 0xbf, 0xc3, 0xbc, 0xff], 'ü\ufffd'],
  ['text/html; charset=iso-8859-1', [0xef, 0xbb, 0xbf, 0xc3, 0xbc], 'ü'],
  ['text/plain', [0xff, 0xfe, 0xfc, 0], /^ü$/],
  ['text/plain; charset=klingon', [0xc3, 0xbc], 'ü'],
])('%s', async (type, bytes, expected) => {
  const answer = new Response(Uint8Array.from(bytes), { headers: { 'content-type': type } })
  const page = await read('https://a.example', { fetch: web(answer).fetch })
  expect(page.type).toBe(type.toLowerCase())
  expect(page.text).toMatch(expected)
})

test('the time limit covers the name, the answer and the body', async () => {
  vi.useFakeTimers()
  const never = () => new Promise<never>(() => {})
  const stuck = new Response(new ReadableStream({ pull: never }))
  const reads = [{ resolve: never }, { fetch: never }, { fetch: web(stuck).fetch }].map(options =>
    expect(read('https://a.example', options)).rejects.toThrow(PageTimeout),
  )
  await vi.advanceTimersByTimeAsync(15_000)
  await Promise.all(reads)
})

test('the caller can stop a read', async () => {
  const reason = new Error('paused')
  const stop = new AbortController()
  const reading = read('https://a.example', { fetch: () => new Promise(() => {}), signal: stop.signal })
  stop.abort(reason)
  await expect(reading).rejects.toBe(reason)
})
