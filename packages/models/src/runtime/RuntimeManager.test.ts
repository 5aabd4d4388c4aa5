import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import { sampleCatalog } from '../testing/catalog.ts'
import { type FileHost, startFileHost } from '../testing/fileHost.ts'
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
  // The next release of Velmora brings a newer llama.cpp.
  expect((await open([cuda], 'b12000')).active()).toBeUndefined()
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
