import { InvalidInput } from '@velmora/ground/validate'
import type { CatalogEntry } from '../catalog/catalog.ts'
import type { InstalledRuntime } from '../runtime/RuntimeState.ts'
import { ServerStopped } from '../server/EngineError.ts'
import { LlamaServer, type LlamaServerStatus, type ServerNews } from '../server/LlamaServer.ts'
import type { LaunchSpec } from '../server/serverArgs.ts'
import type { InstalledModel } from '../store/InstalledModel.ts'
import type { AiContext } from './AiContext.ts'
import { agentLaunchPlan, pickRuntime } from './agentLaunchPlan.ts'
import { type MemoryUse, memoryUse, NO_MEMORY } from './memoryUse.ts'
import { needFile } from './needFile.ts'
import type { ProcessFiles } from './ProcessFiles.ts'
import { failureOf, halved, isMemoryFailure, MIN_CONTEXT, startWithFallback } from './startWithFallback.ts'

interface Collaborators {
  readonly context: AiContext
  readonly processes: ProcessFiles
  /** Models that run may have changed. */
  readonly serversChanged: () => void
  /** Compares the whole file with its digest. */
  readonly isDamaged: (model: InstalledModel) => Promise<boolean>
}

interface Loading {
  readonly entry: CatalogEntry
  readonly installed: InstalledModel
  readonly signal: AbortSignal
}

/** A build that could not run the model. */
interface Failure {
  readonly runtime: InstalledRuntime
  readonly reason: string
}

const MAX_MEMORY_RELOADS = 3

/** The model that runs tasks, on the best build of llama.cpp that works here. */
export class MainModel {
  /** Made by the first load, and again for another build. */
  server: LlamaServer | undefined
  /** What the server runs, or ran last. */
  runtime: InstalledRuntime | undefined
  use: MemoryUse = NO_MEMORY
  readonly #with: Collaborators
  #loading: AbortController | undefined
  /** Longer conversations did not fit into the memory since Velmora started. */
  #contextCap = Number.POSITIVE_INFINITY
  #memoryReloads = 0
  #wasReady = false

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  get isLoading(): boolean {
    return this.#loading !== undefined
  }

  /** What runs or is being started. */
  get loaded(): LaunchSpec | undefined {
    const { state, model } = this.server?.status() ?? {}
    return state === 'starting' || state === 'ready' ? model : undefined
  }

  /** Done when it runs. What is remembered starts with Velmora. */
  async load(modelId: string, variantId: string, { remember = true } = {}): Promise<void> {
    const { context } = this.#with
    if (this.#loading) throw new InvalidInput('A model is already loading. Wait for it to finish.')
    const { store } = context.need()
    context.refuseWhileMoving()
    const entry = context.entry(modelId, variantId)
    const installed = store.get(modelId, variantId)
    if (!installed)
      throw new InvalidInput(
        `${entry.model.name} ${entry.variant.quant} is not installed. Download it first.`,
      )
    if (remember) {
      context.settings.selected = { modelId, variantId }
      context.settings.autoload = true
    }
    context.problem = undefined
    const loading = new AbortController()
    this.#loading = loading
    try {
      await this.#load({ entry, installed, signal: loading.signal })
    } finally {
      this.#loading = undefined
      context.changed()
    }
    this.#with.serversChanged()
  }

  /** A model that just arrived runs from now on if it is the first one here, or Velmora's own and none was chosen. */
  welcome({ model, variant }: CatalogEntry): void {
    const { context } = this.#with
    const { settings, store } = context
    if (!model.builtIn && store?.list().length !== 1) return
    if (this.#loading || this.server?.status().state === 'ready') return
    const { selected, autoload } = settings
    const isChosen = selected && store?.get(selected.modelId, selected.variantId) !== undefined
    if (isChosen && (selected.modelId !== model.id || !autoload)) return
    context.background(this.load(model.id, variant.id), `${model.id} did not start`)
  }

  async stop(): Promise<void> {
    this.#loading?.abort()
    await this.server?.stop()
  }

  /** Tries one installed build after another. */
  async #load(loading: Loading): Promise<void> {
    const { model, variant } = loading.entry
    const { store, runtimes, hardware } = this.#with.context.need()
    await needFile(store.pathOf(loading.installed), model.name)
    const failures: Failure[] = []
    for (;;) {
      const tried = failures.map(failure => failure.runtime)
      const runtime = pickRuntime(runtimes, hardware, tried)
      if (!runtime) throw await this.#whyNone(loading, failures)
      const plan = agentLaunchPlan(loading.entry, hardware, runtime)
      if (plan.fit === 'no')
        throw new InvalidInput(`${model.name} ${variant.quant} does not fit this computer: ${plan.reason}`)
      const server = await this.#serverFor(runtime)
      this.use = memoryUse(plan, model.layers)
      const context = Math.min(plan.context, this.#contextCap)
      try {
        await this.#start(server, loading, { ...plan, context })
        // This one runs the model, so the others were to blame.
        return await this.#blame(failures)
      } catch (error) {
        const reason = failureOf(server, error)
        await server.stop()
        if (error instanceof ServerStopped) throw error
        if (isMemoryFailure(reason))
          throw this.#report(
            `This computer does not have enough free memory to start ${model.name} right now (${reason.slice(0, 160)}). Close some programs and load it again, or choose a smaller model.`,
          )
        failures.push({ runtime, reason })
        this.#with.context.log.warn(
          `models: llama-server did not start on ${runtime.backend} (${reason}); trying the next installed build`,
        )
      }
    }
  }

