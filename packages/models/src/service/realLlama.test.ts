import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Json } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import { askLocal } from '@velmora/inference'
import { expect, onTestFinished, test, vi } from 'vitest'
import { catalog } from '../catalog/catalog.ts'
import { PerfService } from '../performance/PerfService.ts'
import { installRealModel, llamaServer } from '../testing/ownModel.ts'
import { type AiNews, AiService } from './AiService.ts'

const WAIT = { timeout: 60_000, interval: 100 }

test.skipIf(!llamaServer)('A damaged file isn’t taken for a lack of memory', async () => {
  const dir = temporaryFolder()
  installRealModel(dir, 'chat')
  const [file = ''] = readdirSync(join(dir, 'models'))
  const content = readFileSync(join(dir, 'models', file))
  writeFileSync(join(dir, 'models', file), content.fill(0xff, 600, 606))
  const warnings: string[] = []
  const log = { info: () => {}, warn: (text: string) => void warnings.push(text), error: () => {} }
  const settings = { getSetting: () => undefined, setSetting: () => {} }
  const ai = new AiService({ dir, settings, log, appVersion: '1', autoBuiltIn: false })
  onTestFinished(() => ai.shutdown())
  await ai.start()
  await expect(ai.load('velmora-orvessa-4b', 'q4_k_m')).rejects.toThrow(
    /^The file of Velmora Orvessa 4B is damaged/,
  )
  expect(warnings.join()).not.toContain('memory')
})

test.skipIf(!llamaServer)('A model that this catalogue lacks runs by what its file tells', async () => {
  const dir = temporaryFolder()
  installRealModel(dir, 'chat')
  // An earlier version kept no more than this.
  const kept = new Map<string, Json>([
    ['ai.selected', { modelId: 'velmora-orvessa-4b', variantId: 'q4_k_m' }],
  ])
  const ai = new AiService({
    dir,
    catalog: { ...catalog, models: catalog.models.filter(({ builtIn }) => !builtIn) },
    settings: { getSetting: key => kept.get(key), setSetting: (key, value) => void kept.set(key, value) },
    log: { info: () => {}, warn: () => {}, error: () => {} },
    appVersion: '1',
    autoBuiltIn: false,
  })
  onTestFinished(() => ai.shutdown())
  await ai.start()
  expect(ai.status()).toMatchObject({
    server: { state: 'ready', context: 32_768 },
    installed: [{ name: 'One answer', loaded: true }],
  })
})

test.skipIf(!llamaServer)('A real llama.cpp loads, streams, counts and is measured', async () => {
  const dir = temporaryFolder()
  installRealModel(dir, 'chat')
  // More threads than free processors make it wait for itself.
  vi.stubEnv('LLAMA_ARG_THREADS', '1')
  onTestFinished(() => void vi.unstubAllEnvs())
  const log = { info: () => {}, warn: () => {}, error: () => {} }
  const settings = { getSetting: () => undefined, setSetting: () => {} }
  const ai = new AiService({ dir, settings, log, appVersion: '1', autoBuiltIn: true })
  const chat: (AiNews & { type: 'chat' })['chat'][] = []
  ai.subscribe(news => news.type === 'chat' && chat.push(news.chat))
  onTestFinished(() => ai.shutdown())

  // This system can't install the runtime, but what is there runs.
  await ai.start()
  await ai.load('velmora-orvessa-4b', 'q4_k_m')
  expect(ai.status().server).toMatchObject({
    state: 'ready',
    context: 32_768,
    gpuLayers: 0,
    backend: 'cpu',
  })

  ai.tryPrompt('Hello')
  await vi.waitFor(() => expect(chat.at(-1)).toMatchObject({ t: 'done', finish: 'stop' }), WAIT)
  expect(chat.filter(({ t }) => t === 'delta').length).toBeGreaterThan(5)
  expect(chat.map(event => (event.t === 'delta' ? event.content : '')).join('')).toContain('console.log')

  // A question elsewhere in between doesn't make a conversation read anew.
  const endpoint = ai.agentEndpoint()
  if (!endpoint) throw new Error('The model does not run.')
  const read = async (...said: string[]) => {
    const messages = said.map(content => ({ role: 'user', content }) as const)
    return (await askLocal(endpoint, { messages, max_tokens: 1 })).timings.prompt_n
  }
  const long = 'Word by word. '.repeat(500)
  expect(await read(long)).toBeGreaterThan(5_000)
  await read('What is a GPU?')
  expect(await read(long, 'Go on.')).toBeLessThan(100)

  const benchFile = join(dir, 'benchmarks.json')
  const endpoints = () => ai.localEndpoints()
  const perf = new PerfService({ endpoints, benchFile, hasNvidia: () => false, log: () => {} })
  onTestFinished(() => perf.stop())
  const { benchmarks } = await perf.benchmark()
  expect(benchmarks[0]?.genTps).toBeGreaterThan(0)
  expect(benchmarks[0]?.promptTps).toBeGreaterThan(0)
  await vi.waitFor(async () => expect((await perf.view()).models[0]?.tokensTotal).toBeGreaterThan(10), WAIT)
})
