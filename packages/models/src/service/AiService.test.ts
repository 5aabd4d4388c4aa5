import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { openAiWorld } from '../testing/aiWorld.ts'
import { RTX_4060, sampleHardware } from '../testing/hardware.ts'
import type { ServerScript } from '../testing/standInServer.ts'
import type { AiStatus, CatalogVariant, GpuInfo, HardwareInfo } from '../types/index.ts'
import type { AiService } from './AiService.ts'

const WAIT = { timeout: 60_000, interval: 20 }
const Q = 'q8_0'
const ON_CPU = { models: ['tiny'], runtimes: ['cpu'] } as const

const taskIn = (ai: AiService, key = `model:tiny:${Q}`) => ai.status().tasks.find(task => task.key === key)
const variantOf = (status: AiStatus, id = 'tiny') => status.models.find(model => model.id === id)?.variants[0]

/** Writes into the model's file how the played server behaves with it from now on. */
function changeModel(dir: string, script: ServerScript): void {
  const [file = ''] = readdirSync(join(dir, 'models'))
  writeFileSync(join(dir, 'models', file), JSON.stringify(script))
}

/** Nothing but the date changes. */
function passTime(minutes: number): void {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + minutes * 60_000 })
  onTestFinished(() => void vi.useRealTimers())
}

test('From an empty computer to a model that answers, with every step shown', async () => {
  const { ai, news, settings } = await openAiWorld({
    models: { tiny: { answer: 'Good morning.' } },
    builds: [['cpu', {}]],
  })
  expect(ai.status()).toMatchObject({
    ready: false,
    hardware: null,
    runtime: null,
    server: { state: 'stopped' },
  })
  await expect(ai.planModelDownload('tiny', Q)).rejects.toThrow('The models folder is still opening.')
  await Promise.all([ai.start(), ai.start()])

  const plan = await ai.planModelDownload('tiny', Q)
  expect(plan).toMatchObject({ enoughDisk: true, runtime: { backend: 'cpu', assets: ['cpu.tar.gz'] } })
  expect(plan.totalBytes).toBe(plan.modelBytes + (plan.runtime?.bytes ?? 0))
  ai.startDownload(plan.token, false)
  expect(() => ai.startDownload(plan.token, false)).toThrow('This download confirmation has expired.')
  await vi.waitFor(() => expect(taskIn(ai)).toMatchObject({ phase: 'done', bytes: plan.totalBytes }), WAIT)
  const stages = news.flatMap(event => (event.type === 'status' ? (event.status.tasks[0]?.stage ?? []) : []))
  expect([...new Set(stages)]).toEqual(expect.arrayContaining(['checking', 'model']))

  // The first model starts by itself.
  await vi.waitFor(() => expect(ai.status().server.state).toBe('ready'), WAIT)
  expect(settings.get('ai.selected')).toEqual({ modelId: 'tiny', variantId: Q })
  expect(ai.status()).toMatchObject({
    server: { state: 'ready', context: 32_768, gpuLayers: 0, backend: 'cpu' },
    installed: [{ loaded: true, selected: true }],
  })
  expect(ai.localEndpoints()).toMatchObject([{ primary: true, endpoint: ai.agentEndpoint() }])
  expect(ai.helloInfo()).toMatchObject({ state: 'ready', models: [{ id: 'tiny', loaded: true }] })

  const { chatId } = ai.tryPrompt('Hello')
  const chat = () =>
    news.flatMap(event => (event.type === 'chat' && event.chat.id === chatId ? event.chat : []))
  await vi.waitFor(() => expect(chat().at(-1)).toMatchObject({ t: 'done', finish: 'stop' }), WAIT)
  expect(
    chat()
      .map(event => (event.t === 'delta' ? event.content : ''))
      .join(''),
  ).toBe('Good morning.')
})

