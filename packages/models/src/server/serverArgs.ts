import type { GpuLayers } from '../types/index.ts'

/** Which model a server runs, and how. */
export interface LaunchSpec {
  readonly modelPath: string
  readonly modelId: string
  readonly variantId: string
  readonly sha256: string
  readonly context: number
  readonly gpuLayers: GpuLayers
  /** How much system memory conversations may take that others have interrupted. */
  readonly keptBytes: number
}

export function serverArgs(spec: LaunchSpec, port: number, key: string): readonly string[] {
  const { modelPath, modelId, context, gpuLayers, keptBytes } = spec
  return [
    ['-m', modelPath],
    ['--host', '127.0.0.1'],
    ['--port', String(port)],
    ['--api-key', key],
    ['-c', String(context)],
    ['-ngl', gpuLayers === 'all' ? 'all' : String(Math.max(0, Math.floor(gpuLayers)))],
    ['-np', '1'],
    // So often it can tell how far it has read.
    ['-b', '512'],
    ['--jinja'],
    // Reasoning comes apart from the answer.
    ['--reasoning-format', 'deepseek'],
    ['--fit', 'off'],
    ['-cram', String(Math.floor(keptBytes / 2 ** 20))],
    ['--no-webui'],
    ['--no-slots'],
    ['--metrics'],
    ['--alias', modelId],
  ].flat()
}
