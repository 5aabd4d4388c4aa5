import type { AiStatus, GpuLayers, PerfView, ServerState } from '../../src/shared/bridge/index.ts'
import { formatRate, type StatusInfo } from '../text/index.ts'
import { BACKEND_LABELS } from './modelWords.ts'
import { findVariant, variantKey } from './variants.ts'

/** A model that runs, starts or failed to. */
export interface RunningModel {
  readonly key: string
  readonly modelId: string
  readonly variantId: string
  readonly name: string
  readonly state: ServerState
  /** The main model, not one beside it. */
  readonly primary: boolean
  /** Tokens of conversation that it keeps in mind. */
  readonly context: number | null
  /** Where it runs, read after "on the". */
  readonly device: string
  readonly error: string | null
}

/** The main model first. */
export function runningModels(ai: AiStatus): readonly RunningModel[] {
  const { server } = ai
  const main = server.state !== 'stopped' && findVariant(ai, server.modelId, server.variantId)
  const beside = ai.companions.map(companion => ({
    key: variantKey(companion.modelId, companion.variantId),
    modelId: companion.modelId,
    variantId: companion.variantId,
    name: companion.name,
    state: companion.state,
    primary: false,
    context: companion.context,
    device: deviceWords(companion.gpuLayers, 'graphics card'),
    error: companion.state === 'ready' ? null : companion.lastError,
  }))
  if (!main) return beside
  const { model, variant } = main
  const whole = BACKEND_LABELS[server.backend ?? 'cpu'] ?? 'graphics card'
  return [
    {
      key: 'main',
      modelId: model.id,
      variantId: variant.id,
      name: model.name,
      state: server.state,
      primary: true,
      context: server.context,
      device: deviceWords(server.gpuLayers, whole),
      error: server.state === 'ready' ? null : server.lastError,
    },
    ...beside,
  ]
}

function deviceWords(gpuLayers: GpuLayers | null, whole: string): string {
  if (gpuLayers === 'all') return whole
  return gpuLayers ? 'graphics card + processor' : 'processor'
}

const STATES: Readonly<Record<ServerState, StatusInfo>> = {
  ready: { label: 'Ready', tone: 'ok', lit: true },
  starting: { label: 'Loading…', tone: 'live', lit: true, pulse: true },
  error: { label: 'Stopped with an error', tone: 'danger' },
  stopped: { label: 'Stopped with an error', tone: 'danger' },
}
const WRITING: StatusInfo = { label: 'Writing', tone: 'live', lit: true, pulse: true }

export interface MeasuredModel {
  readonly status: StatusInfo
  /** Its speed, and what that figure is: "now", "average" or "measured". */
  readonly rate: string
  readonly rateKind: string
}

/** How a running model does, by the newest figures. */
export function measured(model: RunningModel, perf: PerfView | null): MeasuredModel {
  const isThis = ({ modelId, variantId }: { readonly modelId: string; readonly variantId: string }) =>
    modelId === model.modelId && variantId === model.variantId
  const speed = perf?.models.find(isThis)
  const rates = [
    ['now', speed?.nowTps],
    ['average', speed?.genTps],
    ['measured', perf?.benchmarks.find(isThis)?.genTps],
  ] as const
  const [rateKind, rate] = rates.find(([, value]) => value && value > 0) ?? ['', null]
  const writes = model.state === 'ready' && speed?.busy
  return { status: writes ? WRITING : STATES[model.state], rate: formatRate(rate), rateKind }
}
