import { temporaryFolder } from '@velmora/ground/testing'
import { AiService, type HardwareInfo } from '@velmora/models'
import { GIB, sampleHardware } from '@velmora/models/testing'
import type { AiStatus, DownloadPlan, ModelsFolderView, PerfView } from '../../src/shared/bridge/index.ts'
import { variantKey } from '../models/variants.ts'
import { PERF, sampleDownload, sampleInstalled, sampleServer } from './models.ts'
import { NOW } from './samples.ts'

const MAIN = { modelId: 'qwen3-8b', variantId: 'q4_k_m' }
const BESIDE = { modelId: 'granite-4.2-3b', variantId: 'q4_k_m' }
const OWN = { modelId: 'velmora-orvessa-4b', variantId: 'q4_k_m' }
const COMING = { modelId: 'gpt-oss-20b', variantId: 'mxfp4' }

/** The whole catalogue as a computer with a graphics card of 16 GB sees it, without any model yet. */
export async function catalogStatus(other: Partial<HardwareInfo> = {}): Promise<AiStatus> {
  const log = { info: () => {}, warn: () => {}, error: () => {} }
  const settings = { getSetting: () => undefined, setSetting: () => {} }
  const service = new AiService({
    dir: temporaryFolder(),
    settings,
    log,
    appVersion: '1',
    autoBuiltIn: false,
    detect: async () =>
      sampleHardware({
        ramBytes: 32 * GIB,
        gpus: [{ name: 'NVIDIA GeForce RTX 4080', vendor: 'nvidia', vramBytes: 16 * GIB }],
        ...other,
      }),
  })
  await service.start()
  const status = service.status()
  await service.shutdown()
  return status
}

/** Two models run, a third is on its way, and a fourth waits to be used. */
export async function busyStatus(): Promise<AiStatus> {
  const status = await catalogStatus()
  const installed = [MAIN, BESIDE, OWN].map(choice => {
    const { name, variants } = status.models.find(({ id }) => id === choice.modelId) ?? {}
    const sizeBytes = variants?.find(({ id }) => id === choice.variantId)?.sizeBytes ?? 0
    return sampleInstalled({ ...choice, name: name ?? '', sizeBytes, loaded: choice === MAIN })
  })
  const has = (modelId: string, variantId: string) =>
    installed.some(file => file.modelId === modelId && file.variantId === variantId)
  const is = (choice: typeof MAIN, modelId: string, variantId: string) =>
    variantKey(modelId, variantId) === variantKey(choice.modelId, choice.variantId)
  return {
    ...status,
    runtime: status.runtime && {
      ...status.runtime,
      active: {
        id: 'b11960-cuda',
        backend: 'cuda',
        version: '11960',
        devices: [],
        installedAt: NOW,
        outdated: false,
      },
    },
    installed,
    models: status.models.map(model => ({
      ...model,
      variants: model.variants.map(variant => ({
        ...variant,
        installed: has(model.id, variant.id),
        loaded: is(MAIN, model.id, variant.id),
        companion: is(BESIDE, model.id, variant.id),
      })),
    })),
    server: sampleServer({ ...MAIN, state: 'ready', context: 8192, gpuLayers: 'all', backend: 'cuda' }),
    companions: [
      {
        ...BESIDE,
        name: 'Granite 4.2 3B',
        state: 'ready',
        context: 8192,
        gpuLayers: 'all',
        lastError: null,
        memoryBytes: 3 * GIB,
        onGraphicsBytes: 3 * GIB,
      },
    ],
    tasks: [
      sampleDownload({
        ...COMING,
        key: `model:${variantKey(COMING.modelId, COMING.variantId)}`,
        label: 'gpt-oss 20B MXFP4',
        bytes: 4.6 * GIB,
        total: 11.28 * GIB,
        speed: 38.4 * 2 ** 20,
      }),
    ],
  }
}

export const BUSY_PERF: PerfView = {
  ...PERF,
  samples: PERF.samples.map((sample, index) => ({
    ...sample,
    gpu: 40 + 2 * index + (index === 10 ? 1 : 0),
    vramBytes: 9.6 * GIB,
    tps: index % 6 < 2 ? 0 : 38 + (index % 3),
  })),
  gpu: { name: 'NVIDIA GeForce RTX 4080', totalBytes: 16 * GIB, tempC: 54 },
  models: PERF.models.map(model => ({ ...model, ...MAIN, name: 'Qwen3 8B' })),
  benchmarks: [
    speedTest(BESIDE, 'Granite 4.2 3B', 112),
    speedTest(MAIN, 'Qwen3 8B', 58.6),
    speedTest(OWN, 'Velmora Orvessa 4B', 96.3),
  ],
}

function speedTest(choice: typeof MAIN, name: string, genTps: number): PerfView['benchmarks'][number] {
  return {
    ...choice,
    name,
    genTps,
    promptTps: 1210,
    firstTokenMs: 180,
    tokens: 128,
    at: new Date(PERF.samples[0]?.t ?? 0).toISOString(),
    alongside: 0,
  }
}

/** What the download of a model takes whose licence has to be accepted. */
export function licensedPlan({ models }: AiStatus): DownloadPlan {
  const model = models.find(({ license }) => license.requiresAcceptance)
  const variant = model?.variants[0]
  if (!model || !variant) throw new Error('No model has such a licence.')
  const { id, name, publisher, license, upstream } = model
  const { quant, file, sizeBytes, sha256, fit, memoryBytes, reasons } = variant
  return {
    kind: 'model',
    model: { id, name, publisher, quant, file, sizeBytes, sha256, ...upstream },
    license,
    fit: { fit, memoryBytes, reasons },
    modelBytes: sizeBytes,
    runtime: null,
    totalBytes: sizeBytes,
    token: 'plan-1',
    expiresAt: NOW,
    freeDiskBytes: 212 * GIB,
    diskNeededBytes: 3 * GIB,
    freeAfterBytes: 212 * GIB - sizeBytes,
    enoughDisk: true,
  }
}

export const FOLDER: ModelsFolderView = {
  path: 'D:\\Models\\Velmora',
  custom: true,
  defaultPath: 'C:\\Users\\Ana\\AppData\\Roaming\\Velmora\\ai\\models',
  freeBytes: 212 * GIB,
  usedBytes: 9.3 * GIB,
  leftoverBytes: 1.3 * GIB,
  moving: null,
  problem: null,
}