describe('Downloads', () => {
  test('need the licence accepted, can be stopped, and go on where they were', async () => {
    const { ai, host, settings } = await openAiWorld({
      models: { tiny: {} },
      installed: { runtimes: ['cpu'] },
      about: () => ({
        license: {
          id: 'x1',
          name: 'License X',
          summary: '',
          restrictions: ['Not for large companies.'],
          requiresAcceptance: true,
          redistribution: '',
          url: '',
        },
      }),
    })
    await ai.start()
    const { token } = await ai.planModelDownload('tiny', Q)
    expect(() => ai.startDownload(token, false)).toThrow('Accept the License X first')
    host.misbehave(() => {})
    ai.startDownload(token, true)
    expect(settings.get('ai.acceptedLicenses')).toMatchObject([{ modelId: 'tiny', license: 'x1' }])
    const key = `model:tiny:${Q}`
    expect(() => ai.dismissDownload(key)).toThrow('Cancel the download first.')
    await vi.waitFor(() => expect(host.requests).toHaveLength(1), WAIT)
    ai.cancelDownload(key)
    await vi.waitFor(() => expect(taskIn(ai)?.phase).toBe('paused'), WAIT)
    ai.retryDownload(key)
    await vi.waitFor(() => expect(taskIn(ai)?.phase).toBe('done'), WAIT)
    await expect(ai.planModelDownload('tiny', Q)).rejects.toThrow('Model tiny Q8_0 is already installed.')
  })

  test('of a build that doesn’t work here lead to the next one', async () => {
    const { ai } = await openAiWorld({
      models: { tiny: {} },
      builds: [
        ['cuda', { devices: [] }],
        ['vulkan', { devices: ['Vulkan0: RTX'] }],
      ],
      deps: { detect: async () => sampleHardware({ gpus: [RTX_4060] }) },
    })
    await ai.start()
    ai.startDownload((await ai.planRuntimeInstall()).token, false)
    await vi.waitFor(() => expect(taskIn(ai, 'runtime')?.phase).toBe('error'), WAIT)
    expect(taskIn(ai, 'runtime')?.error).toMatchObject({
      code: 'runtime_check_failed',
      message: expect.stringMatching(/no CUDA device\. The vulkan build is next \(0 MB\)/),
    })
    expect((await ai.planRuntimeInstall()).runtime?.backend).toBe('vulkan')
    expect(ai.status().recommendation?.runtime.backend).toBe('vulkan')
    expect(await ai.retryRuntimeBuilds()).toMatchObject({
      recommendation: { runtime: { backend: 'cuda' } },
      runtime: { choice: { backend: 'cuda' }, failures: [] },
    })
  })
})

