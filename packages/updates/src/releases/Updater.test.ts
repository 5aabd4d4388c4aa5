import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { Downloader } from '@velmora/download'
import { Deferred } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, onTestFinished, test, vi } from 'vitest'
import { DOWNLOAD_ORIGIN } from '../downloadHost.ts'
import { startReleaseHost } from '../testing/index.ts'
import { Updater, type UpdaterOptions } from './Updater.ts'

const INSTALLER = Buffer.alloc(3 * 2 ** 20, 'velmora')

/** An installed Velmora 0.1.0, and the host with 0.1.0 and 0.2.0. */
async function openUpdater(options: Partial<UpdaterOptions> = {}, downloads = {}) {
  const host = await startReleaseHost()
  onTestFinished(() => host.close())
  await host.release('0.0.9', INSTALLER.subarray(1))
  await host.release('0.2.0', INSTALLER)
  const downloader = new Downloader({ fetch: host.fetch, retries: 0, ...downloads })
  const dir = temporaryFolder()
  const spawn = vi.fn(async (_program: string, _args: readonly string[]) => {})
  const quit = vi.fn()
  const all: UpdaterOptions = {
    currentVersion: '0.1.0',
    platform: 'win32-x64',
    appBundle: undefined,
    dir,
    channel: () => 'stable',
    channelBase: `${DOWNLOAD_ORIGIN}/channels`,
    keys: [host.key],
    allowedHosts: [new URL(DOWNLOAD_ORIGIN).host],
    site: 'velmora.example',
    fetchJson: async (address, signal) => (await host.fetch(address, { signal })).json(),
    download: ({ onProgress, ...request }) =>
      downloader.download({ ...request, onProgress: ({ bytes, total }) => onProgress(bytes, total) }),
    spawn,
    quit,
    onState: () => {},
    ...options,
  }
  const restarted = (currentVersion: string) => new Updater({ ...all, currentVersion })
  return { updater: new Updater(all), host, dir, spawn, quit, restarted }
}

test('fetches the newest version, starts its installer, and tells at the next start how that went', async () => {
  const { updater, dir, spawn, quit, restarted } = await openUpdater()
  expect(await updater.download('offered')).toMatchObject({
    message: expect.stringContaining('Check again first'),
  })
  expect(await updater.check()).toMatchObject({
    phase: 'available',
    build: { version: '0.2.0' },
    reinstall: null,
  })
  const ready = await updater.download('offered')
  const installer = join(dir, '0.2.0', 'Velmora-Setup-0.2.0.exe')
  expect(ready).toMatchObject({ phase: 'ready', installer })
  await Promise.all([updater.install(), updater.install()])
  expect(spawn.mock.calls).toEqual([[installer, ['/S', '--force-run']]])
  expect(quit).toHaveBeenCalledOnce()

  mkdirSync(join(dir, '0.0.1'))
  const failed = restarted('0.1.0')
  expect(await failed.startup()).toEqual({ kind: 'not_installed', from: '0.1.0', to: '0.2.0', installer })
  expect(failed.current).toMatchObject({ phase: 'error', retryable: true })
  expect(readdirSync(dir)).toEqual(['0.2.0'])
  await failed.check()
  await failed.download('offered')
  await failed.install()
  expect(await restarted('0.2.0').startup()).toEqual({ kind: 'updated', from: '0.1.0', to: '0.2.0' })
  expect(readdirSync(dir)).toEqual([])
  expect(await restarted('0.2.0').startup()).toEqual({ kind: 'none' })
})

test('goes back to the version before', async () => {
  const { updater, host } = await openUpdater({ currentVersion: '0.2.0' })
  expect(await updater.download('rollback')).toMatchObject({
    message: 'No earlier version is available to go back to.',
  })
  expect(await updater.check()).toMatchObject({ phase: 'up_to_date' })
  expect(await updater.download('rollback')).toMatchObject({ phase: 'ready', build: { version: '0.0.9' } })
  expect(host.files.requests.at(-1)?.path).toBe('/releases/0.0.9/Velmora-Setup-0.0.9.exe')
})

