import { once } from 'node:events'
import { readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { pause } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { RunProgram } from '../hardware/execProbe.ts'
import type { LocalModelEndpoint } from '../service/localEndpoints.ts'
import { PerfService } from './PerfService.ts'
import { parseMetrics } from './parseMetrics.ts'

/** A model server that has counted so many tokens and answers a speed test with this. */
async function modelServer(answer: object = {}) {
  const counters = { tokens: 100, seconds: 2 }
  const server = createServer((request, response) => {
    request.resume()
    if (request.url !== '/metrics') return void response.end(JSON.stringify(answer))
    response.end(
      `# TYPE\nllamacpp:tokens_predicted_total{model="a"} ${counters.tokens}\nllamacpp:tokens_predicted_seconds_total ${counters.seconds}\n`,
    )
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  onTestFinished(() => void server.close())
  const { port } = server.address() as AddressInfo
  return { counters, baseUrl: `http://127.0.0.1:${port}/v1` }
}

function endpoint(baseUrl: string, modelId = 'tiny'): LocalModelEndpoint {
  const access = { baseUrl, apiKey: 'k', model: modelId, context: 4096 }
  return { modelId, variantId: 'q8_0', name: 'Tiny', primary: true, endpoint: access }
}

function open({
  running = [] as LocalModelEndpoint[],
  run,
}: {
  running?: LocalModelEndpoint[]
  run?: RunProgram
} = {}) {
  const benchFile = join(temporaryFolder(), 'benchmarks.json')
  const options = { endpoints: () => running, benchFile, hasNvidia: () => run !== undefined, log: () => {} }
  const perf = new PerfService({ ...options, ...(run && { run }) })
  onTestFinished(() => perf.stop())
  return { perf, benchFile }
}

describe('While somebody looks', () => {
  beforeEach(() => {
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
    // On a busy computer a server may answer too late.
    vi.spyOn(AbortSignal, 'timeout').mockReturnValue(new AbortController().signal)
  })
  afterEach(() => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  })
  /** Waits by the real clock. Vitest's own way would put the other one forward. */
  const samples = async (perf: PerfService, count: number) => {
    let view = await perf.view()
    while (view.samples.length < count) {
      await pause(10)
      view = await perf.view()
    }
    expect(view.samples).toHaveLength(count)
    return view
  }

  test('the load is measured every two seconds, and no longer than that', async () => {
    const { perf } = open()
    const { samples: first } = await samples(perf, 1)
    expect(first[0]).toMatchObject({ tps: null, gpu: null, cpu: expect.any(Number) })
    vi.advanceTimersByTime(2_000)
    await samples(perf, 2)
    vi.advanceTimersByTime(60_000)
    await samples(perf, 13)
  })

  test('a model’s speed is what it wrote since the last look', async () => {
    const { counters, baseUrl } = await modelServer()
    const { perf } = open({ running: [endpoint(baseUrl)] })
    expect(await samples(perf, 1)).toMatchObject({
      samples: [{ tps: 0 }],
      models: [{ nowTps: null, genTps: 50 }],
    })
    counters.tokens = 160
    const about30 = expect.closeTo(30, -1)
    vi.advanceTimersByTime(2_000)
    expect(await samples(perf, 2)).toMatchObject({
      samples: [{}, { tps: about30 }],
      models: [{ nowTps: about30 }],
    })
    // The server was started anew.
    counters.tokens = 5
    vi.advanceTimersByTime(2_000)
    expect((await samples(perf, 3)).samples.at(-1)?.tps).toBe(0)
  })

  test('a graphics card is read until its tool fails', async () => {
    const answers = [
      { ok: true, stdout: '37, 1024, 8192, RTX 4060, [N/A]\n' },
      { ok: false, stdout: '' },
    ]
    const run = vi.fn(async () => ({ stderr: '', ok: false, stdout: '', ...answers.shift() }))
    const { perf } = open({ run })
    const { gpu } = await samples(perf, 1)
    expect(gpu).toEqual({ name: 'RTX 4060', totalBytes: 2 ** 33, tempC: null })
    for (let tick = 2; tick < 5; tick++) {
      vi.advanceTimersByTime(2_000)
      await samples(perf, tick)
    }
    expect(run).toHaveBeenCalledTimes(2)
    expect((await perf.view()).gpu).toBeNull()
  })
})

describe('A speed test', () => {
  const choices = [{ message: { content: 'A graphics card draws.' } }]

  test('keeps the last result of each model', async () => {
    const timings = { predicted_per_second: 41.26, prompt_per_second: 900.4, prompt_ms: 33.3 }
    const { baseUrl } = await modelServer({
      choices,
      usage: { prompt_tokens: 30, completion_tokens: 120 },
      timings,
    })
    const running = [endpoint(baseUrl)]
    const { perf, benchFile } = open({ running })
    writeFileSync(benchFile, 'damaged')
    const testing = perf.benchmark()
    await expect(perf.benchmark()).rejects.toThrow('A speed test is already running.')
    expect((await perf.view()).benchmarking).toBe('tiny:q8_0')
    const result = { genTps: 41.3, promptTps: 900, firstTokenMs: 33, tokens: 120, alongside: 0 }
    expect((await testing).benchmarks).toMatchObject([result])
    await perf.benchmark('tiny', 'q8_0')
    running.push(endpoint(baseUrl, 'other'))
    const { benchmarks } = await perf.benchmark('tiny')
    expect(benchmarks.map(({ alongside }) => alongside)).toEqual([1, 0])
    expect(JSON.parse(readFileSync(benchFile, 'utf8')).benchmarks).toEqual(benchmarks)
    await expect(perf.benchmark('missing')).rejects.toThrow('Load a model first')
  })

  test('of a server that measures nothing counts by the clock', async () => {
    const { baseUrl } = await modelServer({ choices })
    const { perf } = open({ running: [endpoint(baseUrl)] })
    expect((await perf.benchmark()).benchmarks).toMatchObject([
      { tokens: 0, genTps: 0, promptTps: null, firstTokenMs: null },
    ])
  })
})

test('Only llama.cpp’s own counters are read', () => {
  expect(parseMetrics('other:prompt_tokens_total 5\nllamacpp:prompt_tokens_total 1.5e3')).toEqual({
    prompt: 1500,
  })
})
