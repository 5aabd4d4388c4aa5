import type { DownloadProgress } from '@velmora/download'
import { RuntimeError } from '../runtime/RuntimeError.ts'
import type { DownloadFailure } from '../types/index.ts'
import type { AiContext } from './AiContext.ts'
import { waitOf } from './describeFailure.ts'

interface RuntimeProgress {
  readonly bytes: number
  readonly total: number
  readonly speed: number
  readonly error: DownloadFailure | null
  /** Everything is here; now it is unpacked and tried. */
  readonly complete: boolean
}

type Report = (progress: RuntimeProgress) => void

/** Installs the build of llama.cpp that suits this computer, for all who want one at the same time. */
export class RuntimeInstaller {
  readonly #context: AiContext
  #running: Promise<void> | undefined

  constructor(context: AiContext) {
    this.#context = context
  }

  /** The first caller's signal and progress govern it; the others only wait. */
  installRuntime(signal: AbortSignal, report: Report): Promise<void> {
    this.#running ??= this.#install(signal, report).finally(() => {
      this.#running = undefined
    })
    return this.#running
  }

  async #install(signal: AbortSignal, report: Report): Promise<void> {
    const { log } = this.#context
    const { runtimes, hardware } = this.#context.need()
    const { build, reason } = runtimes.select(hardware)
    if (!build) throw new RuntimeError('unsupported', reason)
    const total = build.assets.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0)
    const arrived = new Map<string, number>()
    const onProgress = (asset: string, progress: DownloadProgress) => {
      arrived.set(asset, progress.bytes)
      const bytes = [...arrived.values()].reduce((sum, part) => sum + part, 0)
      report({ bytes, total, speed: progress.speed, error: waitOf(progress), complete: bytes >= total })
    }
    try {
      const { id, version, devices } = await runtimes.install(build, { signal, onProgress })
      await runtimes.setActive(id)
      const seen = devices.join(' | ') || 'processor only'
      log.info(`models: runtime ${id} installed (${version ?? 'version unknown'}); devices: ${seen}`)
    } catch (error) {
      if (!(error instanceof RuntimeError) || error.code !== 'check_failed') throw error
      await runtimes.recordFailure(build.backend, error.message)
      const next = runtimes.select(hardware).build
      // What keeps all of them from starting may be mended; the next attempt begins with the best one again.
      if (!next) await runtimes.clearFailures()
      const size = next && Math.round(runtimes.downloadBytes(next) / 1_000_000)
      const advice = next
        ? ` The ${next.backend} build is next (${size} MB): install the runtime again to use it.`
        : ''
      throw new RuntimeError(
        'check_failed',
        `The ${build.backend} build did not start on this computer: ${error.message}.${advice}`,
      )
    }
  }
}
