import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Deferred } from '@velmora/ground'
import { isAlive, temporaryFolder } from '@velmora/ground/testing'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { type ServerScript, standInServer } from '../testing/standInServer.ts'
import type { ChatChunk } from './chat.ts'
import { LlamaServer } from './LlamaServer.ts'
import type { LaunchSpec } from './serverArgs.ts'
import { longestSilence } from './signOfLife.ts'

function setUp(script: ServerScript = {}, options = {}) {
  const { serverPath, runs } = standInServer()
  const modelPath = join(temporaryFolder(), 'model.gguf')
  writeFileSync(modelPath, JSON.stringify(script))
  const spec: LaunchSpec = {
    modelPath,
    modelId: 'tiny',
    variantId: 'q8_0',
    sha256: 'ab',
    context: 8192,
    gpuLayers: 3.7,
    keptBytes: 2 ** 30,
  }
  const uses: boolean[] = []
  const onLoaded = (_: LaunchSpec, loaded: boolean) => uses.push(loaded)
  const server = new LlamaServer({ serverPath, onLoaded, ...options })
  onTestFinished(() => server.stop())
  return { server, spec, runs, uses }
}

const WAIT = { timeout: 60_000, interval: 20 }

async function chunksOf(server: LlamaServer): Promise<readonly ChatChunk[]> {
  const chunks: ChatChunk[] = []
  for await (const chunk of server.chat({ messages: [{ role: 'user', content: 'Hi' }] })) chunks.push(chunk)
  return chunks
}

function textOf(chunks: readonly ChatChunk[]): string {
  return chunks.map(chunk => (chunk.type === 'delta' ? chunk.content : '')).join('')
}

async function answerOf(server: LlamaServer): Promise<string> {
  return textOf(await chunksOf(server))
}

describe('A model that runs', () => {
  test('answers with what it wrote and how much', async () => {
    const { server, spec, runs, uses } = setUp({ loadMs: 300, answer: 'Good morning to you.' })
    await expect(server.chat({ messages: [] }).next()).rejects.toMatchObject({ code: 'not_ready' })
    const reachable: [state: string, boolean][] = []
    server.subscribe(() => reachable.push([server.status().state, server.endpoint() !== undefined]))
    await server.start(spec)
    expect(reachable).toEqual([
      ['starting', false],
      ['starting', false],
      ['starting', false],
      ['ready', true],
    ])
    const chunks = await chunksOf(server)
    expect(textOf(chunks)).toBe('Good morning to you.')
    expect(chunks.at(-1)).toEqual({
      type: 'done',
      finish: 'stop',
      usage: { promptTokens: 12, completionTokens: 4 },
    })
    expect(runs()).toMatchObject([{ '-c': '8192', '-ngl': '3', '--host': '127.0.0.1', '--alias': 'tiny' }])
    expect(uses).toEqual([true])
  })

  test('is started again only for something else, and its key stands in no log', async () => {
    const { server, spec, runs } = setUp()
    await server.start(spec)
    const first = server.endpoint()
    await server.start({ ...spec })
    expect(server.endpoint()).toEqual(first)
    await server.start({ ...spec, context: 4096 })
    expect(runs()).toHaveLength(2)
    expect(server.endpoint()?.apiKey).not.toBe(first?.apiKey)
    expect(server.logLines()).toEqual(Array(2).fill('starting with key [api key]'))
  })
})

