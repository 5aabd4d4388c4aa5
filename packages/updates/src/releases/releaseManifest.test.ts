import { expect, test } from 'vitest'
import { createSigningKey, signManifest } from '../publishing/SigningKey.ts'
import { decideUpdate } from './decideUpdate.ts'
import { verifyReleaseManifest } from './releaseManifest.ts'
import { compareVersions } from './versions.ts'

const key = await createSigningKey('maker')
const artifact = { url: 'https://host.example/a.exe', sha256: 'a'.repeat(64), size: 2 ** 20 }
const build = {
  version: '1.2.0',
  publishedAt: '2026-02-28T00:00:00Z',
  notes: ['New.'],
  platforms: { 'win32-x64': artifact },
}
const release = {
  v: 1,
  product: 'velmora-desktop',
  channel: 'stable',
  ...build,
  minimumFrom: '1.0.0',
  nodeProtocol: 1,
  rollback: { ...build, version: '1.1.9' },
}
const expected = { channel: 'stable', keys: [key], allowedHosts: ['host.example'] } as const

test('orders versions by their numbers, and a finished one after its trials', () => {
  const order = [
    '0.9.10',
    '1.0.0-1',
    '1.0.0-a',
    '1.0.0-a.1',
    '1.0.0-b.2',
    '1.0.0-b.11',
    '1.0.0-rc.1',
    '1.0.0',
    '1.0.10',
  ]
  expect([...order].reverse().sort(compareVersions)).toEqual(order)
  expect(compareVersions('1.0.0-b.02', '1.0.0-b.2')).toBe(0)
  expect(() => compareVersions('1.0.0', 'v1.0')).toThrow('not a version: v1.0')
})

test('takes a signed release, without the fields of later versions', async () => {
  const { body, ...signature } = await signManifest('release-manifest', release, key)
  const later = { ...body, mirror: 'https://elsewhere.example' }
  expect(await verifyReleaseManifest({ body: later, ...signature }, expected)).toEqual({
    ok: true,
    body: release,
  })
})

const offering = (change: object) => ({ platforms: { 'win32-x64': { ...artifact, ...change } } })
const MALFORMED = 'The update information is malformed.'

test.each([
  [{ product: 'other' }, 'The update information is for another product.'],
  [{ channel: 'beta' }, 'The update information is for the beta channel, not stable.'],
  [{ channel: { toString: 1 } }, MALFORMED],
  [{ publishedAt: '2026-02-30T00:00:00Z' }, MALFORMED],
  [{ notes: [''] }, MALFORMED],
  [{ platforms: {} }, MALFORMED],
  [offering({ url: 'https://host.example:444/a.exe' }), MALFORMED],
  [offering({ url: 'http://host.example/a.exe' }), MALFORMED],
  [offering({ url: 'https://host.example/a.exe?' }), MALFORMED],
  [offering({ url: 'https://host.example/a.zip' }), MALFORMED],
  [offering({ size: 2 ** 20 - 1 }), MALFORMED],
  [{ rollback: undefined }, 'The rollback entry is malformed.'],
  [{ rollback: build }, 'The rollback entry is not an older version.'],
  [{ version: '2.0.0-beta.1' }, 'A prerelease cannot be on the stable channel.'],
])('refuses a signed release with %j', async (change, reason) => {
  const manifest = await signManifest('release-manifest', { ...release, ...change }, key)
  expect(await verifyReleaseManifest(manifest, expected)).toEqual({ ok: false, reason })
})

test('refuses what no trusted key has signed as a release', async () => {
  const reasonOf = async (manifest: unknown) => {
    const check = await verifyReleaseManifest(manifest, expected)
    return check.ok || check.reason
  }
  const signed = await signManifest('release-manifest', release, key)
  const wrong = 'The update signature does not match.'
  expect(await reasonOf({ ...signed, body: { ...release, version: '1.3.0' } })).toBe(wrong)
  expect(await reasonOf({ ...signed, sig: 'x' })).toBe(wrong)
  expect(await reasonOf(await signManifest('ui-bundle', release, key))).toBe(wrong)
  expect(
    await reasonOf(await signManifest('release-manifest', release, await createSigningKey('maker'))),
  ).toBe(wrong)
  expect(await reasonOf({ ...signed, kid: 'other' })).toBe(
    'The update is signed with a key this app does not trust.',
  )
  expect(await reasonOf({ body: release })).toBe('The update information is not signed.')
  expect(await reasonOf('<html>')).toBe('The update information is not readable.')
})

test('offers only what is newer, and says when it has to be installed afresh', async () => {
  const check = await verifyReleaseManifest(await signManifest('release-manifest', release, key), expected)
  if (!check.ok) throw new Error(check.reason)
  const decide = (installed: string) => decideUpdate(check.body, installed)
  expect(decide('1.2.0')).toEqual({ kind: 'none', reason: 'Velmora 1.2.0 is up to date.' })
  expect(decide('1.1.0')).toMatchObject({ kind: 'update', artifact })
  expect(decide('0.9.0')).toMatchObject({
    kind: 'reinstall',
    reason: 'Velmora 1.2.0 needs a fresh install from 0.9.0; your data is kept.',
  })
  expect(decideUpdate(check.body, '1.1.0', 'darwin-arm64')).toMatchObject({ kind: 'none' })
})
