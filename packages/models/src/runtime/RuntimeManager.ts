import { existsSync } from 'node:fs'
import { mkdir, readdir, rm } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { Downloader, type DownloadProgress } from '@velmora/download'
import { JsonFile } from '@velmora/ground'
import { execProbe, type RunProgram } from '../hardware/execProbe.ts'
import { chooseBackend } from '../recommend/chooseBackend.ts'
import type { Backend, HardwareInfo, RuntimeBuild, RuntimeRelease } from '../types/index.ts'
import { FALLBACK_ORDER, fasterThan, upTo } from './backends.ts'
import { RuntimeError } from './RuntimeError.ts'
import {
  type InstalledRuntime,
  parseRuntimeState,
  type RuntimeFailure,
  type RuntimeState,
} from './RuntimeState.ts'
import { setUpBuild } from './setUpBuild.ts'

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

interface Wish extends Running {
  /** The one to use instead of the fastest; what is faster isn't tried at all. */
  readonly backend?: Backend
  /** False to fail with the first build that doesn't run here. */
  readonly fallBack?: boolean
  readonly onFallback?: (backend: Backend, reason: string) => void
}

const MAX_REASON = 500
const EMPTY: RuntimeState = { v: 1, runtimes: [], active: null, failures: [] }

/** The builds of llama.cpp on this computer: it fetches them, proves that they run, and remembers which did not. */
export class RuntimeManager {
  readonly #options: Required<Options>
  readonly #file: JsonFile<RuntimeState>
  #state: RuntimeState

  static async open(options: Options): Promise<RuntimeManager> {
    const folder = folderOf(options.root)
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

  /** Those that can be used: this release's, or an earlier one's as long as there is none. */
  list(): readonly InstalledRuntime[] {
    const { runtimes } = this.#state
    const current = runtimes.filter(runtime => this.isCurrent(runtime))
    return current.length > 0 ? current : runtimes.filter(({ build }) => build === runtimes.at(-1)?.build)
  }

  /** Whether it is of the release that belongs to this version of Velmora. */
  isCurrent(runtime: InstalledRuntime | undefined): boolean {
    return runtime?.build === this.#release.build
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

  hasFailed({ backend, build }: InstalledRuntime): boolean {
    return this.#state.failures.some(failure => failure.backend === backend && failure.build === build)
  }

  installedFor(build: RuntimeBuild): InstalledRuntime | undefined {
    return this.list().find(
      runtime => this.isCurrent(runtime) && runtime.backend === build.backend && runtime.buildId === build.id,
    )
  }

  downloadBytes(build: RuntimeBuild): number {
    return this.installedFor(build) ? 0 : build.assets.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0)
  }

  /** The best build for a computer that did not fail there and isn't excluded. */
  select(hardware: HardwareInfo, excluded: readonly Backend[] = []): RuntimeChoice {
    const { backend, reason } = chooseBackend(hardware, [...this.failedBackends(), ...excluded])
    if (!backend) return { build: undefined, reason }
    const failed = this.failures().map(failure => `${failure.backend} failed: ${failure.reason}`)
    return this.#choice(hardware, backend, failed.length > 0 ? `${reason} (${failed.join('; ')})` : reason)
  }

  /** Installs and activates the best build that runs here. */
  async ensure(hardware: HardwareInfo, wish: Wish = {}): Promise<InstalledRuntime> {
    const { backend, fallBack = true, onFallback, ...running } = wish
    let excluded = backend ? fasterThan(backend) : []
    for (const attempt of FALLBACK_ORDER.keys()) {
      const asked = attempt === 0 && backend && !this.failedBackends().includes(backend)
      const { build, reason } = asked
        ? this.#choice(hardware, backend, 'requested')
        : this.select(hardware, excluded)
      if (!build) throw new RuntimeError('unsupported', reason)
      try {
        const runtime = await this.install(build, running)
        await this.setActive(runtime.id)
        return runtime
      } catch (error) {
        if (!(error instanceof RuntimeError) || error.code !== 'check_failed') throw error
        await this.recordFailure(build.backend, error.message)
        if (!fallBack) throw error
        onFallback?.(build.backend, error.message)
        excluded = upTo(build.backend)
      }
    }
    throw new RuntimeError('unsupported', 'No llama.cpp build started on this computer.')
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
      const begins = name.endsWith('.zip') ? 'PK' : '\x1f\x8b'
      await downloader.download({ url, dest, sha256, size, begins, signal, onProgress: report })
      archives.push(dest)
    }
    const { run, platform } = this.#options
    const release = this.#release.build
    const runtime = await setUpBuild({ folder: this.#folder, release, build, archives, run, platform })
    const others = this.#state.runtimes.filter(({ id }) => id !== runtime.id)
    await this.#save({ runtimes: [...others, runtime] })
    await Promise.all(archives.map(archive => rm(archive, { force: true })))
    return runtime
  }

  async setActive(id: string): Promise<void> {
    if (!this.list().some(runtime => runtime.id === id)) throw notInstalled(id)
    await this.#save({ active: id })
  }

  /** Also takes a build of an earlier release. */
  async remove(id: string): Promise<void> {
    const { runtimes } = this.#state
    const runtime = runtimes.find(other => other.id === id)
    if (!runtime) throw notInstalled(id)
    if (this.active()?.id === id)
      throw new RuntimeError('in_use', `Runtime ${id} is the active one; switch to another first.`)
    await this.#save({ runtimes: runtimes.filter(other => other !== runtime) })
    // The state file may name a folder that isn't ours to delete.
    const dir = resolve(runtime.dir)
    if (dirname(dir) === this.#folder) await rm(dir, { recursive: true, force: true })
  }

  /** Earlier releases once they aren't needed, and what failed installations left; not the one that runs. */
  async leftovers(running: InstalledRuntime | undefined): Promise<readonly string[]> {
    const needed = new Set([...this.list(), ...(running ? [running] : [])].map(({ id }) => id))
    const engines = (await readdir(this.#folder)).filter(name => !needed.has(name))
    const downloads = join(this.#options.root, 'runtimes/downloads')
    const archives = await readdir(downloads).catch(() => [])
    return [...engines.map(name => join(this.#folder, name)), ...archives.map(name => join(downloads, name))]
  }

  /** The back-end is not chosen again with that release until the failures are cleared. */
  async recordFailure(backend: Backend, reason: string, build = this.#release.build): Promise<void> {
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

  get #folder(): string {
    return folderOf(this.#options.root)
  }

  #choice(hardware: HardwareInfo, backend: Backend, reason: string): RuntimeChoice {
    const build = this.#buildFor(hardware, backend)
    if (build) return { build, reason }
    const { os, arch } = hardware
    return { build, reason: `No ${backend} build of llama.cpp ${this.#release.build} for ${os} ${arch}.` }
  }

  #buildFor({ os, arch }: HardwareInfo, backend: Backend): RuntimeBuild | undefined {
    return this.#release.builds.find(
      other =>
        other.os === os && other.arch === arch && other.backend === backend && other.supportedByVelmora,
    )
  }

  async #save(changes: Partial<RuntimeState>): Promise<void> {
    this.#state = { ...this.#state, ...changes }
    await this.#file.write(this.#state)
  }
}

/** Where the builds are, each in a folder named after it. */
function folderOf(root: string): string {
  return resolve(root, 'runtimes/llama.cpp')
}

function notInstalled(id: string): RuntimeError {
  return new RuntimeError('not_installed', `Runtime ${id} is not installed.`)
}