describe('Too little memory', () => {
  test('shortens the conversation until there is memory again', async () => {
    const { ai, dir, servers } = await openAiWorld({
      models: { tiny: { maxContext: 4096 } },
      installed: ON_CPU,
      deps: { lookSeconds: 0.02 },
    })
    await ai.start()
    await ai.load('tiny', Q)
    expect(ai.status().server.context).toBe(4096)
    expect([ai.agentEndpoint(), ai.arrival()]).toEqual([
      undefined,
      expect.stringMatching(/^There is too little/),
    ])
    // It tries soon, and in vain.
    await vi.waitFor(() => expect(servers.get('cpu')?.runs().length).toBeGreaterThan(10), WAIT)
    await vi.waitFor(() => expect(ai.status().server).toMatchObject({ state: 'ready', context: 4096 }), WAIT)
    changeModel(dir, { maxContext: 1e6 })
    passTime(2)
    await vi.waitFor(() => expect(ai.agentEndpoint()?.context).toBe(32_768), WAIT)
  })

  test('on a graphics card starts no program after another to ask for more', async () => {
    const { ai, servers } = await openAiWorld({
      models: { tiny: { maxContext: 4096 } },
      installed: { models: ['tiny'], runtimes: ['cuda'] },
      deps: { lookSeconds: 0.02, detect: async () => sampleHardware({ gpus: [RTX_4060] }) },
    })
    await ai.start()
    await ai.load('tiny', Q)
    const looks = () => servers.get('cuda')?.looks()
    await vi.waitFor(() => expect(looks()).toBe(1), WAIT)
    await new Promise(resolve => setTimeout(resolve, 500))
    expect(looks()).toBe(1)
    passTime(1)
    await vi.waitFor(() => expect(looks()).toBe(2), WAIT)
  })

  test('in the middle of an answer starts the model again with half of it', async () => {
    const { ai, servers } = await openAiWorld({
      models: { tiny: { diesInAnswer: true, answer: 'one two' } },
      installed: ON_CPU,
    })
    await ai.start()
    await ai.load('tiny', Q)
    // Two crashes are mended by the server itself.
    for (let crash = 1; crash <= 3; crash++) {
      ai.tryPrompt('Hello')
      await vi.waitFor(() => expect(servers.get('cpu')?.runs()).toHaveLength(crash + 1), WAIT)
      await vi.waitFor(() => expect(ai.status().server.state).toBe('ready'), WAIT)
    }
    expect(ai.status().server.context).toBe(16_384)
  })

  test('even for the shortest one is said, and no build is blamed', async () => {
    const { ai } = await openAiWorld({
      models: { tiny: { maxContext: 1 } },
      about: () => ({ nativeContext: 4096 }),
      installed: ON_CPU,
    })
    await ai.start()
    await expect(ai.load('tiny', Q)).rejects.toThrow(
      /^This computer does not have enough free memory to start Model tiny right now \(.*\)\. Close some programs/,
    )
    expect(ai.status()).toMatchObject({ problem: expect.stringContaining('enough free memory') })
    expect(ai.status().runtime?.failures).toEqual([])
  })
})

test.for([
  { installed: ['tiny'], state: 'ready' },
  { installed: [], state: 'stopped' },
])('The chosen model counts as starting until it had its turn: $state', async ({ installed, state }) => {
  const { ai } = await openAiWorld({
    models: { tiny: {} },
    installed: { models: installed, runtimes: ['cpu'] },
    settings: { 'ai.selected': { modelId: 'tiny', variantId: Q } },
  })
  expect(ai.status().server).toMatchObject({ state: 'starting', modelId: 'tiny' })
  await ai.start()
  expect(ai.status().server.state).toBe(state)
})

describe('The chosen model', () => {
  const world = { installed: ON_CPU, settings: { 'ai.selected': { modelId: 'tiny', variantId: Q } } }

  test('is wanted: it comes back after a while, whatever kept it from running', async () => {
    const { ai, dir, log } = await openAiWorld({
      ...world,
      models: { tiny: { failure: 'a bad day' } },
      deps: { lookSeconds: 0.02 },
    })
    await ai.start()
    const logged = (start: string) => log.filter(line => line.startsWith(`models: ${start}`))
    passTime(2)
    await vi.waitFor(() => expect(logged('could not start')).toHaveLength(2), WAIT)
    expect(ai.trouble()).toMatch(/^Model tiny did not start\. Look into Models/)
    // Reading all of a large file takes minutes.
    expect(logged('verify')).toHaveLength(1)
    changeModel(dir, { failure: '' })
    passTime(5)
    await vi.waitFor(() => expect(ai.status().server.state).toBe('ready'), WAIT)
    expect(ai.trouble()).toBeUndefined()
  })

  test('runs as soon as a task needs it, but not once the user stopped it', async () => {
    const { ai, servers } = await openAiWorld({
      ...world,
      models: { tiny: {} },
      settings: { ...world.settings, 'ai.autoload': false },
      deps: { lookSeconds: 0.02 },
    })
    await ai.start()
    expect([ai.agentEndpoint(), ai.arrival()]).toEqual([undefined, undefined])
    ai.need()
    expect(ai.arrival()).toBe('Model tiny is starting.')
    await vi.waitFor(() => expect(ai.agentEndpoint()).toBeDefined(), WAIT)
    await ai.stop()
    ai.need()
    ai.wake()
    passTime(60)
    await new Promise(resolve => setTimeout(resolve, 200))
    expect([ai.arrival(), servers.get('cpu')?.runs().length]).toEqual([undefined, 1])
  })
})

