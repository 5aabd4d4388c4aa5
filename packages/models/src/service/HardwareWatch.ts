import { freeDiskBytes } from '@velmora/download'
import { type Logger, messageOf } from '@velmora/ground'
import { recommend } from '../recommend/recommend.ts'
import type { Backend, Catalog, HardwareInfo, Recommendation } from '../types/index.ts'

interface Options {
  readonly catalog: Catalog
  readonly log: Logger
  readonly detect: (folder: string) => Promise<HardwareInfo>
  /** On the drive where model files go. */
  readonly folder: () => string
  /** What did not work here, whatever the hardware promises. */
  readonly failedBackends: () => readonly Backend[]
  readonly changed: () => void
}

export interface HardwareReading {
  readonly hardware: HardwareInfo
  readonly at: string
  readonly recommendation: Recommendation
}

/** What this computer has, and which models suit it. */
export class HardwareWatch {
  /** The last that succeeded. */
  reading: HardwareReading | undefined
  /** Why the last one failed. */
  problem: string | undefined
  readonly #options: Options
  #running: Promise<void> | undefined

  constructor(options: Options) {
    this.#options = options
  }

  get running(): boolean {
    return this.#running !== undefined
  }

  /** Reads it anew; a caller during a reading waits for that one. */
  read(): Promise<void> {
    this.#running ??= this.#read().finally(() => {
      this.#running = undefined
      this.#options.changed()
    })
    return this.#running
  }

  /** Models came or went, or a build failed, which changes what else can run. */
  async refresh(): Promise<void> {
    if (!this.reading) return
    const free = await freeDiskBytes(this.#options.folder())
    const { hardware, at } = this.reading
    this.#keep(free === undefined ? hardware : { ...hardware, freeDiskBytes: free }, at)
  }

  async #read(): Promise<void> {
    const { detect, folder, log, changed } = this.#options
    changed()
    try {
      const hardware = await detect(folder())
      for (const note of hardware.notes) log.info(`hardware: ${note}`)
      this.#keep(hardware, new Date().toISOString())
      this.problem = undefined
    } catch (error) {
      log.warn(`hardware: ${messageOf(error)}`)
      this.problem = `This computer’s hardware could not be read (${messageOf(error)}).`
    }
  }

  #keep(hardware: HardwareInfo, at: string): void {
    const { catalog, failedBackends } = this.#options
    this.reading = { hardware, at, recommendation: recommend(hardware, catalog, failedBackends()) }
  }
}
