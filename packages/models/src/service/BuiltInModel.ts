import { messageOf } from '@velmora/ground'
import { type CatalogEntry, findBuiltIn, isPublished } from '../catalog/catalog.ts'
import type { AiContext } from './AiContext.ts'
import type { Downloads } from './Downloads.ts'

interface Collaborators {
  readonly context: AiContext
  readonly downloads: Downloads
  /** Whether it comes without being asked for. */
  readonly automatic: boolean
  readonly retrySeconds: number
}

/** How soon room on the disk is noticed. */
const FULL_DISK_RETRY_SECONDS = 5

/** Velmora's own model, which downloads by itself where it can run and there is room, and is there to stay. */
export class BuiltInModel {
  readonly #with: Collaborators
  #timer: NodeJS.Timeout | undefined
  /** What was last said about missing room. */
  #lacksRoom: string | undefined

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  /** Sees to it that the model is here or on its way. Never fails. */
  async ensureBuiltIn(): Promise<void> {
    const { context, downloads, automatic, retrySeconds } = this.#with
    const { catalog, store, log, settings } = context
    const own = findBuiltIn(catalog)
    if (!own || !automatic || context.closed || !store || settings.ownModelPaused || !this.#canRun(own))
      return
    const { model, variant } = own
    const key = `model:${model.id}:${variant.id}`
    if (store.get(model.id, variant.id)?.sha256 === variant.sha256 || downloads.tasks.isRunning(key)) return
    if (context.moving) return this.#retryIn(retrySeconds)
    try {
      const { enoughDisk, diskNeededBytes, token } = await downloads.plans.forModel(model.id, variant.id)
      this.#sayRoom(enoughDisk ? undefined : diskNeededBytes)
      if (!enoughDisk) return this.#retryIn(FULL_DISK_RETRY_SECONDS)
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

  stop(): void {
    clearTimeout(this.#timer)
  }

  /** It is published, and this computer has the system and the memory for it. */
  #canRun({ model, variant }: CatalogEntry): boolean {
    const { runtimes, hardware } = this.#with.context
    const { runtime, all } = hardware?.reading?.recommendation ?? {}
    const fit = all?.find(({ modelId, variantId }) => modelId === model.id && variantId === variant.id)?.fit
    return runtimes !== undefined && isPublished(variant) && runtime?.supported === true && fit !== 'no'
  }

  #sayRoom(neededBytes: number | undefined): void {
    const { context } = this.#with
    const size = neededBytes && Math.ceil(neededBytes / 1_000_000_000)
    const problem = size
      ? `Velmora’s own model needs about ${size} GB of free disk space. It downloads as soon as there is room.`
      : undefined
    if (problem === this.#lacksRoom) return
    if (problem || context.problem === this.#lacksRoom) context.problem = problem
    this.#lacksRoom = problem
    context.changed()
  }

  #retryIn(seconds: number): void {
    if (this.#with.context.closed) return
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => void this.ensureBuiltIn(), seconds * 1000).unref()
  }
}