  /** Why no installed build runs the model: there is none, the file is damaged, or nothing can run it here. */
  async #whyNone({ entry, installed }: Loading, failures: readonly Failure[]): Promise<Error> {
    const { context, isDamaged } = this.#with
    const { runtimes, hardware } = context.need()
    const last = failures.at(-1)
    if (!last)
      return new InvalidInput(
        'No runtime that works on this computer is installed. Install the runtime first (Models → Runtime).',
      )
    const { runtime, reason } = last
    if (await isDamaged(installed))
      return this.#report(`The file of ${entry.model.name} is damaged. Remove it and download it again.`)
    // What not even the processor runs is no fault of a build for graphics cards.
    if (runtime.backend === 'cpu') return this.#report(`The model did not start: ${reason}`)
    await this.#blame(failures)
    const next = runtimes.select(hardware).build
    const advice = next ? ` Install the ${next.backend} build to try again.` : ''
    return this.#report(`The ${runtime.backend} build could not run this model (${reason}).${advice}`)
  }

  async #blame(failures: readonly Failure[]): Promise<void> {
    const { runtimes } = this.#with.context.need()
    for (const { runtime, reason } of failures)
      await runtimes.recordFailure(runtime.backend, reason, runtime.build)
  }

  async #start(
    server: LlamaServer,
    { entry, installed, signal }: Loading,
    { context, gpuLayers, fit }: ReturnType<typeof agentLaunchPlan>,
  ): Promise<void> {
    const { log, changed, store } = this.#with.context
    const key = `${entry.model.id}:${entry.variant.id}`
    changed()
    log.info(
      `models: starting llama-server (${this.runtime?.backend}) for ${key}: context ${context}, GPU layers ${gpuLayers} (${fit})`,
    )
    const spec: LaunchSpec = {
      modelPath: store?.pathOf(installed) ?? '',
      modelId: entry.model.id,
      variantId: entry.variant.id,
      sha256: installed.sha256,
      context,
      gpuLayers,
    }
    const started = await startWithFallback({ server, spec, signal, log })
    if (started < context) this.#contextCap = started
    log.info(`models: ${key} ready on 127.0.0.1:${server.status().port} (context ${started})`)
  }

  #report(problem: string): Error {
    this.#with.context.problem = problem
    return new Error(problem)
  }

  async #serverFor(runtime: InstalledRuntime): Promise<LlamaServer> {
    const { runtimes } = this.#with.context.need()
    if (!this.server || this.runtime?.id !== runtime.id) {
      await this.server?.stop()
      this.server = makeServer(this.#with.context, runtime)
      this.server.subscribe(news => this.#hear(news, runtime))
      this.runtime = runtime
    }
    if (runtimes.active()?.id !== runtime.id) await runtimes.setActive(runtime.id)
    return this.server
  }

  #hear(news: ServerNews, { serverPath }: InstalledRuntime): void {
    const { context, processes, serversChanged } = this.#with
    if (news.type === 'restart') {
      context.log.warn(`models: llama-server restarting (attempt ${news.attempt}): ${news.reason}`)
      return
    }
    const { state, pid } = news.status
    if (state === 'stopped' || state === 'error') processes.noteMain(undefined)
    else if (pid !== undefined) processes.noteMain({ pid, serverPath })
    if (state === 'ready') this.#wasReady = true
    if (state === 'error') this.#reload(news.status)
    context.changed()
    serversChanged()
  }

  /** A model that ran out of memory in the middle of its work goes on with a shorter conversation. */
  #reload({ model, lastError = '' }: LlamaServerStatus): void {
    const { context } = this.#with
    const mayReload = this.#wasReady && !this.#loading && !context.closed
    if (!mayReload || !model || model.context <= MIN_CONTEXT || !isMemoryFailure(lastError)) return
    if (this.#memoryReloads >= MAX_MEMORY_RELOADS) return
    this.#wasReady = false
    this.#memoryReloads++
    this.#contextCap = halved(model.context)
    const { modelId, variantId } = model
    context.log.warn(
      `models: ${modelId} stopped for lack of memory; starting it again with a ${this.#contextCap}-token context`,
    )
    context.background(this.load(modelId, variantId, { remember: false }), `could not restart ${modelId}`)
  }
}

/** A server whose model file can't be removed or moved while a program uses it. */
export function makeServer({ store }: AiContext, { serverPath }: InstalledRuntime): LlamaServer {
  return new LlamaServer({
    serverPath,
    onLoaded: ({ sha256 }, loaded) => (loaded ? store?.markLoaded(sha256) : store?.markUnloaded(sha256)),
  })
}