describe('A build that can’t run a model', () => {
  const withCard = { detect: async () => sampleHardware({ gpus: [RTX_4060] }) }

  test('gives way to the next installed one', async () => {
    const { ai } = await openAiWorld({
      models: { tiny: { failureOnCard: 'createDevice: ErrorExtensionNotPresent' } },
      installed: { models: ['tiny'], runtimes: ['cuda', 'cpu'] },
      deps: withCard,
    })
    await ai.start()
    await ai.load('tiny', Q)
    const reason = 'llama-server exited (code 1): createDevice: ErrorExtensionNotPresent'
    expect(ai.status()).toMatchObject({
      server: { state: 'ready', backend: 'cpu' },
      runtime: { failures: [{ backend: 'cuda', reason }] },
    })
  })

  test.for<[string, boolean, RegExp]>([
    ['no other does either', false, /^The model did not start: .*: unknown architecture$/],
    ['its file is damaged', true, /^The file of Model tiny is damaged\. Remove it/],
  ])('is not to blame when %s', async ([, isDamaged, problem]) => {
    const { ai, dir } = await openAiWorld({
      models: { tiny: { failure: 'unknown architecture' } },
      installed: { models: ['tiny'], runtimes: ['cuda', 'cpu'] },
      deps: withCard,
    })
    await ai.start()
    const [{ sha256 = '' } = {}] = ai.status().installed
    const file = join(dir, `models/${sha256}.gguf`)
    if (isDamaged) writeFileSync(file, readFileSync(file, 'utf8').replace('tiny', 'tinx'))
    await expect(ai.load('tiny', Q)).rejects.toThrow(problem)
    expect(ai.status()).toMatchObject({ problem: expect.stringMatching(problem), runtime: { failures: [] } })
  })

  test('of an earlier release serves until the new one is here', async () => {
    const { ai, dir } = await openAiWorld({
      models: { tiny: {} },
      installed: ON_CPU,
      builds: [['cpu', {}]],
    })
    const state = join(dir, 'runtimes/state.json')
    writeFileSync(state, readFileSync(state, 'utf8').replaceAll('"b11960', '"b11000'))
    await ai.start()
    await ai.load('tiny', Q)
    expect(ai.status().runtime).toMatchObject({
      active: { id: 'b11000-cpu', outdated: true },
      choice: { installed: false },
    })
    ai.startDownload((await ai.planRuntimeInstall()).token, false)
    await vi.waitFor(() => expect(ai.status().runtime?.active?.outdated).toBe(false), WAIT)
  })
})

describe('A graphics card that was there before', () => {
  const world = {
    models: { tiny: {} },
    builds: [
      ['cuda', {}],
      ['cpu', {}],
    ],
    installed: { models: ['tiny'], runtimes: ['cuda'] },
  } as const

  test('is missed by nobody: the model runs on the processor, and the build for that is offered', async () => {
    const { ai } = await openAiWorld(world)
    await ai.start()
    await ai.load('tiny', Q)
    expect(ai.status()).toMatchObject({
      server: { state: 'ready', backend: 'cpu', gpuLayers: 0 },
      runtime: { active: { backend: 'cuda' }, choice: { backend: 'cpu', installed: false }, failures: [] },
    })
    ai.startDownload((await ai.planRuntimeInstall()).token, false)
    const moved = { runtime: { active: { backend: 'cpu' } }, server: { state: 'ready' } }
    await vi.waitFor(() => expect(ai.status()).toMatchObject(moved), WAIT)
  })

  test('is looked for again, since one reading may fail', async () => {
    const detect = vi.fn(async () => sampleHardware({ gpus: [RTX_4060] }))
    detect.mockResolvedValueOnce(sampleHardware())
    const { ai } = await openAiWorld({ ...world, deps: { detect } })
    await ai.start()
    await ai.load('tiny', Q)
    expect(ai.status().server).toMatchObject({ state: 'ready', backend: 'cuda', gpuLayers: 'all' })
  })
})

