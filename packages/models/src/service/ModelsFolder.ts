import { stat } from 'node:fs/promises'
import { isAbsolute, relative, resolve } from 'node:path'
import { freeDiskBytes } from '@velmora/download'
import { InvalidInput } from '@velmora/ground/validate'
import { findModel } from '../catalog/catalog.ts'
import { formatGB } from '../recommend/formatGB.ts'
import type { ModelsFolderPreview, ModelsFolderView } from '../types/index.ts'
import type { AiContext } from './AiContext.ts'
import type { Companions } from './Companions.ts'
import type { Downloads } from './Downloads.ts'
import type { MainModel } from './MainModel.ts'
import { needFile } from './needFile.ts'

interface Collaborators {
  readonly context: AiContext
  readonly downloads: Downloads
  readonly main: MainModel
  readonly companions: Companions
}

/** What a move leaves free on the new drive. */
const RESERVE = 2 ** 30

/** Where model files are, and how they get elsewhere. */
export class ModelsFolder {
  readonly #with: Collaborators

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  async view(): Promise<ModelsFolderView> {
    const { store, defaultFolder: defaultPath, moving = null } = this.#with.context
    if (store?.folderProblem) await store.reopenFolder()
    if (store && !store.folderProblem) this.#forgetProblem()
    const path = store?.folder ?? defaultPath
    return {
      path,
      custom: store !== undefined && !store.usesDefaultFolder,
      defaultPath,
      freeBytes: (await freeDiskBytes(path)) ?? null,
      usedBytes: sizeOf(store?.files() ?? []),
      moving,
      problem: store?.folderProblem ?? null,
    }
  }

  /** What choosing a folder would take. Changes nothing. */
  async preview(folder: string): Promise<ModelsFolderPreview> {
    const { store } = this.#with.context.need()
    const path = resolve(folder)
    const freeBytes = (await freeDiskBytes(path)) ?? null
    const moveBytes = sizeOf(await store.filesOutside(path))
    return {
      path,
      freeBytes,
      moveBytes,
      enoughToMove: freeBytes === null || freeBytes > moveBytes + RESERVE,
      same: path === store.folder,
    }
  }

  /** Without a folder, the usual one. A move stops the models that run, and starts the main one again. */
  async set(folder: string | undefined, move: boolean): Promise<void> {
    const { context, downloads } = this.#with
    const { store } = context.need()
    context.refuseWhileMoving()
    if (downloads.tasks.anyRunning)
      throw new InvalidInput(
        'A download is running. Let it finish (or pause it) before changing where models are saved.',
      )
    const target = folder === undefined ? context.defaultFolder : resolve(folder)
    if (relative(context.defaultFolder, target) !== '' && isInside(target, context.dir))
      throw new InvalidInput('Choose a folder outside Velmora’s own AI folder.')
    if (move) await this.#move(target)
    else await store.setFolder(target)
    context.settings.modelsDir = folder === undefined ? undefined : target
    this.#forgetProblem()
    context.log.info(`models: new downloads go to ${store.folder}`)
    await downloads.measurePartials()
    await context.hardware?.refreshFreeSpace()
    context.changed()
  }

  async #move(to: string): Promise<void> {
    const { context, main, companions } = this.#with
    const { store } = context.need()
    // From now on nothing new begins to use or write a file.
    context.moving = { done: 0, total: 0, to }
    context.changed()
    const wasLoaded = main.loaded !== undefined
    try {
      await this.#refuseWithoutFiles(to)
      await this.#refuseWithoutRoom(to)
      await companions.stopAll()
      await main.stop()
      await store.moveTo(to, {
        onProgress: progress => {
          context.moving = { ...progress, to }
          context.changed()
        },
      })
    } finally {
      context.moving = undefined
      context.changed()
    }
    context.log.info(`models: moved the model files to ${to}`)
    const { selected } = context.settings
    if (wasLoaded && selected)
      context.background(
        main.load(selected.modelId, selected.variantId, { remember: false }),
        'could not start again after the move',
      )
  }

  /** The folder can be used again. */
  #forgetProblem(): void {
    const { context } = this.#with
    if (!context.problem?.startsWith('The models folder')) return
    context.problem = undefined
    context.changed()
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

/** The folder itself counts too. Compares paths as this system does, also where letter case means nothing. */
function isInside(path: string, folder: string): boolean {
  const way = relative(folder, path)
  return !isAbsolute(way) && way.split(/[\\/]/)[0] !== '..'
}
