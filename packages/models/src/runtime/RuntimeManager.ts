import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readdir, rename, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { JsonFile } from '@velmora/ground'
import { Downloader, type DownloadProgress } from '../download/index.ts'
import { execProbe, type RunProgram } from '../hardware/execProbe.ts'
import { chooseBackend } from '../recommend/chooseBackend.ts'
import type { Backend, HardwareInfo, RuntimeBuild, RuntimeRelease } from '../types/index.ts'
import { checkServer } from './checkServer.ts'
import { RuntimeError } from './RuntimeError.ts'
import {
  type InstalledRuntime,
  parseRuntimeState,
  type RuntimeFailure,
  type RuntimeState,
} from './RuntimeState.ts'
import { unpackServer } from './unpackServer.ts'

interface Options {
  /** The AI folder. */
  readonly root: string
  /** The only release whose builds are used. */
  readonly release: RuntimeRelease
  readonly downloader?: Downloader
  readonly run?: RunProgram
  readonly platform?: NodeJS.Platform
}

/** The build that suits a computer, or why there is none. */
export interface RuntimeChoice {
  readonly build: RuntimeBuild | undefined
  readonly reason: string
}

interface Running {
  readonly signal?: AbortSignal
  readonly onProgress?: (asset: string, progress: DownloadProgress) => void
}

const MAX_REASON = 500
const EMPTY: RuntimeState = { v: 1, runtimes: [], active: null, failures: [] }

/** The builds of llama.cpp on this computer: it fetches them, proves that they run, and remembers which did not. */
export class RuntimeManager {
  readonly #options: Required<Options>
  readonly #file: JsonFile<RuntimeState>
  #state: RuntimeState

  static async open(options: Options): Promise<RuntimeManager> {
    const folder = join(options.root, 'runtimes/llama.cpp')
    await mkdir(folder, { recursive: true })
    const file = new JsonFile(join(options.root, 'runtimes/state.json'), parseRuntimeState)
    const state = (await file.read()) ?? EMPTY
    const runtimes = state.runtimes.filter(({ serverPath }) => existsSync(serverPath))
    const active = runtimes.some(({ id }) => id === state.active) ? state.active : null
    const leftovers = (await readdir(folder)).filter(name => name.startsWith('.tmp-'))
    await Promise.all(leftovers.map(name => rm(join(folder, name), { recursive: true, force: true })))
    return new RuntimeManager(options, file, { ...state, runtimes, active })
  }