describe('Several models at once', () => {
  const AMD: GpuInfo = { name: 'Radeon RX', vendor: 'amd', vramBytes: 24 * 2 ** 30 }
  const OWN: GpuInfo = { name: 'Radeon Graphics', vendor: 'amd', vramBytes: 2 ** 31 }

  test('share the memory of the card that they use', async () => {
    const { ai } = await openAiWorld({
      models: { main: {}, small: {}, large: {} },
      about: id => ({ kvBytesPerToken: id === 'small' ? 16 : 500_000, defaultContext: 32_768 }),
      installed: { models: ['main', 'small', 'large'], runtimes: ['vulkan'] },
      deps: { detect: async () => sampleHardware({ gpus: [OWN, AMD], ramBytes: 2 ** 33 }) },
    })
    await ai.start()
    await ai.loadCompanion('main', Q)
    expect(ai.status()).toMatchObject({ server: { state: 'ready', gpuLayers: 'all' }, companions: [] })
    await expect(ai.loadCompanion('main', Q)).rejects.toThrow('Model main is already running.')
    await expect(ai.loadCompanion('large', Q)).rejects.toThrow(
      /^Model large does not fit next to the models already running/,
    )
    const { companions } = await ai.loadCompanion('small', Q)
    expect(companions).toMatchObject([{ modelId: 'small', state: 'ready' }])
    expect(ai.localEndpoints().map(({ modelId, primary }) => [modelId, primary])).toEqual([
      ['main', true],
      ['small', false],
    ])
    await expect(ai.remove('small', Q)).rejects.toThrow('small:q8_0 is loaded')
    expect((await ai.stop()).companions).toHaveLength(1)
    expect((await ai.stopCompanion('small', Q)).companions).toEqual([])
  })
})

describe('A stop', () => {
  test.for<['load' | 'loadCompanion', 'stop' | 'shutdown']>([
    ['load', 'stop'],
    ['load', 'shutdown'],
    ['loadCompanion', 'shutdown'],
  ])('ends a %s that struggles for memory; after it (%s) nothing starts', async ([load, stop]) => {
    const { ai, servers, dir } = await openAiWorld({
      models: { main: {}, tiny: { maxContext: 1 } },
      installed: { models: ['main', 'tiny'], runtimes: ['cpu'] },
    })
    await ai.start()
    if (load === 'loadCompanion') await ai.load('main', Q)
    const runs = () => servers.get('cpu')?.runs().length ?? 0
    const before = runs()
    const failed = expect(ai[load]('tiny', Q)).rejects.toThrow()
    await vi.waitFor(() => expect(runs()).toBeGreaterThan(before), WAIT)
    await ai[stop]()
    await failed
    const after = runs()
    await new Promise(resolve => setTimeout(resolve, 500))
    expect(runs()).toBe(after)
    expect(readdirSync(dir).filter(name => name.includes('.pid'))).toEqual([])
    expect(ai.status().runtime?.failures).toEqual([])
  })
})

