import { cpus, freemem, totalmem } from 'node:os'
import { isRecord, JsonFile, messageOf, numberIn, recordsIn, textIn } from '@velmora/ground'
import type { RunProgram } from '../hardware/execProbe.ts'
import type { LocalModelEndpoint } from '../service/localEndpoints.ts'
import { keyOf } from '../store/InstalledModel.ts'
import type { BenchmarkResult, PerfSample, PerfView } from '../types/index.ts'
import { GraphicsLoad } from './GraphicsLoad.ts'
import { ModelSpeeds } from './ModelSpeeds.ts'
import { rounded } from './rounded.ts'
import { speedTest } from './speedTest.ts'

interface PerfServiceDeps {
  /** The models that answer now, the main one first. */
  readonly endpoints: () => readonly LocalModelEndpoint[]
  /** Where the results of speed tests are kept. */
  readonly benchFile: string
  readonly hasNvidia: () => boolean
  readonly log: (message: string) => void
  readonly run?: RunProgram
}

/** Milliseconds of all processors together, since the computer started. */
interface CpuTimes {
  readonly idle: number
  readonly total: number
}

const INTERVAL_MS = 2_000
const KEEP = 90
const KEEP_BENCHMARKS = 40
const IDLE_STOP_MS = 20_000

/** Measures this computer and its models while somebody looks, and tests their speed. */
export class PerfService {
  readonly #options: PerfServiceDeps
  readonly #file: JsonFile<{ readonly benchmarks: readonly BenchmarkResult[] }>
  readonly #graphics: GraphicsLoad
  readonly #speeds = new ModelSpeeds()
  /** Read when somebody first asks for them. */
  #benchmarks: Promise<readonly BenchmarkResult[]> | undefined
  #benchmarking: string | undefined
  #samples: readonly PerfSample[] = []
  #before: CpuTimes = cpuTimes()
  #timer: NodeJS.Timeout | undefined
  #viewedAt = 0

  constructor(options: PerfServiceDeps) {
    this.#options = options
    this.#file = new JsonFile(options.benchFile, parseBenchmarks)
    this.#graphics = new GraphicsLoad(options.run)
  }

  /** Also keeps the measuring going for some seconds. */
  async view(): Promise<PerfView> {
    this.#viewedAt = Date.now()
    const benchmarks = await this.#results()
    if (!this.#timer) this.#start()
    const { reading } = this.#graphics
    return {
      samples: this.#samples,
      ramTotalBytes: totalmem(),
      gpu: reading ? { name: reading.name, totalBytes: reading.totalBytes, tempC: reading.tempC } : null,
      models: this.#speeds.list(),
      benchmarks,
      benchmarking: this.#benchmarking ?? null,
      intervalMs: INTERVAL_MS,
    }
  }

  /** Tests a model that runs; without one, the main model. */
  async benchmark(modelId?: string, variantId?: string): Promise<PerfView> {
    const running = this.#options.endpoints()
    const target = running.find(
      model =>
        (modelId === undefined || model.modelId === modelId) &&
        (variantId === undefined || model.variantId === variantId),
    )
    if (!target) throw new Error('Load a model first: the speed test runs on a model that is running.')
    if (this.#benchmarking) throw new Error('A speed test is already running.')
    this.#benchmarking = keyOf(target)
    try {
      await this.#keep(await speedTest(target, running.length - 1))
    } finally {
      this.#benchmarking = undefined
    }
    return this.view()
  }

  stop(): void {
    clearInterval(this.#timer)
    this.#timer = undefined
  }

  #start(): void {
    this.#before = cpuTimes()
    void this.#sample()
    this.#timer = setInterval(() => {
      if (Date.now() - this.#viewedAt > IDLE_STOP_MS) this.stop()
      else void this.#sample()
    }, INTERVAL_MS).unref()
  }

  async #sample(): Promise<void> {
    const { endpoints, hasNvidia } = this.#options
    const now = cpuTimes()
    const passed = now.total - this.#before.total
    const load = passed > 0 ? (1 - (now.idle - this.#before.idle) / passed) * 100 : 0
    this.#before = now
    const ramBytes = totalmem() - freemem()
    // It may take longer than the time between two samples.
    if (hasNvidia()) void this.#graphics.readGpu()
    const tps = await this.#speeds.readModels(endpoints())
    const { reading } = this.#graphics
    const sample: PerfSample = {
      t: Date.now(),
      cpu: rounded(Math.max(0, Math.min(100, load))),
      ramBytes,
      gpu: reading?.util ?? null,
      vramBytes: reading?.usedBytes ?? null,
      tps,
    }
    this.#samples = [...this.#samples, sample].slice(-KEEP)
  }

  /** A damaged file counts as none. */
  #results(): Promise<readonly BenchmarkResult[]> {
    this.#benchmarks ??= this.#file.read().then(
      file => file?.benchmarks ?? [],
      () => [],
    )
    return this.#benchmarks
  }

  /** One result for each model, variant and number of others beside it. */
  async #keep(result: BenchmarkResult): Promise<void> {
    const isSame = ({ modelId, variantId, alongside }: BenchmarkResult) =>
      modelId === result.modelId && variantId === result.variantId && alongside === result.alongside
    const others = (await this.#results()).filter(other => !isSame(other))
    const benchmarks = [result, ...others].slice(0, KEEP_BENCHMARKS)
    this.#benchmarks = Promise.resolve(benchmarks)
    await this.#file
      .write({ benchmarks })
      .catch(error => this.#options.log(`perf: could not save the speed test: ${messageOf(error)}`))
  }
}

function cpuTimes(): CpuTimes {
  let [idle, total] = [0, 0]
  for (const { times } of cpus()) {
    idle += times.idle
    total += times.user + times.nice + times.sys + times.idle + times.irq
  }
  return { idle, total }
}

function parseBenchmarks(content: unknown) {
  if (!isRecord(content)) return undefined
  const benchmarks = recordsIn(content, 'benchmarks').map(
    (entry): BenchmarkResult => ({
      modelId: textIn(entry, 'modelId'),
      variantId: textIn(entry, 'variantId'),
      name: textIn(entry, 'name'),
      genTps: numberIn(entry, 'genTps') ?? 0,
      promptTps: numberIn(entry, 'promptTps') ?? null,
      firstTokenMs: numberIn(entry, 'firstTokenMs') ?? null,
      tokens: numberIn(entry, 'tokens') ?? 0,
      at: textIn(entry, 'at'),
      alongside: numberIn(entry, 'alongside') ?? 0,
    }),
  )
  return { benchmarks }
}
