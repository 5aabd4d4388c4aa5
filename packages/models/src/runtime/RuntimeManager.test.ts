import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type FileHost, startFileHost } from '@velmora/download/testing'
import { temporaryFolder } from '@velmora/ground/testing'
import { beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import { sampleCatalog } from '../testing/catalog.ts'
import { RTX_4060, sampleHardware } from '../testing/hardware.ts'
import { archiveOf, serverArchive } from '../testing/runtimeArchive.ts'
import type { Backend, RuntimeAsset, RuntimeBuild } from '../types/index.ts'
import { parseDevices, parseVersion } from './checkServer.ts'
import { RuntimeManager } from './RuntimeManager.ts'

const hardware = sampleHardware({ gpus: [RTX_4060] })
let host: FileHost
let root: string

beforeEach(async () => {
  host = await startFileHost()
  onTestFinished(() => host.close())
  root = temporaryFolder()
})

function buildOf(backend: Backend, ...assets: readonly RuntimeAsset[]): RuntimeBuild {
  return { id: `win-x64-${backend}`, os: 'windows', arch: 'x64', backend, assets, supportedByVelmora: true }
}
function open(builds: readonly RuntimeBuild[], build = 'b11960') {
  return RuntimeManager.open({ root, release: sampleCatalog([], { builds, build }).runtime })
}
const CARD = 'CUDA0: NVIDIA GeForce RTX 4060 (8188 MiB, 7000 MiB free)'

test('A build is installed once it proved that it runs, with all its libraries', async () => {
  const cuda = buildOf(
    'cuda',
    serverArchive(host, 'server.tar.gz', { devices: [CARD] }),
    archiveOf(host, 'libraries.tar.gz', { 'cudart.so': 'new', 'build.json': 'would replace the server’s' }),
  )
  const manager = await open([cuda])
  expect(manager.select(hardware)).toMatchObject({ build: cuda })
  const runtime = await manager.install(cuda)
  await manager.setActive(runtime.id)
  expect(runtime).toMatchObject({ version: '0.8.0 (build 11960, commit 1a2b3c4d)', devices: [CARD] })
  expect(readFileSync(join(runtime.dir, 'cudart.so'), 'utf8')).toBe('new')
  expect(readFileSync(join(runtime.dir, 'build.json'), 'utf8')).toContain(CARD)
  expect(readdirSync(join(root, 'runtimes/llama.cpp'))).toEqual(['b11960-cuda'])
  expect(readdirSync(join(root, 'runtimes/downloads'))).toEqual([])

  expect((await open([cuda])).active()).toEqual(runtime)
  // The next release of Velmora brings a newer llama.cpp; until that is here, this one serves.
  const next = await open([cuda], 'b12000')
  expect([next.active(), next.isCurrent(runtime), next.installedFor(cuda)]).toEqual([
    runtime,
    false,
    undefined,
  ])
  await next.recordFailure('cuda', 'too old', runtime.build)
  expect([next.hasFailed(runtime), next.failures()]).toEqual([true, []])
  rmSync(runtime.serverPath)
  expect((await open([cuda])).list()).toEqual([])
})

describe('A build that doesn’t work', () => {
  test.for<[string, Backend, Parameters<typeof serverArchive>[2], string]>([
    ['is of another release', 'cpu', { build: 99 }, 'llama-server reports build 99, expected b11960'],
    [
      'sees no card',
      'cuda',
      { devices: ['Vulkan0: Intel'] },
      'the cuda build found no CUDA device (it saw: Vulkan0: Intel)',
    ],
  ])('because it %s leaves only its archive', async ([, backend, about, reason]) => {
    const build = buildOf(backend, serverArchive(host, 'server.tar.gz', about))
    const manager = await open([build])
    await expect(manager.install(build)).rejects.toMatchObject({ code: 'check_failed', message: reason })
    expect(readdirSync(join(root, 'runtimes/llama.cpp'))).toEqual([])
    expect(readdirSync(join(root, 'runtimes/downloads'))).toEqual(['server.tar.gz'])
  })

  test('because the system lacks a library names it', async () => {
    const words = 'error while loading shared libraries: libgomp.so.1: cannot open shared object file'
    const script = `#!/bin/sh\necho "llama-server: ${words}" >&2\nexit 127\n`
    const build = buildOf('cpu', archiveOf(host, 'server.tar.gz', { 'llama-server': script }))
    await expect((await open([build])).install(build)).rejects.toThrow(
      'did not run (this system lacks libgomp.so.1: install it, then try again)',
    )
  })

  test('because its archive is something else says so', async () => {
    const build = buildOf('cpu', archiveOf(host, 'server.tar.gz', { 'readme.txt': '' }))
    await expect((await open([build])).install(build)).rejects.toThrow('server.tar.gz has no llama-server.')
  })

  test('isn’t chosen again until the user wants it', async () => {
    const [cuda, vulkan] = [buildOf('cuda'), buildOf('vulkan')]
    const manager = await open([cuda, vulkan])
    await manager.recordFailure('cuda', 'first')
    await manager.recordFailure('cuda', 'no memory')
    expect(manager.failures()).toHaveLength(1)
    const { build, reason } = (await open([cuda, vulkan])).select(hardware)
    expect(build).toBe(vulkan)
    expect(reason).toMatch(/using the Vulkan build\. \(cuda failed: no memory\)$/)
    await manager.clearFailures()
    expect(manager.select(hardware).build).toBe(cuda)
  })
})

describe('The best build that runs here is made the one in use', () => {
  type Wish = NonNullable<Parameters<RuntimeManager['ensure']>[1]>
  const works = { devices: ['CUDA0: a', 'Vulkan0: a'] }
  const fails = { build: 99 }

  test.for<
    [string, Readonly<Record<string, object>>, Wish, { active?: string; tried: string[]; error?: string }]
  >([
    ['the fastest', { cuda: works, vulkan: works }, {}, { active: 'cuda', tried: [] }],
    [
      'the requested one',
      { cuda: works, vulkan: works },
      { backend: 'vulkan' },
      { active: 'vulkan', tried: [] },
    ],
    [
      'the next after one that fails',
      { cuda: fails, vulkan: works },
      {},
      { active: 'vulkan', tried: ['cuda'] },
    ],
    [
      'none faster than the requested one, although that fails',
      { cuda: works, vulkan: fails, cpu: works },
      { backend: 'vulkan' },
      { active: 'cpu', tried: ['vulkan'] },
    ],
    [
      'no other one if not wanted',
      { cuda: fails, vulkan: works },
      { fallBack: false },
      { tried: [], error: 'llama-server reports build 99, expected b11960' },
    ],
    [
      'none when all fail',
      { cuda: fails, vulkan: fails, cpu: fails },
      {},
      { tried: ['cuda', 'vulkan', 'cpu'], error: 'None of the llama.cpp builds started on this computer.' },
    ],
    [
      'none when there is no requested one',
      { cuda: works },
      { backend: 'metal' },
      { tried: [], error: 'No metal build of llama.cpp b11960 for windows x64.' },
    ],
  ])('%s', async ([, servers, wish, { active, tried, error }]) => {
    const builds = (['cuda', 'vulkan', 'cpu'] as const).flatMap(backend => {
      const about = servers[backend]
      return about ? [buildOf(backend, serverArchive(host, `${backend}.tar.gz`, about))] : []
    })
    const manager = await open(builds)
    const fallbacks: string[] = []
    const ensured = manager.ensure(hardware, { ...wish, onFallback: backend => fallbacks.push(backend) })
    if (error) await expect(ensured).rejects.toThrow(error)
    else expect(await ensured).toEqual(manager.active())
    expect(manager.active()?.backend).toBe(active)
    expect(fallbacks).toEqual(tried)
  })

  test('but a failed download says nothing of the build', async () => {
    const missing = { name: 'cuda.tar.gz', url: `${host.origin}/gone`, sizeBytes: 9, sha256: 'ab'.repeat(32) }
    const manager = await open([buildOf('cuda', missing), buildOf('cpu', serverArchive(host, 'cpu.tar.gz'))])
    await expect(manager.ensure(hardware)).rejects.toMatchObject({ code: 'http_404' })
    expect(manager.failures()).toEqual([])
  })
})

test('Any build but the one in use can be removed', async () => {
  const manager = await open([
    buildOf('cuda', serverArchive(host, 'cuda.tar.gz', { devices: [CARD] })),
    buildOf('cpu', serverArchive(host, 'cpu.tar.gz')),
  ])
  const cuda = await manager.ensure(hardware)
  const cpu = await manager.ensure(hardware, { backend: 'cpu' })
  await expect(manager.remove(cpu.id)).rejects.toMatchObject({ code: 'in_use' })
  await expect(manager.remove('b1-cpu')).rejects.toThrow('Runtime b1-cpu is not installed.')
  await manager.remove(cuda.id)
  expect(manager.list()).toEqual([cpu])
  expect(readdirSync(join(root, 'runtimes/llama.cpp'))).toEqual([cpu.id])
})

test('A damaged note of what is installed is an empty one', async () => {
  await open([])
  writeFileSync(join(root, 'runtimes/state.json'), '{"v":2}')
  const manager = await open([])
  expect(manager.list()).toEqual([])
  await manager.clearFailures()
  expect(existsSync(join(root, 'runtimes/state.json'))).toBe(true)
})

test('Both forms of the version are read, and devices told from other lines', () => {
  expect(parseVersion('version: 5432 (AB12cd)')).toEqual({
    build: '5432',
    version: 'build 5432 (commit AB12cd)',
  })
  expect(parseVersion('loading…')).toBeUndefined()
  expect(parseDevices('Available devices:\n  CUDA0: a\nDevice 0: b\n  MTL0 : c')).toEqual([
    'CUDA0: a',
    'MTL0 : c',
  ])
})
