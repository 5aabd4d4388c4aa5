import { expect, test } from 'vitest'
import { fromBase64Url, fromUtf8, toBase64Url, utf8 } from './bytes.ts'
import { canonicalBytes } from './canonical.ts'
import {
  deriveShared,
  generateSigningKeyPair,
  importAgreementPublicRaw,
  importSigningPublicKeyRaw,
  signValue,
  verify,
  verifyValue,
} from './crypto.ts'
import { pairingCode } from './pairingCode.ts'

const hex = (text: string) => new Uint8Array(Buffer.from(text, 'hex'))

test.each([
  [{ b: 1, a: [true, undefined, 'x'], c: undefined, d: null }, '{"a":[true,null,"x"],"b":1,"d":null}'],
  [
    { 10: 1, 9: 2, a: 3, B: 4, aa: 5, '\u{1F600}': 6, '\uFF01': 7 },
    '{"10":1,"9":2,"B":4,"a":3,"aa":5,"😀":6,"！":7}',
  ],
  [[1e21, 1e-7, 0.000001, -0, 5], '[1e+21,1e-7,0.000001,0,5]'],
  ['é\n\u2028/\ud800\u0001', '"é\\n\u2028/\\ud800\\u0001"'],
])('signs one text for %j', (value, text) => {
  expect(fromUtf8(canonicalBytes(value))).toBe(text)
})

test.each([
  [[Number.NaN], 'non-finite number'],
  [{ a: new Uint8Array(1) }, 'encode bytes as base64url strings first'],
  [1n, 'unsupported type bigint'],
  [() => {}, 'unsupported type function'],
])('refuses what JSON has no form for', (value, problem) => {
  expect(() => canonicalBytes(value)).toThrow(`canonicalJson: ${problem}`)
})

test('reads base64url strictly, with or without padding', () => {
  expect(toBase64Url(new Uint8Array([251, 255]))).toBe('-_8')
  expect(fromBase64Url('YWI=')).toEqual(utf8('ab'))
  expect(fromBase64Url('YWI')).toEqual(utf8('ab'))
  for (const text of ['YWJjZ', 'YW*j', 'YW j', 'YW+j']) expect(() => fromBase64Url(text)).toThrow()
  // Anybody can send this as a signature; it must not take longer than other text of its length.
  const begun = process.cpuUsage()
  expect(() => fromBase64Url(`${'='.repeat(1_000_000)}x`)).toThrow()
  expect(process.cpuUsage(begun).user / 1000).toBeLessThan(1000)
})

test('a signature counts for one purpose and one value', async () => {
  const { privateKey, publicKey } = await generateSigningKeyPair()
  const signature = await signValue(privateKey, 'command', { a: 1 })
  expect(signature).toHaveLength(86)
  expect(await verifyValue(publicKey, 'command', { a: 1 }, signature)).toBe(true)
  expect(await verifyValue(publicKey, 'hs-host', { a: 1 }, signature)).toBe(false)
  expect(await verifyValue(publicKey, 'command', { a: 2 }, signature)).toBe(false)
  expect(await verifyValue(publicKey, 'command', { a: 1 }, signature.slice(1))).toBe(false)
  expect(await verifyValue(publicKey, 'command', { a: 1 }, 'no signature!')).toBe(false)
})

test('agrees with the published vectors of its algorithms', async () => {
  const key = await importSigningPublicKeyRaw(
    toBase64Url(hex('3d4017c3e843895a92b70aa74d1b7ebc9c982ccf2ec4968cc0cd55f12af4660c')),
  )
  const signature = hex(
    '92a009a9f0d4cab8720e820b5f642540a2b27b5416503f8fb3762223ebdb69da085ac1e43e15996e458f3613d0f11d8c387b2eaeb4302aeeb00d291612bb0c00',
  )
  expect(await verify(key, toBase64Url(signature), hex('72'))).toBe(true)

  const ownKey = {
    kty: 'OKP',
    crv: 'X25519',
    d: toBase64Url(hex('5dab087e624a8a4b79e17f8b83800ee66f3bb1292618b6fd1c2f8b27ff88e0eb')),
    x: toBase64Url(hex('de9edb7d7b7dc1b4d35b61c2ece435373f8343c85b78674dadfc7e146f882b4f')),
  }
  const own = await crypto.subtle.importKey('jwk', ownKey, 'X25519', true, ['deriveBits'])
  const peer = await importAgreementPublicRaw(
    toBase64Url(hex('8520f0098930a754748b7ddcb43ef75a0dbf3a0d26381af4eba4a98eaa9b4e6a')),
  )
  expect(await deriveShared(own, peer)).toEqual(
    hex('4a5d9d5ba4ce2de1728e3bf480350f25e07e21c947d19e3376f09b3c1e161742'),
  )
})

test('both screens show one code, which depends on who is the host', async () => {
  const [zeros, ones] = [0, 1].map(byte => toBase64Url(new Uint8Array(32).fill(byte)))
  expect(await pairingCode(zeros ?? '', zeros ?? '')).toBe('XF7-CTL')
  expect(await pairingCode(ones ?? '', zeros ?? '')).toBe('D7P-54Y')
})
