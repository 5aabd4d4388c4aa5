import { findModel } from '../catalog/catalog.ts'
import type {
  AiStatus,
  CompanionView,
  HardwareView,
  InstalledModelView,
  ModelChoice,
  RecommendationView,
  RecommendedModel,
  RuntimeView,
  ServerView,
  VariantFit,
} from '../types/index.ts'
import type { AiContext } from './AiContext.ts'
import type { Companion, Companions } from './Companions.ts'
import type { Downloads } from './Downloads.ts'
import type { HardwareReading } from './HardwareWatch.ts'
import type { InstalledModels } from './InstalledModels.ts'
import type { MainModel } from './MainModel.ts'
import { modelView } from './modelView.ts'

interface Parts {
  readonly context: AiContext
  readonly downloads: Downloads
  readonly main: MainModel
  readonly companions: Companions
  readonly installed: InstalledModels
  /** Will be started as soon as everything is ready for it. */
  readonly awaited: ModelChoice | undefined
}

/** All that the page shows of local models, as it is now. */
export function statusView({ context, downloads, main, companions, installed, awaited }: Parts): AiStatus {
  const { dir, catalog, settings, store, runtimes, hardware } = context
  const reading = hardware?.reading
  const { loaded } = main
  const isLoaded = (modelId: string, variantId: string) =>
    loaded?.modelId === modelId && loaded.variantId === variantId
  return {
    ready: store !== undefined && runtimes !== undefined,
    dir,
    hardware: reading ? hardwareView(reading) : null,
    hardwareProblem: hardware?.problem ?? null,
    detecting: hardware?.running ?? false,
    recommendation: reading ? recommendationView(reading) : null,
    catalog: { version: catalog.catalogVersion, generatedAt: catalog.generatedAt },
    models: catalog.models.map(model =>
      modelView(model, {
        assessments: reading?.recommendation.all ?? [],
        state: ({ id }, variant) => ({
          installed: store?.get(id, variant.id) !== undefined,
          loaded: isLoaded(id, variant.id),
          companion: companions.has(id, variant.id),
          partialBytes: downloads.partialBytes(variant.sha256),
        }),
      }),
    ),
    installed: installedView(context, isLoaded),
    runtime: runtimeView(context),
    server: serverView(main, awaited),
    selected: settings.selected ?? null,
    tasks: downloads.tasks.views(),
    verifying: installed.verifying ?? null,
    lastVerify: installed.lastVerify,
    problem: context.problem ?? store?.folderProblem ?? null,
    autostart: settings.autoload,
    companions: companions.list().map(companion => companionView(companion, context)),
    companionLoading: companions.loading ?? null,
    modelsMoving: context.moving ?? null,
  }
}

function hardwareView({ hardware, at }: HardwareReading): HardwareView {
  const { os, arch, cpu, cores, ramBytes, freeDiskBytes = null, gpus, verified } = hardware
  return {
    os,
    arch,
    cpu,
    cores,
    ramBytes,
    freeDiskBytes,
    gpus: gpus.map(({ name, vendor, vramBytes, driverVersion = null }) => {
      return { name, vendor, vramBytes, driverVersion }
    }),
    verified,
    detectedAt: at,
  }
}

function recommendationView({ recommendation }: HardwareReading): RecommendationView {
  const { summary, isPossible, primary, alternatives, runtime } = recommendation
  return {
    summary,
    isPossible,
    primary: primary && recommended(primary),
    alternatives: alternatives.map(recommended),
    runtime,
  }
}

function recommended({ modelId, variantId, fit, memoryBytes, reasons }: VariantFit): RecommendedModel {
  return { modelId, variantId, fit, memoryBytes, reasons }
}

function installedView(
  context: AiContext,
  isLoaded: (modelId: string, variantId: string) => boolean,
): readonly InstalledModelView[] {
  const { store, settings } = context
  const { selected } = settings
  return (store?.list() ?? []).map(({ modelId, variantId, sizeBytes, sha256, installedAt, verifiedAt }) => {
    const known = context.find(modelId, variantId)
    return {
      modelId,
      variantId,
      name: known?.model.name ?? modelId,
      quant: known?.variant.quant ?? variantId,
      sizeBytes,
      sha256,
      installedAt,
      verifiedAt,
      loaded: isLoaded(modelId, variantId),
      selected: selected?.modelId === modelId && selected.variantId === variantId,
    }
  })
}

function runtimeView({ runtimes, catalog, hardware }: AiContext): RuntimeView | null {
  if (!runtimes) return null
  const { build, version } = catalog.runtime
  const active = runtimes.active()
  const choice = hardware?.reading && runtimes.select(hardware.reading.hardware)
  const chosen = choice?.build
  return {
    build,
    version,
    choice: {
      backend: chosen?.backend ?? null,
      buildId: chosen?.id ?? null,
      supported: chosen !== undefined,
      reason: choice?.reason ?? 'Reading this computer’s hardware…',
      downloadBytes: chosen ? runtimes.downloadBytes(chosen) : 0,
      installed: chosen !== undefined && runtimes.installedFor(chosen) !== undefined,
    },
    active: active
      ? {
          id: active.id,
          backend: active.backend,
          version: active.version,
          devices: active.devices,
          installedAt: active.installedAt,
          outdated: !runtimes.isCurrent(active),
        }
      : null,
    installed: runtimes.list().map(({ id, backend, version }) => ({ id, backend, version })),
    failures: runtimes.failures().map(({ backend, reason, at }) => ({ backend, reason, at })),
  }
}

function serverView({ server, backend }: MainModel, awaited: ModelChoice | undefined): ServerView {
  const { state = 'stopped', model, lastError = null, restarts = 0 } = server?.status() ?? {}
  const shown = state === 'stopped' ? undefined : model
  const { modelId = null, variantId = null } = shown ?? awaited ?? {}
  return {
    state: state === 'stopped' && awaited ? 'starting' : state,
    modelId,
    variantId,
    context: shown?.context ?? null,
    gpuLayers: shown?.gpuLayers ?? null,
    backend: shown ? (backend ?? null) : null,
    lastError,
    restarts,
  }
}

function companionView(
  { modelId, variantId, server, use }: Companion,
  { catalog }: AiContext,
): CompanionView {
  const { state, model, lastError = null } = server.status()
  const shown = state === 'stopped' ? undefined : model
  return {
    modelId,
    variantId,
    name: findModel(modelId, catalog)?.name ?? modelId,
    state,
    context: shown?.context ?? null,
    gpuLayers: shown?.gpuLayers ?? null,
    lastError,
    memoryBytes: use.vram + use.ram,
    onGraphicsBytes: use.vram,
  }
}
