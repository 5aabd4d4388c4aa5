import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, onTestFinished, test, vi } from 'vitest'
import { DOWNLOAD_ORIGIN } from '../downloadHost.ts'
import { startReleaseHost } from '../testing/index.ts'
import type { Channel } from '../types.ts'
import { LiveUi, type LiveUiOptions } from './LiveUi.ts'

const SHIPPED = 202601010000
const [FIRST, SECOND, THIRD, FOURTH] = [202602010000, 202603010000, 202604010000, 202605010000]

/** The pages of one build. */
function pages(build: number, bridge = 4): string {
  const folder = temporaryFolder()
  mkdirSync(join(folder, 'assets'))
  writeFileSync(join(folder, 'index.html'), `<p>${build}</p>`)
  writeFileSync(join(folder, 'indicator.html'), '')
  writeFileSync(join(folder, 'assets/app.js'), `start(${build})`)
  writeFileSync(join(folder, 'ui-build.json'), JSON.stringify({ build, bridge }))
  return folder
}

async function openLiveUi(options: Partial<LiveUiOptions> = {}) {
  const host = await startReleaseHost()
  onTestFinished(() => host.close())
  const window = { visible: true, unsaved: false, reloads: 0 }
  const changed = vi.fn()
  const storeDir = join(temporaryFolder(), 'ui')
  const all: LiveUiOptions = {
    bundledDir: pages(SHIPPED),
    storeDir,
    channelBase: `${DOWNLOAD_ORIGIN}/ui/channels`,
    allowedHosts: [new URL(DOWNLOAD_ORIGIN).host],
    keys: [host.key],
    channel: (): Channel => 'stable',
    fetch: (url, signal) => host.fetch(url, { signal }),
    log: { info() {}, warn() {}, error() {} },
    automatic: false,
    devOrigin: null,
    bridge: 4,
    watchdogMs: 50,
    ...options,
  }
  const start = (changes: Partial<LiveUiOptions> = {}) => {
    const live = new LiveUi({ ...all, ...changes })
    live.init()
    live.attach({
      changed,
      reloadWindow() {
        window.reloads++
        live.loading()
      },
      windowVisible: () => window.visible,
      hasUnsaved: async () => window.unsaved,
    })
    onTestFinished(() => live.stop())
    return live
  }
  const publish = (build: number, bridge?: number, channel?: Channel) =>
    host.interface(pages(build, bridge), channel)
  return { host, window, changed, storeDir, start, publish }
}

const served = (live: LiveUi) => readFileSync(join(live.root(), 'index.html'), 'utf8')

test('a newer build waits for the user, and is there again at the next start', async () => {
  const { start, publish, changed, window, host } = await openLiveUi()
  const live = start()
  expect(await live.check()).toEqual({
    kind: 'none',
    reason: 'No interface is published on the stable channel.',
  })
  await publish(FIRST)
  const [one, other] = await Promise.all([live.check(), live.check()])
  expect([one, other]).toEqual([{ kind: 'installed', build: FIRST, applied: false }, one])
  expect(host.files.requests.filter(({ path }) => path.endsWith('app.js'))).toHaveLength(1)
  expect(changed).toHaveBeenLastCalledWith({ build: SHIPPED, bridge: 4, source: 'bundled', pending: FIRST })
  expect(served(live)).toContain(SHIPPED)

  expect(live.activatePending()).toBe(true)
  live.loading()
  live.ready()
  await new Promise(resolve => setTimeout(resolve, 80))
  expect(served(live)).toContain(FIRST)
  expect(live.status()).toEqual({ build: FIRST, bridge: 4, source: 'downloaded', pending: null })
  expect(await live.check()).toEqual({ kind: 'none', reason: `Build ${FIRST} is the newest.` })
  expect(served(start())).toContain(FIRST)
  expect(served(start({ channel: () => 'beta' }))).toContain(SHIPPED)
  expect(served(start({ bridge: 3 }))).toContain(SHIPPED)
  expect(served(start())).toContain(FIRST)
  expect(window.reloads).toBe(0)
})

test('a hidden window is renewed at once, unless something typed would be lost', async () => {
  const { start, publish, window } = await openLiveUi()
  const live = start()
  Object.assign(window, { visible: false, unsaved: true })
  await publish(FIRST)
  expect(await live.check()).toMatchObject({ applied: false })
  window.unsaved = false
  await publish(SECOND)
  expect(await live.check()).toMatchObject({ build: SECOND, applied: true })
  expect(window.reloads).toBe(1)
  expect(served(live)).toContain(SECOND)
})

test('a build that doesn’t start, or whose page dies, is never used again', async () => {
  const { start, publish, window, storeDir } = await openLiveUi()
  const live = start()
  await publish(FIRST)
  await live.check()
  live.activatePending()
  live.loading()
  await expect.poll(() => window.reloads).toBe(1)
  expect(served(live)).toContain(SHIPPED)
  expect(await live.check()).toEqual({ kind: 'none', reason: `Build ${FIRST} failed here before.` })

  await publish(SECOND)
  await live.check()
  live.activatePending()
  expect(live.failed('the renderer exited (crashed)')).toBe(true)
  expect(live.failed('the renderer exited (crashed)')).toBe(false)
  expect(readdirSync(storeDir)).toEqual(['state.json'])
  expect(await start().check()).toEqual({ kind: 'none', reason: `Build ${SECOND} failed here before.` })
})

test('a build that changed on disk gives way to the one before it', async () => {
  const { start, publish, storeDir } = await openLiveUi()
  const live = start()
  // Left by a download that ended with the process.
  mkdirSync(join(storeDir, `.partial-${FIRST}-0a1b2c3d`), { recursive: true })
  for (const build of [FIRST, SECOND, THIRD, FOURTH]) {
    await publish(build)
    await live.check()
  }
  expect(readdirSync(storeDir)).toEqual([String(THIRD), String(FOURTH)])
  writeFileSync(join(storeDir, String(FOURTH), 'files/assets/app.js'), `start(${FIRST})`)
  expect(live.activatePending()).toBe(false)
  expect(readdirSync(storeDir)).toEqual([String(THIRD)])
  expect(served(start())).toContain(THIRD)
})

test('a failed download, or a build for a newer application, leaves everything as it was', async () => {
  const { start, publish, storeDir, host } = await openLiveUi()
  const live = start()
  await publish(FIRST)
  host.files.add(`/ui/${FIRST}/assets/app.js`, Buffer.from('start(666666666666)'))
  expect(await live.check()).toEqual({
    kind: 'error',
    message: 'assets/app.js does not match its signed checksum.',
  })
  expect(readdirSync(storeDir)).toEqual([])
  await publish(SECOND, 5)
  expect(await live.check()).toEqual({
    kind: 'none',
    reason: `Build ${SECOND} needs a newer Velmora (bridge 5).`,
  })
  await publish(THIRD, 4, 'beta')
  host.files.misbehave((_, response) => response.writeHead(503).end())
  expect(await live.check()).toEqual({ kind: 'error', message: 'The download host answered 503.' })
  expect(live.status()).toMatchObject({ build: SHIPPED, pending: null })
})
