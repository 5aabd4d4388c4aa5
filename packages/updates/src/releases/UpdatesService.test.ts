import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Json } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, onTestFinished, test, vi } from 'vitest'
import { DOWNLOAD_ORIGIN } from '../downloadHost.ts'
import { startReleaseHost } from '../testing/index.ts'
import type { UpdateStatus } from '../types.ts'
import { type UpdatesOptions, UpdatesService } from './UpdatesService.ts'

async function openService(options: Partial<UpdatesOptions> = {}) {
  const host = await startReleaseHost()
  onTestFinished(() => host.close())
  const settings = new Map<string, Json>()
  const lines: string[] = []
  const log = (line: string) => void lines.push(line)
  const quit = vi.fn()
  const changed = vi.fn((_status: UpdateStatus) => {})
  const dir = temporaryFolder()
  const updates = new UpdatesService({
    dir,
    settings: {
      getSetting: key => settings.get(key),
      setSetting: (key, value) => void settings.set(key, value),
    },
    log: { info: log, warn: log, error: log },
    version: '0.1.0',
    packaged: true,
    automatic: true,
    platform: 'win32-x64',
    appBundle: undefined,
    origin: DOWNLOAD_ORIGIN,
    keys: [host.key],
    site: 'velmora.example',
    fetch: host.fetch,
    quit,
    changed,
    ...options,
  })
  onTestFinished(() => updates.stop())
  return { updates, host, dir, lines, quit, changed }
}

const INSTALLER = Buffer.alloc(2 ** 20)

test('an installed build finds and fetches a release by itself, and installs it only when asked', async () => {
  const { updates, host, dir, quit, changed } = await openService()
  await host.release('0.0.9', INSTALLER)
  await host.release('0.2.0', INSTALLER)
  writeFileSync(join(dir, 'pending.json'), JSON.stringify({ from: '0.0.9', to: '0.1.0', installer: '' }))
  await updates.start()
  expect(changed).toHaveBeenCalledWith(
    expect.objectContaining({ notice: { kind: 'updated', from: '0.0.9', to: '0.1.0' } }),
  )
  await vi.waitFor(() => expect(updates.status().state).toMatchObject({ phase: 'ready', version: '0.2.0' }), {
    timeout: 10_000,
  })
  expect(updates.status()).toMatchObject({
    canInstall: true,
    rollback: { version: '0.0.9', size: INSTALLER.length },
    lastCheckedAt: expect.any(String),
  })
  expect(updates.dismissNotice().notice).toBeNull()
  // What was published is no program, so the system refuses to start it.
  expect((await updates.install()).state).toMatchObject({
    phase: 'error',
    message: expect.stringContaining('The installer could not start'),
  })
  expect(quit).not.toHaveBeenCalled()
  expect(readdirSync(dir)).toEqual(['0.2.0'])
})

test('a development build looks only when asked, and installs nothing', async () => {
  const { updates, lines, host } = await openService({
    packaged: false,
    automatic: false,
    platform: undefined,
  })
  await updates.start()
  expect(lines).toEqual([
    'updates: automatic checks are off (development build); Settings → Updates checks on request',
  ])
  await host.release('0.2.0', INSTALLER)
  expect(await updates.check()).toMatchObject({ state: { phase: 'available' }, canInstall: false })
  await expect(updates.install()).rejects.toThrow('A development build does not install updates.')
})

test('an installed Velmora for which no releases are built doesn’t say that it looks for them', async () => {
  const { updates, lines } = await openService({ platform: undefined })
  await updates.start()
  expect(lines).toEqual([expect.stringMatching('no Velmora build for .*; checks are off')])
  expect(updates.status()).toMatchObject({ automatic: false, canInstall: false })
})

test('a channel without a release is no failure, but a host that can’t be reached is', async () => {
  const { updates, host } = await openService()
  updates.setChannel('beta')
  const message = 'No release is published on the beta channel yet, so 0.1.0 is the newest.'
  const none = await updates.check()
  expect(none).toMatchObject({ state: { phase: 'up_to_date', message }, lastCheckedAt: null })
  expect(updates.setChannel('stable').state).toEqual(none.state)
  host.files.misbehave((_, response) => response.writeHead(500).end())
  expect((await updates.check()).state).toMatchObject({ phase: 'error', retryable: true })
})

test('the next start says that an installation did not work', async () => {
  const { updates, dir } = await openService({ automatic: false })
  const installer = join(dir, '0.2.0', 'setup.exe')
  mkdirSync(join(dir, '0.2.0'))
  writeFileSync(installer, '')
  writeFileSync(join(dir, 'pending.json'), JSON.stringify({ from: '0.1.0', to: '0.2.0', installer }))
  await updates.start()
  expect(updates.status()).toMatchObject({
    notice: { kind: 'not_installed', from: '0.1.0', to: '0.2.0', canRetry: true },
    state: { message: expect.stringContaining('did not install. Velmora 0.1.0 is unchanged.') },
  })
})
