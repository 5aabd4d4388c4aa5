import { createHash, createPublicKey, generateKeyPairSync, randomBytes, sign, verify } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json, text } from 'node:stream/consumers'
import { isRecord, textIn } from '@velmora/ground'
import { canonical, type Phone, rawOf } from '@velmora/remote-host/testing'
import { createGateway } from '@velmora/sharing/testing'
import { onTestFinished } from 'vitest'

type Fields = Readonly<Record<string, unknown>>

/** An answer that refuses: a status with the service's code and sentence. */
class Refusal extends Error {
  readonly status: number
  readonly code: string

  constructor(status: number, code: string, message: string) {
    super(message)
    this.status = status
    this.code = code
  }
}

interface Device {
  readonly id: string
  readonly relayId: string
  readonly publicKey: string
}

const ACCOUNT_ID = 'acc_1'
const DAY_MS = 86_400_000

/**
 * The account service on loopback, with one account, whose user continues in the browser without being asked. It
 * checks what the real one checks, and uses nothing of Velmora's own protocol code.
 */
export async function startAccountService() {
  const issuing = generateKeyPairSync('ed25519')
  const caKeys = [{ kid: 'k1', publicKey: rawOf(issuing.publicKey) }]
  const signed = (label: string, value: Fields) =>
    sign(null, Buffer.from(`velmora:${label}:${canonical(value)}`), issuing.privateKey).toString('base64url')
  const codes = new Map<string, string>()
  const sessions = new Set<string>()
  const nonces = new Map<string, string>()
  const devices = new Map<string, Device>()
  const revocations: Fields[] = []
  const keys: Fields[] = []
  const gateway = createGateway(deviceId => devices.get(deviceId)?.publicKey)

  const service = {
    origin: '',
    user: { id: ACCOUNT_ID, email: 'ada@example.com', name: 'Ada', emailVerified: true },
    relayUrl: '',
    certificateMs: DAY_MS,
    /** The answer to "/api/config". */
    ready: 200,
    /** The page on which the browser ended. */
    landed: '',
    /** Method and path of each request. */
    requests: [] as string[],
    devices,
    sessions,
    gateway,
    certify: (phone: Phone) => certificate(phone.id, phone.publicKey, 'remote'),
    /** The user removes a device on the service's own page; computers hear of it when they ask. */
    remove(deviceId: string, kind = 'remote', revokedAt = Date.now()) {
      const about = { v: 1, type: 'device_revoked', kid: 'k1', accountId: ACCOUNT_ID }
      const body = { ...about, deviceId, revokedAt, kind }
      const statement = { body, sig: signed('device-revocation', body) }
      revocations.push(statement)
      return statement
    },
  }

  function certificate(deviceId: string, publicKey: string, kind: string) {
    const issuedAt = Date.now()
    const about = { v: 1, kid: 'k1', accountId: ACCOUNT_ID, deviceId, kind, publicKey }
    const times = { issuedAt, expiresAt: issuedAt + service.certificateMs }
    const body = { ...about, ...times, name: 'Phone', platform: 'ios' }
    return { body, sig: signed('device-cert', body) }
  }

  /** The device that holds the key named in the proof is asking, and answers this very challenge. */
  function checkProof(purpose: string, body: Fields, device: { relayId: string; publicKey: string }): void {
    const nonce = textIn(body, 'nonce')
    if (nonces.get(nonce) !== purpose) throw new Refusal(400, 'bad_nonce', 'That challenge is not valid.')
    nonces.delete(nonce)
    const { relayId: deviceId, publicKey } = device
    const proof = { purpose, nonce, accountId: ACCOUNT_ID, deviceId, publicKey, kind: 'host' }
    const key = createPublicKey({ key: { kty: 'OKP', crv: 'Ed25519', x: publicKey }, format: 'jwk' })
    const text = Buffer.from(`velmora:device-${purpose}:${canonical(proof)}`)
    if (!verify(null, text, key, Buffer.from(textIn(body, 'proof'), 'base64url')))
      throw new Refusal(403, 'bad_proof', 'That is not the device’s signature.')
  }

  function deviceOf(id: string): Device {
    const device = devices.get(id)
    if (!device) throw new Refusal(404, 'no_device', 'That device is not in the account.')
    return device
  }

  function answer(path: string, query: URLSearchParams, body: Fields, session: string): Fields {
    if (path === '/api/config') {
      if (service.ready === 200) return {}
      throw new Refusal(service.ready, 'error', '')
    }
    if (path === '/api/desktop/token') {
      const challenge = codes.get(textIn(body, 'code'))
      codes.delete(textIn(body, 'code'))
      if (challenge !== createHash('sha256').update(textIn(body, 'codeVerifier')).digest('base64url'))
        throw new Refusal(400, 'bad_code', 'That code is not valid. Sign in again.')
      const token = `session-${randomBytes(8).toString('hex')}`
      sessions.add(token)
      return { token }
    }
    if (!sessions.has(session)) throw new Refusal(401, 'signed_out', 'Sign in again.')
    const [, , area, id = '', action] = path.split('/')
    switch (
      area === 'devices' && action ? `device ${action}` : area === 'keys' && action ? 'end key' : path
    ) {
      case '/api/me':
        return { user: service.user, plan: 'free' }
      case '/api/desktop/resend-verification':
        return { verified: service.user.emailVerified }
      case '/api/desktop/sign-out':
        sessions.delete(session)
        return {}
      case '/api/devices/challenge': {
        const nonce = randomBytes(12).toString('base64url')
        nonces.set(nonce, textIn(body, 'purpose'))
        return { nonce }
      }
      case '/api/devices/enroll': {
        const device = { relayId: textIn(body, 'relayId'), publicKey: textIn(body, 'publicKey') }
        checkProof('enroll', body, device)
        const made = { ...device, id: `dev_${devices.size + 1}` }
        devices.set(made.id, made)
        const cert = certificate(device.relayId, device.publicKey, 'host')
        return { device: { id: made.id }, cert, caKeys, relayUrl: service.relayUrl }
      }
      case 'device renew': {
        const device = deviceOf(id)
        checkProof('renew', body, device)
        return { cert: certificate(device.relayId, device.publicKey, 'host'), caKeys }
      }
      case 'device revoke':
        devices.delete(deviceOf(id).id)
        return {}
      case '/api/devices/revocations':
        return { revocations: revocations.slice(Number(query.get('since'))), next: revocations.length }
      case '/api/keys': {
        if (!('name' in body)) return { keys }
        const id = `key_${keys.length}`
        const key = { id, name: body.name, prefix: 'vk_abc', createdAt: '2026-12-30T10:00:00Z' }
        keys.push(key)
        return { key, secret: 'vk_abcdef' }
      }
      case 'end key':
        keys.splice(0, keys.length, ...keys.filter(key => key.id !== id))
        return {}
      default:
        throw new Refusal(404, 'not_found', 'There is no such page.')
    }
  }

  /** The page on which the user signs in and continues. */
  function signInPage(query: URLSearchParams, response: ServerResponse): void {
    if (query.has('result')) {
      service.landed = query.get('result') ?? ''
      response.end('You can close this page.')
      return
    }
    const code = randomBytes(8).toString('hex')
    codes.set(code, query.get('challenge') ?? '')
    const way = new URLSearchParams({ state: query.get('state') ?? '', code })
    response.writeHead(302, { location: `http://127.0.0.1:${query.get('port')}/callback?${way}` }).end()
  }

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://localhost')
    service.requests.push(`${request.method} ${pathname}`)
    if (pathname === '/app/desktop') return signInPage(searchParams, response)
    const say = (status: number, content: object) =>
      response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(content))
    if (pathname.startsWith('/api/node/')) {
      const { authorization = '' } = request.headers
      const { status, content } = await gateway.answer(pathname, await text(request), authorization)
      say(status, content)
      return
    }
    try {
      const body: unknown = request.method === 'POST' ? await json(request) : {}
      const session = request.headers.authorization?.replace('Bearer ', '') ?? ''
      say(200, answer(pathname, searchParams, isRecord(body) ? body : {}, session))
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      say(error.status, { error: { code: error.code, message: error.message } })
    }
  }

  const server = createServer(serve)
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  service.origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return service
}

export type TestAccountService = Awaited<ReturnType<typeof startAccountService>>