describe('A program that ends', () => {
  test('while it loads is launched again, as if nothing had happened', async () => {
    const { server, spec, uses } = setUp({ crashes: 2 })
    await server.start(spec)
    expect(server.status()).toMatchObject({ state: 'ready', restarts: 2 })
    expect(uses).toEqual([true, false, true, false, true])
  })

  test('a third time stays down, and says its last words', async () => {
    const { server, spec, runs } = setUp({ maxContext: 4096 })
    const words = /^llama-server exited \(code 1\): .*failed to create_context with model$/
    await expect(server.start(spec)).rejects.toMatchObject({
      code: 'engine_failed',
      message: expect.stringMatching(words),
    })
    expect(runs()).toHaveLength(3)
    await server.stop()
    expect(server.status()).toMatchObject({ state: 'error', lastError: expect.stringMatching(words) })
  })

  test('is launched again however often, as long as its crashes are far apart', async () => {
    const { server, spec } = setUp({ diesInAnswer: true }, { quietMs: 1 })
    await server.start(spec)
    for (let crash = 1; crash <= 4; crash++) {
      const pid = server.status().pid
      await expect(answerOf(server)).rejects.toThrow()
      await vi.waitFor(() => expect(server.status().pid).not.toBe(pid), WAIT)
      await vi.waitFor(() => expect(server.status().state).toBe('ready'), WAIT)
    }
  })

  test('because the system killed it lacked memory', async () => {
    const { server, spec } = setUp()
    await server.start(spec)
    process.kill(server.status().pid ?? 0, 'SIGKILL')
    const lastError = 'llama-server exited (code signal): the system ended it, out of memory'
    await vi.waitFor(() => expect(server.status()).toMatchObject({ state: 'ready', lastError }), WAIT)
  })

  test('because it hung is launched again', async () => {
    const { server, spec, runs } = setUp({ hangs: true }, { silenceMs: 1_500 })
    await server.start(spec)
    await expect(answerOf(server)).rejects.toThrow()
    await vi.waitFor(() => expect(server.status()).toMatchObject({ state: 'ready', restarts: 1 }), WAIT)
    expect(server.status().lastError).toBe('llama-server hung, and was ended.')
    expect(await answerOf(server)).toBe('Hello.')
    expect(runs()).toHaveLength(2)
  })

  test('because it is missing says so', async () => {
    const { server, spec } = setUp({}, { serverPath: join(temporaryFolder(), 'llama-server') })
    await expect(server.start(spec)).rejects.toThrow(/code -1\).*spawn error: .* was not found/)
  })

  test('because it took too long is not tried again', async () => {
    const { server, spec, uses } = setUp({ loadMs: 60_000 }, { readyTimeoutMs: 500 })
    await expect(server.start(spec)).rejects.toThrow('llama-server did not become ready within 1 s.')
    expect(server.status().state).toBe('error')
    expect(uses).toEqual([true, false])
  })
})

test.each([
  ['that has read nothing yet', {}, 540],
  ['on a graphics card', { prompt: 100_000, promptSeconds: 50 }, 60],
  ['on a good processor', { prompt: 10_000, promptSeconds: 200 }, 410],
  ['on a slow one', { prompt: 1_000, promptSeconds: 200 }, 540],
])('A server %s may be silent for its time', (_, counters, seconds) => {
  expect(Math.round(longestSilence(counters) / 1000)).toBe(seconds)
})

describe('A stop leaves no program behind', () => {
  const stopped = 'llama-server stopped while loading.'

  test.for<[string, boolean]>([
    ['before anything was launched', false],
    ['while the model loads', true],
  ])('%s', async ([, launched]) => {
    const { server, spec } = setUp({ loadMs: 60_000 })
    const moment = new Deferred<number>()
    server.subscribe(news => {
      const pid = news.type === 'state' ? news.status.pid : undefined
      if (launched === (pid !== undefined)) moment.resolve(pid ?? 0)
    })
    const failed = expect(server.start(spec)).rejects.toThrow(stopped)
    const pid = await moment.promise
    await server.stop()
    await failed
    expect(server.status()).toMatchObject({ state: 'stopped', pid: undefined })
    expect(pid > 0 && isAlive(pid)).toBe(false)
  })

  test('while the model before still ends', async () => {
    const { server, spec } = setUp()
    await server.start(spec)
    const failed = expect(server.start({ ...spec, context: 4096 })).rejects.toThrow(stopped)
    await server.stop()
    await failed
    expect(server.status()).toMatchObject({ state: 'stopped', pid: undefined })
  })
})
