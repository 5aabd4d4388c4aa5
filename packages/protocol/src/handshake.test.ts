import {
  createCipheriv,
  createDecipheriv,
  createHash,
  createHmac,
  createPublicKey,
  diffieHellman,
  generateKeyPairSync,
  hkdfSync,
  type KeyObject,
  sign,
} from 'node:crypto'
import { expect, test } from 'vitest'
import { generateSigningKeyPair, importSigningPublicKeyRaw, publicKeyRaw } from './crypto.ts'
import type { DeviceHello } from './frames.ts'
import { hostAccept, hostVerifyConfirm, verifyDeviceHello } from './handshake.ts'
import { buildPairingToken, encodePairingToken, verifyPairRequest } from './pairing.ts'

const NOW = 1_800_000_000_000
const HOST = 'host'
const DEVICE = 'phone-1'

// The device's side, written with nothing of the protocol's own code: what it computes is what travels.

const rawOf = (key: KeyObject) => key.export({ format: 'jwk' }).x ?? ''
const sorted = (record: object) =>
  JSON.stringify(Object.fromEntries(Object.entries(record).sort(([a], [b]) => (a < b ? -1 : 1))))
const signed = (key: KeyObject, label: string, value: object) =>
  sign(null, Buffer.from(`velmora:${label}:${sorted(value)}`), key).toString('base64url')

const identity = generateKeyPairSync('ed25519')
const ephemeral = generateKeyPairSync('x25519')

function hello(given: Partial<DeviceHello> = {}): DeviceHello {
  const fields = {
    hostId: HOST,
    deviceId: DEVICE,
    ephemeral: rawOf(ephemeral.publicKey),
    nonce: Buffer.alloc(16, 7).toString('base64url'),
    issuedAt: NOW,
    ...given,
  }
  return { kind: 'device_hello', ...fields, sig: signed(identity.privateKey, 'hs-device', fields) }
}

async function accept(given?: Partial<DeviceHello>, now = NOW) {
  const host = await generateSigningKeyPair()
  const devicePublicKey = await importSigningPublicKeyRaw(rawOf(identity.publicKey))
  const request = { hello: hello(given), hostId: HOST, hostSigningKey: host.privateKey, devicePublicKey, now }
  return { ...(await hostAccept(request)), devicePublicKey }
}

test('a device that keeps to the wire format opens a sealed session', async () => {
  const { response, session, pendingTranscript, devicePublicKey } = await accept()
  const confirm = {
    kind: 'device_confirm' as const,
    sig: signed(identity.privateKey, 'hs-confirm', pendingTranscript),
  }
  expect(await hostVerifyConfirm({ confirm, transcript: pendingTranscript, devicePublicKey })).toBe(true)

  const peer = createPublicKey({ key: { kty: 'OKP', crv: 'X25519', x: response.ephemeral }, format: 'jwk' })
  const shared = diffieHellman({ privateKey: ephemeral.privateKey, publicKey: peer })
  const nonces = [hello().nonce, response.nonce].map(nonce => Buffer.from(nonce, 'base64url'))
  const salt = createHash('sha256').update(Buffer.concat(nonces)).digest()
  const derive = (info: string, length: number) => Buffer.from(hkdfSync('sha256', shared, salt, info, length))
  const sid = derive('velmora-sid-v1', 16).toString('base64url')
  expect(session.sid).toBe(sid)
  const bound = (dir: string, counter: number) =>
    Buffer.from(
      `{"counter":${counter},"deviceId":"${DEVICE}","dir":"${dir}","hostId":"${HOST}","sid":"${sid}"}`,
    )

  await session.seal('first')
  const { dir, counter, ct } = await session.seal({ hello: 'wörld' })
  const bytes = Buffer.from(ct, 'base64url')
  const open = createDecipheriv(
    'aes-256-gcm',
    derive('velmora-h2c-v1', 32),
    Buffer.from([0, 0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 1]),
  )
  open.setAAD(bound(dir, counter)).setAuthTag(bytes.subarray(-16))
  expect(open.update(bytes.subarray(0, -16), undefined, 'utf8') + open.final('utf8')).toBe(
    '{"hello":"wörld"}',
  )

  const seal = createCipheriv(
    'aes-256-gcm',
    derive('velmora-c2h-v1', 32),
    Buffer.from([0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 5]),
  )
  seal.setAAD(bound('c2h', 5))
  const sealed = Buffer.concat([seal.update('[1]'), seal.final(), seal.getAuthTag()]).toString('base64url')
  expect(await session.open({ kind: 'msg', dir: 'c2h', counter: 5, ct: sealed })).toEqual([1])
  await expect(session.open({ kind: 'msg', dir: 'c2h', counter: 6, ct: sealed })).rejects.toThrow()
  await expect(session.open({ kind: 'msg', dir: 'h2c', counter: 5, ct: sealed })).rejects.toThrow('direction')
})

test('a hello for somebody else, too old or signed by another key opens nothing', async () => {
  await expect(accept({ hostId: 'other' })).rejects.toThrow('hello is for a different host')
  await expect(accept({}, NOW + 120_001)).rejects.toThrow('hello timestamp is out of range')
  await expect(accept({}, NOW - 120_000)).resolves.toBeTruthy()
  const stranger = (await generateSigningKeyPair()).publicKey
  expect(await verifyDeviceHello(hello(), HOST, stranger, NOW)).toBe(false)
})

test('only who has read the pairing code can ask to be paired, and not for long', async () => {
  const hostPublicKey = await publicKeyRaw((await generateSigningKeyPair()).publicKey)
  const relayUrl = 'wss://relay.example'
  const token = buildPairingToken({ relayUrl, hostId: HOST, accountId: 'local', hostPublicKey, now: NOW })
  const read = JSON.parse(Buffer.from(encodePairingToken(token), 'base64url').toString())
  const ask = (issuedAt: number, secret: string) => {
    const fields = {
      deviceId: DEVICE,
      publicKey: rawOf(identity.publicKey),
      name: 'Phone',
      platform: 'ios',
      issuedAt,
    }
    const mac = createHmac('sha256', Buffer.from(secret, 'base64url'))
      .update(sorted(fields))
      .digest('base64url')
    return { ...fields, mac }
  }
  const check = async (request: ReturnType<typeof ask>, now = NOW) => {
    const answer = await verifyPairRequest(token, request, now)
    return answer.ok ? answer.code : answer.reason
  }
  expect(await check(ask(NOW, read.secret))).toMatch(/^[A-Z2-9]{3}-[A-Z2-9]{3}$/)
  expect(await check(ask(NOW, 'AAAA'))).toBe('the request is not authenticated by the pairing code')
  expect(await check(ask(NOW - 300_001, read.secret))).toBe('the request timestamp is out of range')
  expect(await check(ask(NOW, read.secret), NOW + 300_001)).toBe('the pairing code has expired')
})