  private constructor(options: Options, file: JsonFile<RuntimeState>, state: RuntimeState) {
    this.#options = {
      downloader: new Downloader(),
      run: execProbe,
      platform: process.platform,
      ...options,
    }
    this.#file = file
    this.#state = state
  }

  /** Those that can be used. An earlier release's stay on the disk, but are not among them. */
  list(): readonly InstalledRuntime[] {
    return this.#state.runtimes.filter(({ build }) => build === this.#release.build)
  }

  active(): InstalledRuntime | undefined {
    return this.list().find(({ id }) => id === this.#state.active)
  }

  /** What did not work here with this release. */
  failures(): readonly RuntimeFailure[] {
    return this.#state.failures.filter(({ build }) => build === this.#release.build)
  }

  failedBackends(): readonly Backend[] {
    return this.failures().map(({ backend }) => backend)
  }

  installedFor(build: RuntimeBuild): InstalledRuntime | undefined {
    return this.list().find(({ backend, buildId }) => backend === build.backend && buildId === build.id)
  }

  downloadBytes(build: RuntimeBuild): number {
    return this.installedFor(build) ? 0 : build.assets.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0)
  }

  /** The best build for a computer that did not fail there. */
  select(hardware: HardwareInfo): RuntimeChoice {
    const { backend, reason } = chooseBackend(hardware, this.failedBackends())
    if (!backend) return { build: undefined, reason }
    const { os, arch } = hardware
    const build = this.#release.builds.find(
      other =>
        other.os === os && other.arch === arch && other.backend === backend && other.supportedByVelmora,
    )
    if (!build)
      return {
        build,
        reason: `No ${backend} build of llama.cpp ${this.#release.build} for ${os} ${arch}.`,
      }
    const failed = this.failures().map(failure => `${failure.backend} failed: ${failure.reason}`)
    return { build, reason: failed.length > 0 ? `${reason} (${failed.join('; ')})` : reason }
  }

  /** After a failure to unpack or start, the downloaded archives stay for the next attempt. */
  async install(build: RuntimeBuild, { signal, onProgress }: Running = {}): Promise<InstalledRuntime> {
    if (!build.supportedByVelmora)
      throw new RuntimeError('unsupported', `${build.id} is not supported by Velmora yet.`)
    const installed = this.installedFor(build)
    if (installed) return installed
    const { root, downloader } = this.#options
    const archives: string[] = []
    for (const { name, url, sha256, sizeBytes: size } of build.assets) {
      const dest = join(root, 'runtimes/downloads', name)
      const report = onProgress && ((progress: DownloadProgress) => onProgress(name, progress))
      await downloader.download({ url, dest, sha256, size, signal, onProgress: report })
      archives.push(dest)
    }
    const runtime = await this.#unpack(build, archives)
    const others = this.#state.runtimes.filter(({ id }) => id !== runtime.id)
    await this.#save({ runtimes: [...others, runtime] })
    await Promise.all(archives.map(archive => rm(archive, { force: true })))
    return runtime
  }

  async setActive(id: string): Promise<void> {
    if (!this.list().some(runtime => runtime.id === id))
      throw new RuntimeError('not_installed', `Runtime ${id} is not installed.`)
    await this.#save({ active: id })
  }

  /** The back-end is not chosen again with this release until the failures are cleared. */
  async recordFailure(backend: Backend, reason: string): Promise<void> {
    const { build } = this.#release
    const others = this.#state.failures.filter(other => other.backend !== backend || other.build !== build)
    const at = new Date().toISOString()
    const failure = { backend, build, reason: reason.slice(0, MAX_REASON), at }
    const active = this.active()?.backend === backend ? null : this.#state.active
    await this.#save({ failures: [...others, failure], active })
  }

  async clearFailures(): Promise<void> {
    await this.#save({ failures: [] })
  }

  get #release(): RuntimeRelease {
    return this.#options.release
  }

  async #save(changes: Partial<RuntimeState>): Promise<void> {
    this.#state = { ...this.#state, ...changes }
    await this.#file.write(this.#state)
  }

  /** Only a server that runs here gets its final place. */
  async #unpack(build: RuntimeBuild, archives: readonly string[]): Promise<InstalledRuntime> {
    const { root, run, platform } = this.#options
    const { backend, id: buildId } = build
    const id = `${this.#release.build}-${backend}`
    const folder = join(root, 'runtimes/llama.cpp')
    const scratch = join(folder, `.tmp-${id}-${randomBytes(4).toString('hex')}`)
    try {
      const program = platform === 'win32' ? 'llama-server.exe' : 'llama-server'
      const server = await unpackServer({ archives, scratch, program, tar: tarOf(platform), run })
      if (platform !== 'win32') await run('chmod', ['+x', server], 10_000)
      const { ok, reason, version, devices } = await checkServer({
        serverPath: server,
        backend,
        build: this.#release.build,
        run,
      })
      if (!ok) throw new RuntimeError('check_failed', reason ?? 'llama-server did not start.')
      const dir = join(folder, id)
      await rm(dir, { recursive: true, force: true })
      await rename(dirname(server), dir)
      const now = new Date().toISOString()
      return {
        id,
        build: this.#release.build,
        backend,
        buildId,
        dir,
        serverPath: join(dir, basename(server)),
        version,
        devices,
        installedAt: now,
        checkedAt: now,
      }
    } finally {
      await rm(scratch, { recursive: true, force: true })
    }
  }
}

/** Windows has its own, which also reads .zip files; another one on the search path may not. */
function tarOf(platform: NodeJS.Platform): string {
  if (platform !== 'win32') return 'tar'
  return join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'tar.exe')
}