test('goes on with a download that was cut, and takes no other file in its place', async () => {
  const { updater, host } = await openUpdater()
  const half = INSTALLER.length / 2
  await updater.check()
  host.files.misbehave((_, response) => {
    response.writeHead(200, { 'content-length': INSTALLER.length })
    response.write(INSTALLER.subarray(0, half), () => response.destroy())
  })
  expect(await updater.download('offered')).toEqual({
    phase: 'error',
    message: 'The download stopped. Try again; it continues where it left off.',
    retryable: true,
  })
  await updater.check()
  const other = Buffer.alloc(INSTALLER.length)
  host.files.misbehave((_, response) => response.writeHead(200).end(other))
  expect(await updater.download('offered')).toMatchObject({
    message: expect.stringContaining('did not match its signed checksum and was deleted'),
  })
  expect(host.files.requests.at(-1)?.range).toBe(`bytes=${half}-`)
  await updater.check()
  expect(await updater.download('offered')).toMatchObject({ phase: 'ready' })
})

test('says so when the disk is full', async () => {
  const { updater, dir } = await openUpdater({}, { statfs: async () => 2 ** 20 })
  await updater.check()
  expect(await updater.download('offered')).toMatchObject({
    message: 'There is not enough free disk space for the update.',
  })
  expect(readdirSync(join(dir, '0.2.0')).filter(name => name.endsWith('.exe'))).toEqual([])
})

test('a cancelled download goes back to the offer, with what the user was told about it', async () => {
  const { updater, host } = await openUpdater({ currentVersion: '0.0.5' })
  const offer = await updater.check()
  expect(offer).toMatchObject({ reinstall: expect.stringContaining('needs a fresh install from 0.0.5') })
  host.files.misbehave(() => updater.cancelDownload())
  expect(await updater.download('offered')).toEqual({ ...offer, checkedAt: expect.any(Number) })
})

test('what a check finds out is no news once a download has begun', async () => {
  const late = new Deferred<unknown>()
  const answers: Promise<unknown>[] = []
  const { updater, host } = await openUpdater({
    fetchJson: async (address, signal) => answers.shift() ?? (await host.fetch(address, { signal })).json(),
  })
  await updater.check()
  answers.push(late.promise)
  const checking = updater.check()
  await updater.download('rollback')
  late.resolve({})
  expect(await checking).toMatchObject({ phase: 'ready', build: { version: '0.0.9' } })
})

test('an update that is ready stays so while the host can’t be reached', async () => {
  const { updater, host } = await openUpdater()
  await updater.check()
  const ready = await updater.download('offered')
  host.files.misbehave((_, response) => response.destroy())
  expect(await updater.check()).toBe(ready)
})

test('a file that was changed meanwhile is never started', async () => {
  const { updater, spawn, quit } = await openUpdater()
  await updater.check()
  const ready = await updater.download('offered')
  const file = ready.phase === 'ready' ? ready.installer : ''
  writeFileSync(file, Buffer.alloc(INSTALLER.length))
  expect(await updater.install()).toMatchObject({ message: expect.stringContaining('changed on disk') })
  expect([existsSync(file), spawn.mock.calls, quit.mock.calls]).toEqual([false, [], []])
})

test('Velmora stays open when the installer can’t start', async () => {
  const { updater, quit, restarted } = await openUpdater({
    spawn: () => Promise.reject(new Error('spawn EACCES')),
  })
  await updater.check()
  await updater.download('offered')
  expect(await updater.install()).toEqual({
    phase: 'error',
    message: 'The installer could not start (spawn EACCES). Velmora 0.1.0 is unchanged. Try again.',
    retryable: true,
  })
  expect(quit).not.toHaveBeenCalled()
  expect(await restarted('0.1.0').startup()).toEqual({ kind: 'none' })
})

test('a Mac’s application is replaced by a script, where its folder is known', async () => {
  const lost = await openUpdater({ platform: 'darwin-arm64' })
  await lost.updater.check()
  await lost.updater.download('offered')
  expect(await lost.updater.install()).toMatchObject({
    message:
      'Velmora could not find its own app folder to update. Download the new version from velmora.example.',
    retryable: false,
  })
  const { updater, spawn } = await openUpdater({
    platform: 'darwin-arm64',
    appBundle: '/Applications/Velmora.app',
  })
  await updater.check()
  const ready = await updater.download('offered')
  const archive = ready.phase === 'ready' ? ready.installer : ''
  await updater.install()
  const script = join(dirname(archive), 'install.sh')
  expect(spawn.mock.calls).toEqual([
    ['/bin/sh', [script, String(process.pid), archive, '/Applications/Velmora.app']],
  ])
  expect(readFileSync(script, 'utf8')).toMatch(/^#!\/bin\/sh/)
})
