import { messageOf } from '@velmora/ground'
import { findBuiltIn } from '../catalog/catalog.ts'
import type { AiContext } from './AiContext.ts'
import type { Downloads } from './Downloads.ts'
import type { MainModel } from './MainModel.ts'

interface Collaborators {
  readonly context: AiContext
  readonly downloads: Downloads
  readonly main: MainModel
  /** Whether it comes without being asked for. */
  readonly automatic: boolean
  readonly retrySeconds: number
}

const FULL_DISK_RETRY_SECONDS = 30 * 60

/** Velmora's own model, which downloads by itself as soon as there is room, and is there to stay. */
export class BuiltInModel {
  readonly #with: Collaborators
  #timer: NodeJS.Timeout | undefined

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  /** Sees to it that the model is here or on its way. Never fails. */
  async ensureBuiltIn(): Promise<void> {
    const { context, downloads, automatic, retrySeconds } = this.#with
    const { catalog, store, log } = context
    const own = findBuiltIn(catalog)
    if (!own || !automatic || context.closed || !store || !context.runtimes || !context.hardware?.reading)
      return
    const { model, variant } = own
    const key = `model:${model.id}:${variant.id}`
    if (store.get(model.id, variant.id)?.sha256 === variant.sha256 || downloads.tasks.isRunning(key)) return
    if (context.moving) return this.#retryIn(retrySeconds)
    try {
      const { enoughDisk, diskNeededBytes, token } = await downloads.plans.forModel(model.id, variant.id)
      if (!enoughDisk) {
        const size = Math.ceil(diskNeededBytes / 1_000_000_000)
        context.problem = `Velmora’s own model needs about ${size} GB of free disk space. It downloads as soon as there is room.`
        context.changed()
        return this.#retryIn(FULL_DISK_RETRY_SECONDS)
      }
      downloads.start(token, true)
      log.info(`models: downloading Velmora’s own model ${model.id}:${variant.id}`)
    } catch (error) {
      log.warn(`models: Velmora’s own model could not start downloading: ${messageOf(error)}`)
      this.#retryIn(retrySeconds)
    }
  }

  /** Its download failed: once more, whatever the reason was. */
  failed(): void {
    this.#retryIn(this.#with.retrySeconds)
  }

  /** It runs from now on, unless the user chose another model or none. */
  installed(): void {
    const { context, main } = this.#with
    const own = findBuiltIn(context.catalog)
    if (!own || main.server?.status().state === 'ready') return
    const { selected, autoload } = context.settings
    const isChosen = selected && context.store?.get(selected.modelId, selected.variantId) !== undefined
    if (isChosen && (selected.modelId !== own.model.id || !autoload)) return
    context.background(main.load(own.model.id, own.variant.id), 'Velmora’s own model did not start')
  }

  stop(): void {
    clearTimeout(this.#timer)
  }

  #retryIn(seconds: number): void {
    if (this.#with.context.closed) return
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => void this.ensureBuiltIn(), seconds * 1000).unref()
  }
}
