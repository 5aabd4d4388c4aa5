import { messageOf } from '@velmora/ground'
import { InvalidInput } from '@velmora/ground/validate'
import type { CatalogEntry } from '../catalog/catalog.ts'
import { memoryNeeded } from '../recommend/memoryNeeded.ts'
import { fasterThan } from '../runtime/backends.ts'
import type { InstalledRuntime } from '../runtime/RuntimeState.ts'
import { ServerStopped } from '../server/EngineError.ts'
import { LlamaServer, type LlamaServerStatus, type ServerNews } from '../server/LlamaServer.ts'
import type { LaunchSpec } from '../server/serverArgs.ts'
import type { InstalledModel } from '../store/InstalledModel.ts'
import type { Backend, ModelChoice } from '../types/index.ts'
import type { AiContext, Ready } from './AiContext.ts'
import { agentLaunchPlan, type Engine, enginesFor, SHORTEST_FOR_TASKS } from './agentLaunchPlan.ts'
import { CannotRun } from './CannotRun.ts'
import { keptBytes, type MemoryUse, memoryUse, NO_MEMORY } from './memoryUse.ts'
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
  /** It did not start, or gave up in the middle of its work: then maybe for a conversation that was too long. */
  readonly failed: (problem: string, shorter?: number) => void
}

interface LoadOptions {
  /** The model starts with Velmora from now on. */
  readonly remember?: boolean
  /** For a shorter conversation than the computer seems to have memory for. */
  readonly maxContext?: number | undefined
}

interface Loading {
  readonly entry: CatalogEntry
  readonly installed: InstalledModel
  readonly maxContext: number
  readonly stop: AbortController
}

/** One that could not run the model. */
interface Failure extends Engine {
  readonly reason: string
}

/** The model that runs tasks, on the best build of llama.cpp that works here. */
export class MainModel {
  /** Made by the first load, and again for another build. */
  server: LlamaServer | undefined
  /** What the server runs, or ran last. */
  runtime: InstalledRuntime | undefined
  /** What that computes on. */
  backend: Backend | undefined
  use: MemoryUse = NO_MEMORY
  readonly #with: Collaborators
  #loading: Loading | undefined
  /** How long a conversation the computer should have memory for, in tokens. */
  #planned = 0

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  /** What is on its way to run, also between two attempts. */
  get loading(): ModelChoice | undefined {
    const { modelId, variantId } = this.#loading?.installed ?? {}
    return modelId && variantId ? { modelId, variantId } : undefined
  }

  /** What runs or is being started. */
  get loaded(): LaunchSpec | undefined {
    const { state, model } = this.server?.status() ?? {}
    return state === 'starting' || state === 'ready' ? model : undefined
  }

  /** How much more memory its conversation would take, had there been enough when it started. */
  get missingBytes(): number {
    const { loaded } = this
    if (!loaded || !this.server?.endpoint() || loaded.context >= this.#planned) return 0
    const { model, variant } = this.#with.context.entry(loaded.modelId, loaded.variantId)
    const needed = (context: number) => memoryNeeded(model, variant, context).totalBytes
    return needed(this.#planned) - needed(loaded.context)
  }

  /** For lack of memory, its conversation is too short for any task. */
  get isCramped(): boolean {
    return this.missingBytes > 0 && (this.loaded?.context ?? 0) < SHORTEST_FOR_TASKS
  }

  /** Done when it runs. */
  async load(modelId: string, variantId: string, options: LoadOptions = {}): Promise<void> {
    const { remember = true, maxContext = Number.POSITIVE_INFINITY } = options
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
      context.wish = 'always'
    }
    const { selected } = context.settings
    if (selected?.modelId === modelId && selected.variantId === variantId) context.settings.chosen = entry
    context.problem = undefined
    this.#loading = { entry, installed, maxContext, stop: new AbortController() }
    try {
      await this.#load(this.#loading)
    } catch (error) {
      if (!(error instanceof ServerStopped))
        this.#with.failed(error instanceof CannotRun ? error.inShort : messageOf(error))
      throw error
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

  /** What runs moves to the build that suits this computer now. Tasks that it interrupts go on by themselves. */
  changeEngine(): void {
    const { loaded } = this
    if (!loaded || this.#loading) return
    const { modelId, variantId } = loaded
    this.#with.context.background(
      this.load(modelId, variantId, { remember: false }),
      `${modelId} did not start on the new engine`,
    )
  }

  async stop(): Promise<void> {
    this.#loading?.stop.abort()
    await this.server?.stop()
  }

  /** Tries one installed build after another. */
  async #load(loading: Loading): Promise<void> {
    const { model, variant } = loading.entry
    const { context: shared } = this.#with
    const { store, runtimes } = shared.need()
    await needFile(store.pathOf(loading.installed), model.name)
    // What looks like a card that has gone may have been one reading that failed.
    if (leavesEngine(shared.need())) await shared.hardware?.read()
    const { hardware } = shared.need()
    const failures: Failure[] = []
    for (;;) {
      const engine = enginesFor(runtimes, hardware).find(
        ({ runtime, backend }) =>
          !failures.some(failure => failure.runtime === runtime && failure.backend === backend),
      )
      if (!engine) throw await this.#whyNone(loading, failures)
      const { runtime, backend } = engine
      const plan = agentLaunchPlan(loading.entry, hardware, engine)
      if (plan.fit === 'no')
        throw this.#report(
          `${model.name} ${variant.quant} does not fit this computer: ${plan.reason}`,
          `${model.name} needs more memory than this computer has now. Choose a smaller model in Models.`,
        )
      const server = await this.#serverFor(runtime)
      this.backend = backend
      this.use = memoryUse(plan, model.layers)
      this.#planned = plan.context
      const context = Math.min(plan.context, loading.maxContext)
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
            `There is too little free memory to start ${model.name}. Close some programs, or choose a smaller model in Models.`,
          )
        failures.push({ ...engine, reason })
        this.#with.context.log.warn(
          `models: llama-server did not start on ${backend} (${reason}); trying the next way`,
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
        'The AI engine, which runs models, is missing. Install it in Models, then load the model again.',
      )
    const { backend, reason } = last
    const { name } = entry.model
    const damage = `The file of ${name} is damaged. Remove it and download it again.`
    if (await isDamaged(installed)) return this.#report(damage, damage)
    const inShort = `${name} did not start. Look into Models, or choose another one there.`
    // What not even the processor runs is no fault of a build for graphics cards.
    if (backend === 'cpu') return this.#report(`The model did not start: ${reason}`, inShort)
    await this.#blame(failures)
    const next = runtimes.select(hardware).build
    const advice = next ? ` Install the ${next.backend} build to try again.` : ''
    return this.#report(`The ${backend} build could not run this model (${reason}).${advice}`, inShort)
  }