describe('The models folder', () => {
  test('moves with what runs, and nothing begins meanwhile', async () => {
    const { ai, dir, settings } = await openAiWorld({
      models: { tiny: {}, other: {} },
      installed: ON_CPU,
      settings: { 'ai.selected': { modelId: 'tiny', variantId: Q } },
    })
    await ai.start()
    expect(ai.status().server.state).toBe('ready')
    const blocked = temporaryFolder()
    for (const file of readdirSync(join(dir, 'models'))) mkdirSync(join(blocked, file))
    await expect(ai.setModelsFolder(blocked, true)).rejects.toThrow()
    await vi.waitFor(() => expect(ai.status().server.state).toBe('ready'), WAIT)

    const { token } = await ai.planModelDownload('other', Q)
    const target = temporaryFolder()
    expect(await ai.previewModelsFolder(target)).toMatchObject({ same: false, enoughToMove: true })
    const moving = ai.setModelsFolder(target, true)
    const refusal = 'Models are already moving. Wait for it to finish.'
    expect(() => ai.startDownload(token, false)).toThrow(refusal)
    await expect(ai.load('tiny', Q)).rejects.toThrow(refusal)
    await expect(ai.remove('tiny', Q)).rejects.toThrow(refusal)
    await moving
    expect(readdirSync(target)).toHaveLength(1)
    expect(settings.get('ai.modelsDir')).toBe(target)
    await vi.waitFor(() => expect(ai.status().server.state).toBe('ready'), WAIT)
    expect(await ai.modelsFolder()).toMatchObject({ path: target, custom: true, moving: null })
    await ai.setModelsFolder(undefined, false)
    expect(settings.get('ai.modelsDir')).toBeNull()
  })

  test('can change while a download runs, which goes on there', async () => {
    const { ai, host } = await openAiWorld({ models: { tiny: {} }, installed: { runtimes: ['cpu'] } })
    await ai.start()
    host.misbehave((_, response) => void response.write('G'))
    ai.startDownload((await ai.planModelDownload('tiny', Q)).token, false)
    await vi.waitFor(() => expect(taskIn(ai)?.bytes).toBe(1), WAIT)
    const target = temporaryFolder()
    await ai.setModelsFolder(target, false)
    await vi.waitFor(() => expect(taskIn(ai)?.phase).toBe('done'), WAIT)
    expect(host.requests.at(-1)?.range).toBe('bytes=1-')
    expect(readdirSync(target)).toHaveLength(1)
  })

  test('has room again once the user removed what earlier downloads and versions left', async () => {
    const { ai, dir } = await openAiWorld({ models: { tiny: {} }, installed: ON_CPU })
    await ai.start()
    const part = join(dir, `models/${'ab'.repeat(32)}.gguf.part`)
    const engine = join(dir, 'runtimes/llama.cpp/b9000-cpu')
    expect((await ai.modelsFolder()).leftoverBytes).toBe(0)
    writeFileSync(part, 'begun')
    mkdirSync(engine)
    writeFileSync(join(engine, 'llama-server'), 'old')
    expect((await ai.modelsFolder()).leftoverBytes).toBe(8)
    await ai.removeLeftovers()
    expect([existsSync(part), existsSync(engine), (await ai.modelsFolder()).leftoverBytes]).toEqual([
      false,
      false,
      0,
    ])
    await ai.load('tiny', Q)
  })

  test('is missed as soon as its drive goes, and its model starts once that is back', async () => {
    const drive = temporaryFolder()
    const world = { models: { tiny: {} }, installed: ON_CPU, deps: { lookSeconds: 0.02 } }
    const { ai, dir, settings } = await openAiWorld(world)
    await ai.start()
    await ai.load('tiny', Q)
    await ai.setModelsFolder(drive, true)
    await ai.shutdown()
    renameSync(drive, `${drive}-away`)
    const next = await openAiWorld({ ...world, dir, settings: Object.fromEntries(settings) })
    await next.ai.start()
    await expect(next.ai.load('tiny', Q)).rejects.toThrow('Plug its drive back in')
    expect(next.ai.status()).toMatchObject({
      problem: expect.stringMatching(/^The models folder .* cannot be opened/),
      server: { state: 'stopped' },
    })
    renameSync(`${drive}-away`, drive)
    await vi.waitFor(
      () => expect(next.ai.status()).toMatchObject({ problem: null, server: { state: 'ready' } }),
      WAIT,
    )
  })

  test('on a drive that is away is told, and used again once it is back', async () => {
    const drive = join(temporaryFolder(), 'drive')
    writeFileSync(drive, 'something else')
    const { ai, dir } = await openAiWorld({
      models: { tiny: {} },
      installed: ON_CPU,
      settings: { 'ai.modelsDir': drive },
    })
    await ai.start()
    expect(ai.status().problem).toMatch(/^The models folder .* cannot be opened/)
    expect((await ai.modelsFolder()).problem).toBe(ai.status().problem)
    rmSync(drive)
    expect(await ai.modelsFolder()).toMatchObject({ path: drive, problem: null })
    expect(ai.status().problem).toBeNull()

    const { file = '' } = JSON.parse(readFileSync(join(dir, 'installed.json'), 'utf8')).models[0]
    rmSync(join(dir, file))
    const missing = 'The file of Model tiny is missing from'
    await expect(ai.load('tiny', Q)).rejects.toThrow(missing)
    await expect(ai.setModelsFolder(temporaryFolder(), true)).rejects.toThrow(missing)
  })

  test('is outside Velmora’s own, except for the usual one', async () => {
    const { ai, dir } = await openAiWorld({ models: { tiny: {} } })
    await ai.start()
    for (const inside of ['', 'models/sub', 'x/../runtimes'])
      await expect(ai.setModelsFolder(`${dir}/${inside}`, false)).rejects.toThrow('Choose a folder outside')
    await ai.setModelsFolder(join(dir, 'models'), false)
    const beside = `${dir}-2`
    onTestFinished(() => rmSync(beside, { recursive: true }))
    await ai.setModelsFolder(beside, false)
  })
})

