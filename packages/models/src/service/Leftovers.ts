import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { fileSize } from '@velmora/download'
import { messageOf } from '@velmora/ground'
import { findVariant } from '../catalog/catalog.ts'
import type { InstalledModel } from '../store/InstalledModel.ts'
import type { AiContext } from './AiContext.ts'
import type { Companions } from './Companions.ts'
import type { Downloads } from './Downloads.ts'
import type { MainModel } from './MainModel.ts'

interface Collaborators {
  readonly context: AiContext
  readonly downloads: Downloads
  readonly main: MainModel
  readonly companions: Pick<Companions, 'list'>
}

/** What nothing needs any more: dismissed downloads, earlier engines, and models that Velmora doesn't offer now. */
export class Leftovers {
  readonly #with: Collaborators

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  /** In bytes. */
  async measure(): Promise<number> {
    const files = await Promise.all((await this.#paths()).map(sizeOnDisk))
    return sum([...files, ...this.#models().map(({ sizeBytes }) => sizeBytes)])
  }

  async remove(): Promise<void> {
    const { context } = this.#with
    const { store } = context.need()
    context.refuseWhileMoving()
    for (const { modelId, variantId } of this.#models()) await store.remove(modelId, variantId)
    for (const path of await this.#paths()) {
      try {
        await rm(path, { recursive: true, force: true })
      } catch (error) {
        // A program may still use it; it counts again the next time.
        context.log.warn(`models: ${path} could not be removed: ${messageOf(error)}`)
      }
    }
    await this.#with.downloads.measurePartials()
    await context.hardware?.refresh()
    context.changed()
  }

  #models(): readonly InstalledModel[] {
    const { context } = this.#with
    const { store, unknownChosen } = context
    return (store?.list() ?? []).filter(
      model =>
        !context.find(model.modelId, model.variantId) &&
        model !== unknownChosen &&
        !store?.isLoaded(model.sha256),
    )
  }

  async #paths(): Promise<readonly string[]> {
    const { context, downloads, main, companions } = this.#with
    const { store, runtimes, catalog } = context
    const tasks = downloads.tasks.views()
    const parts = tasks.flatMap(
      ({ modelId, variantId }) => findVariant(modelId ?? '', variantId ?? '', catalog)?.variant.sha256 ?? [],
    )
    const models = catalog.models.flatMap(({ variants }) => variants.map(({ sha256 }) => sha256))
    const isRunning = main.loaded !== undefined || companions.list().length > 0
    const [files = [], engines = []] = await Promise.all([
      store?.leftovers({ parts, models }),
      // Any download may be fetching an engine first.
      tasks.length === 0 ? runtimes?.leftovers(isRunning ? main.runtime : undefined) : [],
    ])
    return [...files, ...engines]
  }
}

async function sizeOnDisk(path: string): Promise<number> {
  const names = await readdir(path, { recursive: true }).catch(() => [''])
  return sum(await Promise.all(names.map(name => fileSize(join(path, name)))))
}

function sum(sizes: readonly number[]): number {
  return sizes.reduce((total, size) => total + size, 0)
}
