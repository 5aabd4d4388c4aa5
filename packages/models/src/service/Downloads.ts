import { fileSize } from '@velmora/download'
import { InvalidInput } from '@velmora/ground/validate'
import { type CatalogEntry, findBuiltIn } from '../catalog/catalog.ts'
import type { DownloadPlan, DownloadTaskView } from '../types/index.ts'
import type { AiContext } from './AiContext.ts'
import { DownloadPlans } from './DownloadPlans.ts'
import { DownloadTasks, type TaskControl } from './DownloadTasks.ts'
import { waitOf } from './describeFailure.ts'
import { RuntimeInstaller } from './RuntimeInstaller.ts'

interface Hooks {
  readonly modelInstalled: (entry: CatalogEntry) => void
  /** The user got another build of llama.cpp. */
  readonly engineInstalled: () => void
  /** The download of Velmora's own model failed. */
  readonly builtInFailed: () => void
}

/** Brings models and the program that runs them onto this computer, once the user confirmed what it takes. */
export class Downloads {
  readonly plans: DownloadPlans
  readonly tasks: DownloadTasks
  readonly #context: AiContext
  readonly #hooks: Hooks
  readonly #installer: RuntimeInstaller
  /** The key of Velmora's own model, which comes without being asked for. */
  readonly #ownKey: string | undefined
  /** What unfinished downloads have, by the file's digest. */
  #partials: ReadonlyMap<string, number> = new Map()

  constructor(context: AiContext, hooks: Hooks) {
    this.#context = context
    this.#hooks = hooks
    this.#installer = new RuntimeInstaller(context)
    this.plans = new DownloadPlans(context)
    const own = findBuiltIn(context.catalog)
    this.#ownKey = own && taskKey(own)
    this.tasks = new DownloadTasks({
      log: context.log,
      changed: context.changed,
      ended: view => this.#ended(view),
    })
  }

  start(token: string, acceptLicense: boolean): void {
    this.#context.refuseWhileMoving()
    const plan = this.plans.take(token, acceptLicense)
    if (plan.kind === 'runtime') this.#startRuntime(plan)
    else this.#startModel(plan)
  }

  cancel(key: string): void {
    this.tasks.cancel(key)
    this.#noteWish(key, false)
  }

  retry(key: string): void {
    this.#context.refuseWhileMoving()
    this.tasks.retry(key)
    this.#noteWish(key, true)
  }

  dismiss(key: string): void {
    this.tasks.remove(key)
    this.#noteWish(key, false)
  }

  partialBytes(sha256: string): number {
    return this.#partials.get(sha256) ?? 0
  }

  async measurePartials(): Promise<void> {
    const { store, catalog } = this.#context
    if (!store) return
    const variants = catalog.models.flatMap(model => model.variants)
    const sizes = variants.map(
      async ({ sha256 }) => [sha256, await fileSize(store.partPath(sha256))] as const,
    )
    this.#partials = new Map(await Promise.all(sizes))
  }

  #startRuntime({ runtime, totalBytes: total }: DownloadPlan): void {
    const { build } = this.#context.catalog.runtime
    const label = `llama.cpp ${build} (${runtime?.backend})`
    this.tasks.add(
      { key: 'runtime', kind: 'runtime', modelId: null, variantId: null, label, total },
      async ({ signal, update }) => {
        await this.#installer.installRuntime(signal, ({ complete, ...progress }) =>
          update({ stage: complete ? 'checking' : 'runtime', ...progress }),
        )
        this.#hooks.engineInstalled()
      },
    )
  }

  #startModel({ model: planned, license, totalBytes: total }: DownloadPlan): void {
    const { catalog, settings, log } = this.#context
    const entry = catalog.models
      .flatMap(model => model.variants.map(variant => ({ model, variant })))
      .find(({ variant }) => variant.sha256 === planned?.sha256 && variant.quant === planned.quant)
    if (!entry) throw new InvalidInput('That model is not in the catalog.')
    const { model, variant } = entry
    if (license?.requiresAcceptance) {
      settings.acceptLicense(model.id, license.id)
      log.info(`models: ${license.name} accepted for ${model.id}`)
    }
    const key = taskKey(entry)
    const label = `${model.name} ${variant.quant}`
    this.tasks.add(
      { key, kind: 'model', modelId: model.id, variantId: variant.id, label, total },
      async control => {
        await this.#installModel(entry, control)
        this.#hooks.modelInstalled(entry)
      },
    )
    this.#noteWish(key, true)
  }

  /** The own model comes by itself only as long as the user lets it. */
  #noteWish(key: string, wanted: boolean): void {
    if (key === this.#ownKey) this.#context.settings.ownModelPaused = !wanted
  }

  async #installModel(
    { model, variant }: CatalogEntry,
    { signal, view, update }: TaskControl,
  ): Promise<void> {
    const { store, runtimes } = this.#context.need()
    if (!runtimes.isCurrent(runtimes.active()))
      await this.#installer.installRuntime(signal, ({ complete, total, ...progress }) =>
        update({
          stage: complete ? 'checking' : 'runtime',
          total: Math.max(view().total, total + variant.sizeBytes),
          ...progress,
        }),
      )
    // The runtime's bytes count too, when they were part of this task.
    const offset = view().stage === 'model' ? 0 : view().bytes
    await store.install(model, variant, {
      signal,
      onProgress: progress =>
        update({
          stage: 'model',
          bytes: offset + progress.bytes,
          total: offset + variant.sizeBytes,
          speed: progress.speed,
          error: waitOf(progress),
        }),
    })
    this.#context.log.info(
      `models: ${model.id}:${variant.id} installed (${variant.sizeBytes} bytes, sha256 verified)`,
    )
  }

  async #ended({ key, phase }: DownloadTaskView): Promise<void> {
    if (key === this.#ownKey && phase === 'error') this.#hooks.builtInFailed()
    await this.measurePartials()
    await this.#context.hardware?.refresh()
  }
}

function taskKey({ model, variant }: CatalogEntry): string {
  return `model:${model.id}:${variant.id}`
}