describe('Velmora’s own model', () => {
  const own = { models: { tiny: {} }, about: () => ({ builtIn: true as const }), deps: { autoBuiltIn: true } }

  test('comes by itself, again and again, and runs then', async () => {
    const { ai, host } = await openAiWorld({
      ...own,
      installed: { runtimes: ['cpu'] },
      deps: { autoBuiltIn: true, builtInRetrySeconds: 0.2 },
    })
    host.misbehave((_, response) => void response.writeHead(404).end())
    await ai.start()
    await vi.waitFor(() => expect(taskIn(ai)?.phase).toBe('error'), WAIT)
    await vi.waitFor(
      () => expect(ai.status().server).toMatchObject({ state: 'ready', modelId: 'tiny' }),
      WAIT,
    )
  })

  test('waits, also after a restart, once the user paused it', async () => {
    const { ai, host, settings } = await openAiWorld({ ...own, installed: { runtimes: ['cpu'] } })
    host.misbehave(() => {})
    await ai.start()
    await vi.waitFor(() => expect(host.requests).toHaveLength(1), WAIT)
    ai.cancelDownload(`model:tiny:${Q}`)
    await vi.waitFor(() => expect(taskIn(ai)?.phase).toBe('paused'), WAIT)
    const next = await openAiWorld({
      ...own,
      installed: { runtimes: ['cpu'] },
      settings: Object.fromEntries(settings),
    })
    await next.ai.start()
    // Takes the same steps as a download that comes by itself, but began later.
    await next.ai.planModelDownload('tiny', Q)
    expect(next.ai.status().tasks).toEqual([])
    ai.retryDownload(`model:tiny:${Q}`)
    await vi.waitFor(() => expect(ai.status().server.state).toBe('ready'), WAIT)
  })

  const noModel = expect.stringMatching(/^No model can run on this computer: tasks need your own/)
  test.for<[string, Partial<HardwareInfo>, Partial<CatalogVariant>, unknown]>([
    ['has too little memory', { ramBytes: 2 ** 32 }, {}, noModel],
    ['runs no models', { os: 'linux', arch: 'arm64' }, {}, noModel],
    ['can’t have it yet', {}, { sha256: '0'.repeat(64) }, undefined],
  ])('doesn’t come to a computer that %s', async ([, hardware, variant, trouble]) => {
    const { ai } = await openAiWorld({
      ...own,
      variant,
      deps: { autoBuiltIn: true, detect: async () => sampleHardware(hardware) },
    })
    await ai.start()
    await ai.planModelDownload('tiny', Q).catch(() => {})
    expect(ai.status()).toMatchObject({ tasks: [], problem: null })
    expect(ai.trouble()).toEqual(trouble)
  })

  test('stays, unless its file is damaged: then it comes anew', async () => {
    const { ai, dir } = await openAiWorld({ ...own, installed: ON_CPU })
    await ai.start()
    await ai.stop()
    await expect(ai.remove('tiny', Q)).rejects.toThrow('it stays on this computer')
    const { file = '' } = JSON.parse(readFileSync(join(dir, 'installed.json'), 'utf8')).models[0]
    const sound = readFileSync(join(dir, file), 'utf8')
    writeFileSync(join(dir, file), sound.replace('tiny', 'tinx'))
    expect((await ai.verify('tiny', Q)).lastVerify).toMatchObject({
      ok: false,
      message: expect.stringMatching(
        /^Does not match: sha256 mismatch .*\. Remove it and download it again\.$/,
      ),
    })
    await ai.remove('tiny', Q)
    await vi.waitFor(() => expect(variantOf(ai.status())?.installed).toBe(true), WAIT)
    expect(readFileSync(join(dir, file), 'utf8')).toBe(sound)
    expect(ai.status().lastVerify).toBeNull()
  })
})

