import { findModel } from '../catalog/catalog.ts'
import type { Backend, HardwareInfo, ServerState } from '../types/index.ts'
import type { AiContext } from './AiContext.ts'
import type { MainModel } from './MainModel.ts'

/** How this computer introduces itself to those that want to use its model. */
export interface NodeHello {
  readonly app: { readonly version: string }
  readonly runtime: { readonly name: string; readonly version: string; readonly backend: Backend } | null
  readonly hardware: Pick<HardwareInfo, 'os' | 'arch' | 'cpu' | 'cores' | 'ramBytes'> & {
    readonly gpus: readonly Pick<HardwareInfo['gpus'][number], 'name' | 'vendor' | 'vramBytes'>[]
  }
  readonly models: readonly {
    readonly id: string
    readonly variant: string
    readonly loaded: boolean
    readonly contextLength: number
  }[]
  readonly state: 'ready' | 'starting' | 'no_model' | 'error'
}

export function nodeHello(context: AiContext, main: MainModel, appVersion: string): NodeHello {
  const { store, runtimes, catalog } = context
  const runtime = main.runtime ?? runtimes?.active()
  const { state = 'stopped', model } = main.server?.status() ?? {}
  const installed = store?.list() ?? []
  return {
    app: { version: appVersion },
    runtime: runtime
      ? { name: catalog.runtime.name, version: runtime.build, backend: main.backend ?? runtime.backend }
      : null,
    hardware: hardwareOf(context.hardware?.reading?.hardware),
    models: installed.map(({ modelId, variantId }) => {
      const isMain = main.loaded !== undefined && model?.modelId === modelId && model.variantId === variantId
      return {
        id: modelId,
        variant: variantId,
        loaded: isMain && state === 'ready',
        contextLength: isMain ? model.context : (findModel(modelId, catalog)?.defaultContext ?? 0),
      }
    }),
    state: stateOf(state, installed.length > 0),
  }
}

function stateOf(state: ServerState, hasModel: boolean): NodeHello['state'] {
  if (state === 'ready' || state === 'starting') return state
  return state === 'error' && hasModel ? 'error' : 'no_model'
}

function hardwareOf(hardware: HardwareInfo | undefined): NodeHello['hardware'] {
  if (!hardware) return { os: 'windows', arch: 'x64', cpu: 'unknown', cores: 1, ramBytes: 0, gpus: [] }
  const { os, arch, cpu, cores, ramBytes, gpus } = hardware
  return {
    os,
    arch,
    cpu,
    cores,
    ramBytes,
    gpus: gpus.map(({ name, vendor, vramBytes }) => ({ name, vendor, vramBytes })),
  }
}
