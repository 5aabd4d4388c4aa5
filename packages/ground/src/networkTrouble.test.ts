import { createServer, setGlobalProxyFromEnv } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, it, onTestFinished } from 'vitest'
import { networkTrouble } from './networkTrouble.ts'

it.each([
  ['SELF_SIGNED_CERT_IN_CHAIN', 'trust'],
  ['DEPTH_ZERO_SELF_SIGNED_CERT', 'trust'],
  ['UNABLE_TO_GET_ISSUER_CERT_LOCALLY', 'trust'],
  ['UNABLE_TO_VERIFY_LEAF_SIGNATURE', 'trust'],
  ['ERR_TLS_CERT_ALTNAME_INVALID', 'trust'],
  ['CERT_HAS_EXPIRED', 'date and time'],
  ['ECONNREFUSED', undefined],
])('%s', (code, word) => {
  const error = new TypeError('fetch failed', { cause: Object.assign(new Error('x'), { code }) })
  const trouble = networkTrouble(error)
  if (word) expect(trouble).toContain(word)
  else expect(trouble).toBeUndefined()
})

it.each([
  [407, 'HTTPS_PROXY'],
  [403, 'administrator'],
  // The way from there on is broken.
  [502, undefined],
])('a proxy that answers %s', async (status, word) => {
  const proxy = createServer().on('connect', (_, socket) => socket.end(`HTTP/1.1 ${status} No\r\n\r\n`))
  await new Promise<void>(resolve => proxy.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void proxy.close())
  const { port } = proxy.address() as AddressInfo
  onTestFinished(setGlobalProxyFromEnv({ https_proxy: `http://127.0.0.1:${port}` }))
  const error: unknown = await fetch('https://api.anthropic.com').catch(error => error)
  const trouble = networkTrouble(error)
  if (word) expect(trouble).toMatch(new RegExp(`refused.*${status}.*${word}`))
  else expect(trouble).toBeUndefined()
})