test('The chosen model runs as before when a new version’s catalogue lacks it', async () => {
  const first = await openAiWorld({ models: { tiny: {} }, installed: ON_CPU })
  await first.ai.start()
  await first.ai.load('tiny', Q)
  await first.ai.shutdown()
  const { ai } = await openAiWorld({
    dir: first.dir,
    models: { other: {} },
    settings: Object.fromEntries(first.settings),
  })
  await ai.start()
  await vi.waitFor(() => expect(ai.agentEndpoint()).toBeDefined(), WAIT)
  expect(ai.status()).toMatchObject({ installed: [{ name: 'Model tiny', loaded: true }] })
})

test('Servers that a crash left running are ended, and only those', async () => {
  const { ai, dir } = await openAiWorld({ models: { tiny: {} } })
  const run = (...args: string[]) => {
    const program = spawn(process.execPath, ['-e', 'setTimeout(() => {}, 60000)', ...args])
    onTestFinished(() => void program.kill())
    return program
  }
  const known = run('llama-server', '--port', '1')
  // Velmora ended before it learnt the process id.
  const begun = run('llama-server', '--port', '65537', '--alias', 'tiny')
  const others = [run(), run('llama-server', '--port', '655371', '--alias', 'tiny')]
  writeFileSync(join(dir, 'llama-server.pid'), JSON.stringify({ port: 65_537, serverPath: '' }))
  const pids = [known.pid, others[0]?.pid, 0, -1, 'x', {}]
  writeFileSync(join(dir, 'companions.pid.json'), JSON.stringify(pids))
  await ai.start()
  await vi.waitFor(() => expect([known, begun].map(isEnded)).toEqual([true, true]), WAIT)
  expect(others.map(isEnded)).toEqual([false, false])
  expect(existsSync(join(dir, 'llama-server.pid'))).toBe(false)
})

const isEnded = ({ signalCode }: ChildProcess) => signalCode !== null

test('A burst of changes gives one status, of the end', async () => {
  const { ai, news } = await openAiWorld({ models: { tiny: {} }, deps: { throttleMs: 100 } })
  await ai.start()
  await new Promise(resolve => setTimeout(resolve, 200))
  news.length = 0
  for (let i = 0; i < 50; i++) ai.setAutostart(i % 2 === 0)
  await vi.waitFor(() => expect(news).toHaveLength(1), WAIT)
  expect(news).toMatchObject([{ type: 'status', status: { autostart: false } }])
})
