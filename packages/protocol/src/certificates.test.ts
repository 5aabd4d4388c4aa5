import { expect, test } from 'vitest'
import { toBase64Url } from './bytes.ts'
import { CERT_LIFETIME_MS, keyFingerprint, verifyCertificate, verifyRevocation } from './certificates.ts'
import { generateSigningKeyPair, publicKeyRaw, type SignatureLabel, signValue } from './crypto.ts'

const NOW = 1_800_000_000_000
const MINUTE = 60_000
const ca = await generateSigningKeyPair()
const keys = [{ kid: 'k1', publicKey: await publicKeyRaw(ca.publicKey) }]
const KEY = toBase64Url(new Uint8Array(32))

const BODY = {
  v: 1,
  kid: 'k1',
  accountId: 'acc',
  deviceId: 'phone.1',
  kind: 'remote',
  publicKey: KEY,
  issuedAt: NOW,
  expiresAt: NOW + CERT_LIFETIME_MS,
  name: 'Phone',
  platform: 'ios',
}

async function check(given: object, expected = {}, label: SignatureLabel = 'device-cert') {
  const body = { ...BODY, ...given }
  const sig = await signValue(ca.privateKey, label, body)
  const answer = await verifyCertificate({ body, sig }, keys, NOW, expected)
  return answer.ok ? 'ok' : answer.reason
}

test.each([
  [{}, {}, 'ok'],
  [{ v: 2 }, {}, 'not a certificate'],
  [{ deviceId: 'a/b' }, {}, 'malformed certificate'],
  [{ publicKey: `${KEY}=` }, {}, 'malformed certificate'],
  [{ expiresAt: NOW + CERT_LIFETIME_MS + 5 * MINUTE }, {}, 'ok'],
  [{ expiresAt: NOW + CERT_LIFETIME_MS + 5 * MINUTE + 1 }, {}, 'malformed certificate'],
  [{ issuedAt: NOW + 4 * MINUTE }, {}, 'ok'],
  [{ issuedAt: NOW + 6 * MINUTE }, {}, 'certificate not yet valid'],
  [{ issuedAt: NOW - 60 * MINUTE, expiresAt: NOW - 4 * MINUTE }, {}, 'ok'],
  [{ issuedAt: NOW - 60 * MINUTE, expiresAt: NOW - 6 * MINUTE }, {}, 'certificate expired'],
  [{ kind: 'host', kid: 'gone' }, { kind: 'remote' }, 'certificate is not for a remote'],
  [{}, { accountId: 'other' }, 'certificate is for another account'],
  [{ kid: 'gone' }, {}, 'unknown issuing key'],
])('a certificate with %j, expected to be %j: %s', async (given, expected, answer) => {
  expect(await check(given, expected)).toBe(answer)
})

test('only what the account signed for that purpose counts', async () => {
  expect(await check({}, {}, 'device-revocation')).toBe('certificate signature invalid')
  const body = { ...BODY, type: 'device_revoked', revokedAt: NOW }
  const sig = await signValue(ca.privateKey, 'device-revocation', body)
  expect(await verifyRevocation({ body, sig }, keys)).toEqual(body)
  expect(await verifyRevocation({ body: { ...body, revokedAt: NOW + 1 }, sig }, keys)).toBeUndefined()
  expect(await verifyRevocation({ body: { ...body, type: 'other' }, sig }, keys)).toBeUndefined()
  expect(await verifyRevocation(null, keys)).toBeUndefined()
})

test('people compare a key by a short text', async () => {
  expect(await keyFingerprint(KEY)).toBe('ZMH6-RFHI-VXDS')
})
