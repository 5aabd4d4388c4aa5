import { createPublicKey, verify, webcrypto } from 'node:crypto'
import { expect, test } from 'vitest'
import { fromBase64Url, toBase64Url, utf8 } from './bytes.ts'
import { isAllowedPushEndpoint, validatePushSubscription } from './pushSubscription.ts'
import { encryptPushPayload, generateVapidKeys, vapidAuthorization } from './webPush.ts'

// The example that RFC 8291 works through.
const BROWSER = {
  p256dh: 'BCVxsr7N_eNgVRqvHtD0zTZsEc6-VV-JvLexhqUzORcxaOzi6-AYWXvTBHm4bjyPjs7Vd8pZGH6SRpkNtoIAiw4',
  auth: 'BTBZMqHH6r4Tts7J_aSIgg',
}
const SERVER = {
  publicKey: 'BP4z9KsN6nGRTbVYI_c7VJSPQTBtkgcy27mlmlMoZIIgDll6e3vCYLocInmYWAmS6TlzAC8wEqKK6PBru3jl7A8',
  privateKey: 'yfWPiYE-n46HLnH0KqZOF1fJJU3MYrct3AELtAQ-oRw',
}
const SALT = 'DGv6ra1nlYgDCS1FRnbzlw'
const SEALED =
  'DGv6ra1nlYgDCS1FRnbzlwAAEABBBP4z9KsN6nGRTbVYI_c7VJSPQTBtkgcy27mlmlMoZIIgDll6e3vCYLocInmYWAmS6TlzAC8wEqKK6PBru3jl7A_yl95bQpu6cVPTpK4Mqgkf1CXztLVBSt2Ks3oZwbuwXPXLWyouBWLVWGNWQexSgSxsj_Qulcy4a-fN'

test('seals a message as browsers expect it', async () => {
  const point = fromBase64Url(SERVER.publicKey)
  const [x = '', y = ''] = [point.subarray(1, 33), point.subarray(33)].map(toBase64Url)
  const stored = { kty: 'EC', crv: 'P-256', x, y }
  const rule = { name: 'ECDH', namedCurve: 'P-256' }
  const serverKey = {
    publicKey: await webcrypto.subtle.importKey('jwk', stored, rule, true, []),
    privateKey: await webcrypto.subtle.importKey('jwk', { ...stored, d: SERVER.privateKey }, rule, true, [
      'deriveBits',
    ]),
  }
  const text = utf8('When I grow up, I want to be a watermelon')
  const sealed = await encryptPushPayload(BROWSER, text, { serverKey, salt: fromBase64Url(SALT) })
  expect(toBase64Url(sealed)).toBe(SEALED)
  expect(await encryptPushPayload(BROWSER, new Uint8Array(3000))).toHaveLength(3103)
  await expect(encryptPushPayload(BROWSER, new Uint8Array(3001))).rejects.toThrow(
    'push payload too large (3001 > 3000 bytes)',
  )
})

test('proves to a push service who sends', async () => {
  const keys = await generateVapidKeys()
  const now = 1_800_000_000_500
  const value = await vapidAuthorization('https://push.example:444/a', keys, 'mailto:a@b.c', now, 172_800)
  const [, token = '', named] = /^vapid t=(.+), k=(.+)$/.exec(value) ?? []
  expect(named).toBe(keys.publicKey)
  const [header = '', claims = '', signature = ''] = token.split('.')
  expect(JSON.parse(Buffer.from(claims, 'base64url').toString())).toEqual({
    aud: 'https://push.example:444',
    exp: 1_800_086_400,
    sub: 'mailto:a@b.c',
  })
  const { d: _, key_ops: __, ...open } = keys.privateKey
  const key = createPublicKey({ key: open, format: 'jwk' })
  const signed = Buffer.from(`${header}.${claims}`)
  const bytes = Buffer.from(signature, 'base64url')
  expect(verify('sha256', signed, { key, dsaEncoding: 'ieee-p1363' }, bytes)).toBe(true)
})

test.each([
  ['https://fcm.googleapis.com/fcm/send/x', true],
  ['https://db5p.notify.windows.com/w/?token=x', true],
  ['https://fcm.googleapis.com:443/x', true],
  ['https://fcm.googleapis.com:8443/x', false],
  ['http://fcm.googleapis.com/x', false],
  ['https://user@fcm.googleapis.com/x', false],
  ['https://evilpush.apple.com.example/x', false],
  ['https://notpush.apple.com/x', false],
  ['http://127.0.0.1:9/x', true],
  ['http://127.0.0.1:99/x', false],
  ['nonsense', false],
])('%s is an allowed endpoint: %s', (endpoint, allowed) => {
  expect(isAllowedPushEndpoint(endpoint, ['http://127.0.0.1:9'])).toBe(allowed)
})

test('a subscription keeps only what sending needs', () => {
  const endpoint = 'https://push.apple.com/x'
  const clean = { endpoint, keys: BROWSER }
  expect(validatePushSubscription({ ...clean, expirationTime: null })).toEqual(clean)
  const refusal = (given: object) => () => validatePushSubscription({ ...clean, ...given })
  expect(refusal({ keys: {} })).toThrow('incomplete')
  expect(refusal({ endpoint: 'https://example.com' })).toThrow('not a known browser push service')
  expect(refusal({ keys: { ...BROWSER, p256dh: 'AAAA' } })).toThrow('key is invalid')
  expect(refusal({ keys: { ...BROWSER, auth: 'AAAA' } })).toThrow('secret is invalid')
})
