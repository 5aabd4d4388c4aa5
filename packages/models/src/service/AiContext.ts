import { join } from 'node:path'
import { type Logger, messageOf } from '@velmora/ground'
import { InvalidInput } from '@velmora/ground/validate'
import { type CatalogEntry, findVariant } from '../catalog/catalog.ts'
import type { RuntimeManager } from '../runtime/RuntimeManager.ts'
import type { InstalledModel } from '../store/InstalledModel.ts'
import type { ModelStore } from '../store/ModelStore.ts'
import type { Catalog, HardwareInfo, MoveView, Recommendation } from '../types/index.ts'
import type { AiSettings } from './AiSettings.ts'
import type { HardwareWatch } from './HardwareWatch.ts'

/** Whether the chosen model is to run: all the time, once a task needs it, or not before the user starts it. */
export type ModelWish = 'always' | 'for_tasks' | 'off'

interface Collaborators {
  /** The AI folder. */
  readonly dir: string
  readonly catalog: Catalog
  readonly settings: AiSettings
  readonly log: Logger
  /** The status will be published soon. */
  readonly changed: () => void
}

/** All that an operation on models needs to be there. */
export interface Ready {
  readonly store: ModelStore
  readonly runtimes: RuntimeManager
  readonly hardware: HardwareInfo
  readonly recommendation: Recommendation
}

/** What the parts of the AI service share. */
export class AiContext {
  readonly dir: string
  readonly catalog: Catalog
  readonly settings: AiSettings
  readonly log: Logger
  readonly changed: () => void
  store: ModelStore | undefined
  runtimes: RuntimeManager | undefined
  hardware: HardwareWatch | undefined
  /** One sentence for the user about what is wrong now. */
  problem: string | undefined
  /** Set while model files are on their way to another folder. */
  moving: MoveView | undefined
  /** The user's word since Velmora started. */
  wish: ModelWish = 'for_tasks'
  /** Velmora quits: nothing may be started any more. */
  closed = false

  constructor({ dir, catalog, settings, log, changed }: Collaborators) {
    this.dir = dir
    this.catalog = catalog
    this.settings = settings
    this.log = log
    this.changed = changed
  }

  get defaultFolder(): string {
    return join(this.dir, 'models')
  }

  /** Refuses with the reason while something isn't there yet. */
  need(): Ready {
    const { store, runtimes, hardware } = this
    if (this.closed) throw new InvalidInput('Velmora is closing.')
    if (!store || !runtimes)
      throw new InvalidInput(this.problem ?? 'The models folder is still opening. Try again in a moment.')
    if (!hardware?.reading)
      throw new InvalidInput(
        hardware?.problem ?? 'Still reading this computer’s hardware. Try again in a moment.',
      )
    return { store, runtimes, ...hardware.reading }
  }

  /** What is known of a model: by the catalogue, or of the chosen one by that of an earlier version. */
  find(modelId: string, variantId: string): CatalogEntry | undefined {
    const { chosen } = this.settings
    const isChosen = chosen?.model.id === modelId && chosen.variant.id === variantId
    return findVariant(modelId, variantId, this.catalog) ?? (isChosen ? chosen : undefined)
  }

  /** The chosen model, where nothing is known of it: an earlier version that ran it kept only its file. */
  get unknownChosen(): InstalledModel | undefined {
    const { modelId = '', variantId = '' } = this.settings.selected ?? {}
    return this.find(modelId, variantId) ? undefined : this.store?.get(modelId, variantId)
  }

  entry(modelId: string, variantId: string): CatalogEntry {
    const entry = this.find(modelId, variantId)
    if (!entry) throw new InvalidInput('That model is not in the catalog.')
    return entry
  }

  /** A file that is written or read now would be missed by the move. */
  refuseWhileMoving(): void {
    if (this.moving) throw new InvalidInput('Models are already moving. Wait for it to finish.')
  }

  /** For work that nobody waits for. */
  background(work: Promise<unknown>, failed: string): void {
    work.catch(error => this.log.warn(`models: ${failed}: ${messageOf(error)}`))
  }
}
