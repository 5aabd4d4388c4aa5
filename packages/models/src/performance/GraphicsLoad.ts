import { nvidiaSmi } from '../hardware/detectHardware.ts'
import { execProbe, type RunProgram } from '../hardware/execProbe.ts'

export interface GpuReading {
  /** In percent. */
  readonly util: number
  readonly usedBytes: number
  readonly totalBytes: number
  readonly name: string
  readonly tempC: number | null
}

const QUERY = '--query-gpu=utilization.gpu,memory.used,memory.total,name,temperature.gpu'
const TIMEOUT_MS = 4_000

/** The load of the first NVIDIA card. Where its tool fails once, it isn't asked again. */
export class GraphicsLoad {
  /** The last one that succeeded. */
  reading: GpuReading | undefined
  readonly #run: RunProgram
  #state: 'free' | 'reading' | 'broken' = 'free'

  constructor(run: RunProgram = execProbe) {
    this.#run = run
  }

  async readGpu(): Promise<void> {
    if (this.#state !== 'free') return
    this.#state = 'reading'
    const args = [QUERY, '--format=csv,noheader,nounits']
    const { ok, stdout } = await this.#run(nvidiaSmi(), args, TIMEOUT_MS)
    this.reading = ok ? parse(stdout) : undefined
    this.#state = ok ? 'free' : 'broken'
  }
}

function parse(output: string): GpuReading {
  const [line = ''] = output.split(/\r?\n/)
  const fields = line.split(',').map(field => field.trim())
  const [util, used, total, , temperature] = fields.map(field =>
    field !== '' && Number.isFinite(Number(field)) ? Number(field) : undefined,
  )
  return {
    util: util ?? 0,
    usedBytes: (used ?? 0) * 2 ** 20,
    totalBytes: (total ?? 0) * 2 ** 20,
    name: fields[3] ?? 'Graphics card',
    tempC: temperature ?? null,
  }
}
