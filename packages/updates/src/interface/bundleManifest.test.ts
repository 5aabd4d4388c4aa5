import { expect, test } from 'vitest'
import { createSigningKey, signManifest } from '../publishing/SigningKey.ts'
import { isBuildNumber, isSafeUiPath, verifyUiBundleManifest } from './bundleManifest.ts'

const key = await createSigningKey('maker')
const file = (path: string, size = 1) => ({ path, size, sha256: 'a'.repeat(64) })
const files = [file('index.html'), file('indicator.html')]
const base = 'https://host.example/ui/202612300930/'
const bundle = {
  v: 1,
  product: 'velmora-desktop-ui',
  channel: 'stable',
  build: 202612300930,
  bridge: 4,
  publishedAt: '2026-12-30T09:30:00.5Z',
  base,
  files,
}
const expected = { channel: 'stable', keys: [key], allowedHosts: ['host.example'] } as const

test('takes only paths that every system keeps inside the folder', () => {
  const safe = ['assets/logo.svg', 'fonts/x.woff2', 'index.html', 'a-1_@+.b/c.JS']
  const unsafe = ['../x.svg', 'a//b.png', '/index.html', 'logo.SVG?v=1', 'README', '.png', 'x.exe', 'dir/.']
  expect(safe.filter(path => !isSafeUiPath(path))).toEqual([])
  expect([...unsafe, 'a\\b.js', 'c:x.js', 'a./b.js', `${'a'.repeat(198)}.js`].filter(isSafeUiPath)).toEqual(
    [],
  )
})

test('a build’s number is the time when it was built', () => {
  const numbers = [202612312359, 201912312359, 202613010000, 202612302400, 20261230093, 0]
  expect(numbers.map(isBuildNumber)).toEqual([true, false, false, false, false, false])
})

const FILES = 'lists files this app will not accept'
const HOST = 'points at a host this app does not trust'

test.each([
  [{}, null],
  [{ later: true }, null],
  [{ product: 'velmora-desktop' }, 'is for another product'],
  [{ channel: 'beta' }, 'is for the beta channel, not stable'],
  [{ build: 12 }, 'has no valid build number'],
  [{ bridge: 0 }, 'names no valid bridge version'],
  [{ publishedAt: '2026-02-30T00:00:00Z' }, 'is malformed'],
  [{ base: base.slice(0, -1) }, HOST],
  [{ base: base.replace('host', 'other') }, HOST],
  [{ files: [...files, file('Index.html')] }, FILES],
  [{ files: [file('index.html')] }, FILES],
  [{ files: [...files, file('a.js', 40 * 2 ** 20)] }, FILES],
])('judges a signed interface with %j', async (change, problem) => {
  const signed = await signManifest('ui-bundle', { ...bundle, ...change }, key)
  // What a later version adds is no part of what is signed.
  const manifest =
    'later' in change ? { ...signed, sig: (await signManifest('ui-bundle', bundle, key)).sig } : signed
  const verdict = await verifyUiBundleManifest(manifest, expected)
  expect(verdict).toEqual(
    problem ? { ok: false, reason: `The interface update ${problem}.` } : { ok: true, body: bundle },
  )
})

test('refuses an interface that no trusted key has signed as one', async () => {
  const wrong = { ok: false, reason: 'The interface update signature does not match.' }
  const signed = await signManifest('ui-bundle', bundle, key)
  expect(await verifyUiBundleManifest({ ...signed, body: { ...bundle, bridge: 3 } }, expected)).toEqual(wrong)
  expect(await verifyUiBundleManifest(await signManifest('release-manifest', bundle, key), expected)).toEqual(
    wrong,
  )
  expect(await verifyUiBundleManifest({ ...signed, kid: 'x' }, expected)).toMatchObject({
    reason: 'The interface update is signed with a key this app does not trust.',
  })
  const broken = { ...expected, keys: [{ kid: 'maker', publicKey: 'A'.repeat(42) }] }
  expect(await verifyUiBundleManifest(signed, broken)).toMatchObject({ ok: false })
})
