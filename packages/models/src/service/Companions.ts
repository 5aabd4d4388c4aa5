import { InvalidInput } from '@velmora/ground/validate'
import type { CatalogEntry } from '../catalog/catalog.ts'
import { launchPlan } from '../recommend/launchPlan.ts'
import { memoryNeeded } from '../recommend/memoryNeeded.ts'
import { fasterThan } from '../runtime/backends.ts'
import type { LlamaServer } from '../server/LlamaServer.ts'
import type { LaunchSpec } from '../server/serverArgs.ts'
import { keyOf } from '../store/InstalledModel.ts'
import { MAX_COMPANIONS, type ModelChoice } from '../types/index.ts'
import type { AiContext } from './AiContext.ts'
import { type MainModel, makeServer } from './MainModel.ts'
import { hardwareLeft, keptBytes, type MemoryUse, memoryUse } from './memoryUse.ts'
import { needFile } from './needFile.ts'
import type { ProcessFiles } from './ProcessFiles.ts'
import { failureOf, startWithFallback } from './startWithFallback.ts'

/** A model that runs beside the main one. */
export interface Companion extends ModelChoice {
  readonly server: LlamaServer
  readonly use: MemoryUse
  /** Keeps a start from going on after a stop. */
  readonly stopped: AbortController
}

interface Collaborators {
  readonly context: AiContext
  readonly main: MainModel
  readonly processes: ProcessFiles
  readonly serversChanged: () => void
}

/** Further models beside the main one, as far as the memory goes. */
export class Companions {
  /** The key of the one that is being started. */
  loading: string | undefined
  readonly #with: Collaborators
  /** In the order in which they were started. */
  readonly #running = new Map<string, Companion>()

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  list(): readonly Companion[] {
    return [...this.#running.values()]
  }

  has(modelId: string, variantId: string): boolean {
    return this.#running.has(keyOf({ modelId, variantId }))
  }

  /** Done when it runs. Where none runs yet, it becomes the main model. */
  async load(modelId: string, variantId: string): Promise<void> {
    const { context, main } = this.#with
    const { store, hardware } = context.need()
    context.refuseWhileMoving()
    const entry = context.entry(modelId, variantId)
    const { name } = entry.model
    if (!main.loaded || !main.runtime || !main.backend) return main.load(modelId, variantId)
    const { loaded, runtime, backend } = main
    const isMain = loaded.modelId === modelId && loaded.variantId === variantId
    if (isMain || this.has(modelId, variantId)) throw new InvalidInput(`${name} is already running.`)
    if (this.#running.size >= MAX_COMPANIONS)
      throw new InvalidInput(`At most ${MAX_COMPANIONS + 1} models run at once. Stop one first.`)
    if (this.loading || main.loading)
      throw new InvalidInput('A model is already loading. Wait for it to finish.')
    const installed = store.get(modelId, variantId)
    if (!installed)
      throw new InvalidInput(`${name} ${entry.variant.quant} is not installed. Download it first.`)

    const excluded = fasterThan(backend)
    const running = [main.use, ...this.list().map(({ use }) => use)]
    const left = hardwareLeft(hardware, running, excluded)
    const plan = launchPlan(left, entry.model, entry.variant, { excluded })
    if (plan.fit === 'no')
      throw new InvalidInput(
        `${name} does not fit next to the models already running (${plan.reason}). Stop one, or pick a smaller model.`,
      )
    const server = makeServer(context, runtime)
    server.subscribe(() => this.#changed())
    const use = memoryUse(plan, entry.model.layers)
    const companion = { server, use, modelId, variantId, stopped: new AbortController() }
    const { context: length, gpuLayers, fit } = plan
    context.log.info(
      `models: starting ${modelId}:${variantId} next to the main model (${backend}): context ${length}, GPU layers ${gpuLayers} (${fit})`,
    )
    const spec = {
      modelPath: store.pathOf(installed),
      modelId,
      variantId,
      sha256: installed.sha256,
      context: length,
      gpuLayers,
      keptBytes: keptBytes(hardware, [...running, use], memoryNeeded(entry.model, entry.variant, length)),
    }
    await this.#start(companion, entry, spec)
  }

  async stop(modelId: string, variantId: string): Promise<void> {
    const companion = this.#running.get(keyOf({ modelId, variantId }))
    if (!companion) throw new InvalidInput('That model is not running next to the main one.')
    await this.#end(companion)
  }

  async stopAll(): Promise<void> {
    await Promise.all(this.list().map(companion => this.#end(companion)))
  }

  async #start(companion: Companion, { model }: CatalogEntry, spec: LaunchSpec): Promise<void> {
    const { log } = this.#with.context
    const { server, stopped } = companion
    const key = keyOf(companion)
    this.loading = key
    this.#running.set(key, companion)
    this.#changed()
    try {
      await needFile(spec.modelPath, model.name)
      const context = await startWithFallback({ server, spec, signal: stopped.signal, log })
      const { port } = server.status()
      log.info(`models: ${key} ready next to the main model on 127.0.0.1:${port} (context ${context})`)
    } catch (error) {
      const reason = failureOf(server, error)
      await this.#end(companion)
      throw new Error(`${model.name} did not start next to the main model: ${reason}`)
    } finally {
      this.loading = undefined
      this.#changed()
    }
  }

  async #end(companion: Companion): Promise<void> {
    companion.stopped.abort()
    const key = keyOf(companion)
    if (this.#running.get(key) === companion) this.#running.delete(key)
    await companion.server.stop()
    this.#changed()
  }

  #changed(): void {
    const { context, processes, serversChanged } = this.#with
    processes.noteCompanions(this.list().map(({ server }) => server.status()))
    context.changed()
    serversChanged()
  }
}
