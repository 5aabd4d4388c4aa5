import type {
  AiStatus,
  DownloadTaskView,
  InstalledModelView,
  ModelView,
  PerfView,
  ServerView,
  VariantView,
} from '../../src/shared/bridge/index.ts'
import { minutesAgo, NOW } from './samples.ts'

const SHA256 = '3f'.repeat(32)

export function sampleVariant(fields: Partial<VariantView> = {}): VariantView {
  return {
    id: 'q4_k_m',
    quant: 'Q4_K_M',
    file: 'model.gguf',
    sizeBytes: 2_700_000_000,
    sha256: SHA256,
    qualityNote: 'Smallest recommended size; a small loss of quality against the original.',
    available: true,
    fit: 'gpu',
    memoryBytes: 3_500_000_000,
    speed: 'fast',
    reasons: ['Fits in your 8 GB graphics memory with 3 GB to spare.'],
    installed: false,
    loaded: false,
    companion: false,
    partialBytes: 0,
    ...fields,
  }
}

export function sampleModel(fields: Partial<ModelView> = {}): ModelView {
  return {
    id: 'qwen3.5-4b',
    name: 'Qwen3.5 4B',
    family: 'Qwen3.5',
    publisher: 'Qwen (Alibaba Cloud)',
    parameters: 4_200_000_000,
    capabilities: ['chat', 'reasoning', 'tools'],
    tradeoffs: 'Small and quick enough for most computers.',
    notes: [],
    nativeContext: 262_144,
    defaultContext: 8192,
    coding: false,
    uncensored: false,
    builtIn: false,
    madeFrom: null,
    upstream: { repo: 'Qwen/Qwen3.5-4B-GGUF', revision: '0'.repeat(40), baseModel: 'Qwen/Qwen3.5-4B' },
    license: {
      id: 'Apache-2.0',
      name: 'Apache License 2.0',
      summary: 'Free to use, change and share, also commercially.',
      restrictions: [],
      requiresAcceptance: false,
      redistribution: 'Velmora downloads the files from the publisher.',
    },
    variants: [sampleVariant()],
    ...fields,
  }
}

export function sampleInstalled(fields: Partial<InstalledModelView> = {}): InstalledModelView {
  return {
    modelId: 'qwen3.5-4b',
    variantId: 'q4_k_m',
    name: 'Qwen3.5 4B',
    quant: 'Q4_K_M',
    sizeBytes: 2_700_000_000,
    sha256: SHA256,
    installedAt: minutesAgo(9000),
    verifiedAt: minutesAgo(9000),
    loaded: false,
    selected: false,
    ...fields,
  }
}

export function sampleServer(fields: Partial<ServerView> = {}): ServerView {
  return {
    state: 'stopped',
    modelId: null,
    variantId: null,
    context: null,
    gpuLayers: null,
    backend: null,
    lastError: null,
    restarts: 0,
    ...fields,
  }
}

export function sampleDownload(fields: Partial<DownloadTaskView> = {}): DownloadTaskView {
  return {
    key: 'model:qwen3.5-9b:q4_k_m',
    kind: 'model',
    modelId: 'qwen3.5-9b',
    variantId: 'q4_k_m',
    label: 'Qwen3.5 9B Q4_K_M',
    stage: 'model',
    phase: 'downloading',
    bytes: 0,
    total: 5_600_000_000,
    speed: 0,
    error: null,
    ...fields,
  }
}

/** Without any fields, a computer on which no model was ever downloaded. */
export function sampleAi(fields: Partial<AiStatus> = {}): AiStatus {
  return {
    ready: true,
    dir: '/home/user/.velmora/ai',
    hardware: {
      os: 'windows',
      arch: 'x64',
      cpu: 'AMD Ryzen 7 7700X 8-Core Processor',
      cores: 16,
      ramBytes: 32 * 2 ** 30,
      freeDiskBytes: 420 * 2 ** 30,
      gpus: [
        {
          name: 'NVIDIA GeForce RTX 4060',
          vendor: 'nvidia',
          vramBytes: 8 * 2 ** 30,
          driverVersion: '581.57',
        },
      ],
      verified: true,
      detectedAt: minutesAgo(20),
    },
    hardwareProblem: null,
    detecting: false,
    recommendation: null,
    catalog: { version: '2026-06-01.0badcafe', generatedAt: minutesAgo(20_000) },
    models: [sampleModel()],
    installed: [],
    runtime: null,
    server: sampleServer(),
    selected: null,
    tasks: [],
    verifying: null,
    lastVerify: null,
    problem: null,
    autostart: true,
    companions: [],
    companionLoading: null,
    modelsMoving: null,
    ...fields,
  }
}

const CHOICE = { modelId: 'qwen3.5-4b', variantId: 'q4_k_m' }

/** A computer whose model is loaded. */
export const LOADED_AI = sampleAi({
  models: [sampleModel({ variants: [sampleVariant({ installed: true, loaded: true })] })],
  installed: [sampleInstalled({ loaded: true, selected: true })],
  server: sampleServer({ ...CHOICE, state: 'ready', context: 32_768, gpuLayers: 'all', backend: 'cuda' }),
  selected: CHOICE,
})

export const PERF: PerfView = {
  samples: [12, 18, 15, 31, 26, 42, 33, 24, 29, 19, 23].map((cpu, index) => ({
    t: Date.parse(NOW) - (10 - index) * 2000,
    cpu,
    ramBytes: (11 + cpu / 20) * 2 ** 30,
    gpu: Math.min(100, cpu * 2 + 15),
    vramBytes: 4.2 * 2 ** 30,
    tps: cpu,
  })),
  ramTotalBytes: 32 * 2 ** 30,
  gpu: { name: 'NVIDIA GeForce RTX 4060', totalBytes: 8 * 2 ** 30, tempC: 54 },
  models: [
    {
      ...CHOICE,
      name: 'Qwen3.5 4B',
      primary: true,
      nowTps: 41.2,
      genTps: 44.8,
      promptTps: 1210,
      tokensTotal: 18_400,
      busy: true,
    },
  ],
  benchmarks: [],
  benchmarking: null,
  intervalMs: 2000,
}