  async #blame(failures: readonly Failure[]): Promise<void> {
    const { context } = this.#with
    const { runtimes } = context.need()
    for (const { runtime, backend, reason } of failures)
      if (backend !== 'cpu') await runtimes.recordFailure(backend, reason, runtime.build)
    if (failures.length > 0) await context.hardware?.refresh()
  }

  async #start(
    server: LlamaServer,
    { entry, installed, stop: { signal } }: Loading,
    { context, gpuLayers, fit }: ReturnType<typeof agentLaunchPlan>,
  ): Promise<void> {
    const { log, changed } = this.#with.context
    const { store, hardware } = this.#with.context.need()
    const key = `${entry.model.id}:${entry.variant.id}`
    changed()
    log.info(
      `models: starting llama-server (${this.backend}) for ${key}: context ${context}, GPU layers ${gpuLayers} (${fit})`,
    )
    const spec: LaunchSpec = {
      modelPath: store.pathOf(installed),
      modelId: entry.model.id,
      variantId: entry.variant.id,
      sha256: installed.sha256,
      context,
      gpuLayers,
      keptBytes: keptBytes(hardware, [this.use], memoryNeeded(entry.model, entry.variant, context)),
    }
    const started = await startWithFallback({ server, spec, signal, log })
    log.info(`models: ${key} ready on 127.0.0.1:${server.status().port} (context ${started})`)
  }

  #report(problem: string, inShort: string): Error {
    this.#with.context.problem = problem
    return new CannotRun(problem, inShort)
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
    const { state, pid, port } = news.status
    if (state === 'stopped' || state === 'error') processes.noteMain(undefined)
    else if (port !== undefined) processes.noteMain({ pid, port, serverPath })
    if (state === 'error' && !this.#loading) void this.#gaveUp(news.status)
    context.changed()
    serversChanged()
  }

  async #gaveUp({ model, lastError = '' }: LlamaServerStatus): Promise<void> {
    const { context, failed } = this.#with
    if (!model) return
    const { name } = context.entry(model.modelId, model.variantId).model
    const isTooLong = model.context > MIN_CONTEXT && isMemoryFailure(lastError)
    if (isTooLong) return failed(lastError, halved(model.context))
    const problem = `${name} stopped several times in a row. If that goes on, choose another one in Models.`
    await needFile(model.modelPath, name).then(
      () => failed(problem),
      error => failed(messageOf(error)),
    )
  }
}

/** Whether a build is installed for something faster than this computer seems to have. */
function leavesEngine({ runtimes, hardware }: Ready): boolean {
  const best = runtimes.select(hardware).build?.backend
  const faster = best ? fasterThan(best) : []
  return runtimes.list().some(runtime => faster.includes(runtime.backend) && !runtimes.hasFailed(runtime))
}

/** A server whose model file can't be removed or moved while a program uses it. */
export function makeServer({ store }: AiContext, { serverPath }: InstalledRuntime): LlamaServer {
  return new LlamaServer({
    serverPath,
    onLoaded: ({ sha256 }, loaded) => (loaded ? store?.markLoaded(sha256) : store?.markUnloaded(sha256)),
  })
}
