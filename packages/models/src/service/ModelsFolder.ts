import { stat } from 'node:fs/promises'
import { relative, resolve } from 'node:path'
import { fileSize, freeDiskBytes } from '@velmora/download'
import { isWithin } from '@velmora/ground'
import { InvalidInput } from '@velmora/ground/validate'
import { findModel } from '../catalog/catalog.ts'
import { formatGB } from '../recommend/formatGB.ts'
import type { InstalledModel } from '../store/InstalledModel.ts'
import type { ModelsFolderPreview, ModelsFolderView } from '../types/index.ts'
import type { AiContext } from './AiContext.ts'
import type { ChosenModel } from './ChosenModel.ts'
import type { Companions } from './Companions.ts'
import type { Downloads } from './Downloads.ts'
import type { Leftovers } from './Leftovers.ts'
import type { MainModel } from './MainModel.ts'
import { needFile } from './needFile.ts'

interface Collaborators {
  readonly context: AiContext
  readonly downloads: Downloads
  readonly main: MainModel
  readonly chosen: ChosenModel
  readonly companions: Companions
  readonly leftovers: Leftovers
}

/** What a move leaves free on the new drive. */
const RESERVE = 2 ** 30

/** Where model files are, and how they get elsewhere. */
export class ModelsFolder {
  readonly #with: Collaborators
  /** The change that is under way. */
  #change: { readonly stop: AbortController; readonly ended: Promise<void> } | undefined

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  async view(): Promise<ModelsFolderView> {
    const { context, leftovers } = this.#with
    const { store, defaultFolder: defaultPath, moving = null } = context
    await store?.reopenFolder()
    const path = store?.folder ?? defaultPath
    return {
      path,
      custom: store !== undefined && !store.usesDefaultFolder,
      defaultPath,
      freeBytes: (await freeDiskBytes(path)) ?? null,
      usedBytes: sizeOf(store?.files() ?? []),
      leftoverBytes: await leftovers.measure(),
      moving,
      problem: store?.folderProblem ?? null,
    }
  }

  /** What choosing a folder would take. Changes nothing. */
  async preview(folder: string): Promise<ModelsFolderPreview> {
    const { store } = this.#with.context.need()
    const path = resolve(folder)
    const freeBytes = (await freeDiskBytes(path)) ?? null
    const moveBytes = sizeOf(await this.#movable(path))
    return {
      path,
      freeBytes,
      moveBytes,
      enoughToMove: freeBytes === null || freeBytes > moveBytes + RESERVE,
      same: path === store.folder,
    }
  }

  /**
   * Without a folder, the usual one. Unfinished downloads go there too, and go on. A move stops the models that run,
   * and starts the main one again.
   */
  async set(folder: string | undefined, move: boolean): Promise<void> {
    const { context } = this.#with
    context.need()
    context.refuseWhileMoving()
    const target = folder === undefined ? context.defaultFolder : resolve(folder)
    if (relative(context.defaultFolder, target) !== '' && isWithin(target, context.dir))
      throw new InvalidInput('Choose a folder outside Velmora’s own AI folder.')
    const stop = new AbortController()
    const changed = this.#set(target, move, stop.signal)
    this.#change = { stop, ended: changed.catch(() => {}) }
    await changed
  }

  /** Done when no copy is half there. */
  async stop(): Promise<void> {
    this.#change?.stop.abort()
    await this.#change?.ended
  }

  async #set(target: string, move: boolean, signal: AbortSignal): Promise<void> {
    const { context, downloads, chosen } = this.#with
    const { store } = context.need()
    const { settings } = context
    // From now on nothing new begins to use or write a file.
    context.moving = { done: 0, total: 0, to: target }
    context.changed()
    const release = await downloads.tasks.hold()
    try {
      if (move) await this.#move(target, signal)
      else await store.setFolder(target, signal)
      settings.modelsDir = store.usesDefaultFolder ? undefined : target
      context.log.info(`models: new downloads go to ${store.folder}`)
    } finally {
      context.moving = undefined
      if (!context.closed) {
        release()
        // Also after a move that failed.
        chosen.retry()
      }
      context.changed()
    }
    await downloads.measurePartials()
    await context.hardware?.refresh()
    context.changed()
  }

  async #move(to: string, signal: AbortSignal): Promise<void> {
    const { context, main, companions } = this.#with
    const { store } = context.need()
    await this.#refuseWithoutFiles(to)
    await this.#refuseWithoutRoom(to)
    await companions.stopAll()
    await main.stop()
    await store.moveTo(to, {
      signal,
      onProgress: progress => {
        context.moving = { ...progress, to }
        context.changed()
      },
    })
    context.log.info(`models: moved the model files to ${to}`)
  }

  /** The files elsewhere that are there to be moved. */
  async #movable(to: string): Promise<readonly InstalledModel[]> {
    const { store } = this.#with.context.need()
    const files = await store.filesOutside(to)
    const sizes = await Promise.all(files.map(model => fileSize(store.pathOf(model))))
    return files.filter((_, index) => sizes[index] !== 0)
  }

  /** Before anything is stopped for the move, as is the next one. */
  async #refuseWithoutFiles(to: string): Promise<void> {
    const { context } = this.#with
    const { store } = context.need()
    for (const model of await store.filesOutside(to)) {
      const { name } = findModel(model.modelId, context.catalog) ?? { name: model.modelId }
      await needFile(store.pathOf(model), name)
    }
  }

  async #refuseWithoutRoom(to: string): Promise<void> {
    const { enoughToMove, moveBytes } = await this.preview(to)
    if (enoughToMove || (await isSameDrive(to, this.#with.context.need().store.folder))) return
    throw new InvalidInput(
      `There is not enough room in ${to} for ${formatGB(moveBytes)} of models. Free some space there, or choose another folder.`,
    )
  }
}

/** There, files move without being copied. */
async function isSameDrive(one: string, other: string): Promise<boolean> {
  const [a, b] = await Promise.all([one, other].map(folder => stat(folder).catch(() => undefined)))
  return a !== undefined && a.dev === b?.dev
}

function sizeOf(files: readonly { readonly sizeBytes: number }[]): number {
  return files.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0)
}
