import { mkdir, realpath, rm } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { Downloader, type DownloadProgress, fileSize } from '@velmora/download'
import { JsonFile, messageOf } from '@velmora/ground'
import type { CatalogModel, CatalogVariant, MoveProgress } from '../types/index.ts'
import { type InstalledList, type InstalledModel, keyOf, parseInstalled } from './InstalledModel.ts'
import { moveFile } from './moveFile.ts'
import { movePartials } from './movePartials.ts'
import { recoverList } from './recoverList.ts'
import { StoreError } from './StoreError.ts'
import { type ModelVerifyResult, verifyFile } from './verifyFile.ts'

interface Options {
  /** The AI folder. */
  readonly root: string
  /** Where the user wants model files, if not in the usual place. */
  readonly folder?: string | undefined
  readonly downloader?: Downloader
}

interface Running {
  readonly signal?: AbortSignal
  readonly onProgress?: (progress: DownloadProgress) => void
}

/**
 * The model files of this computer and the list of them. A file is named by its digest, so that one serves every entry
 * of the catalogue that means it.
 */
export class ModelStore {
  /** What opening mended, for the log. */
  readonly repairs: readonly string[]
  /** Why the user's folder can't be used now. */
  folderProblem: string | undefined
  readonly #root: string
  readonly #list: JsonFile<InstalledList>
  readonly #downloader: Downloader
  readonly #downloads = new Map<string, Promise<unknown>>()
  /** How many servers use a file, by its digest. */
  readonly #uses = new Map<string, number>()
  #folder: string
  #models: InstalledModel[]

  static async open({ root, folder, downloader = new Downloader() }: Options): Promise<ModelStore> {
    await mkdir(join(root, 'models'), { recursive: true })
    const list = new JsonFile(join(root, 'installed.json'), parseInstalled)
    const { models, dropped, repairs } = await recoverList(list, root)
    const store = new ModelStore(root, list, downloader, models, repairs)
    if (folder) {
      store.#folder = resolve(folder)
      await store.reopenFolder()
    }
    if (dropped) await store.#save()
    return store
  }

  private constructor(
    root: string,
    list: JsonFile<InstalledList>,
    downloader: Downloader,
    models: InstalledModel[],
    repairs: readonly string[],
  ) {
    this.#root = root
    this.#list = list
    this.#downloader = downloader
    this.#models = models
    this.repairs = repairs
    this.#folder = this.#defaultFolder
  }

  list(): readonly InstalledModel[] {
    return this.#models
  }

  get(modelId: string, variantId?: string): InstalledModel | undefined {
    return this.#models.find(
      model => model.modelId === modelId && (variantId === undefined || model.variantId === variantId),
    )
  }

  pathOf({ file }: Pick<InstalledModel, 'file'>): string {
    return resolve(this.#root, file)
  }

  /** One entry for each file. */
  files(): readonly InstalledModel[] {
    return [...new Map(this.#models.toReversed().map(model => [model.sha256, model])).values()].toReversed()
  }

  /** Where new files go. */
  get folder(): string {
    return this.#folder
  }

  get usesDefaultFolder(): boolean {
    return this.#folder === this.#defaultFolder
  }

  partPath(sha256: string): string {
    return `${this.pathOf({ file: this.#fileFor(sha256) })}.part`
  }

  /** What is still to be downloaded of a variant. */
  async remainingBytes({ sha256, sizeBytes }: CatalogVariant): Promise<number> {
    if (this.#models.some(model => model.sha256 === sha256)) return 0
    return Math.max(0, sizeBytes - (await fileSize(this.partPath(sha256))))
  }

  /** Callers who want the same file share one download, which the first one's signal and progress govern. */
  async install(
    { id: modelId }: CatalogModel,
    { id: variantId, sha256, sizeBytes, url }: CatalogVariant,
    running: Running = {},
  ): Promise<InstalledModel> {
    const installed = this.get(modelId, variantId)
    if (installed?.sha256 === sha256) return installed
    await this.reopenFolder()
    if (this.folderProblem) throw new StoreError('folder', this.folderProblem)
    const file = this.#fileFor(sha256)
    if (!this.#withDigest(sha256))
      await this.#fetch({ url, dest: this.pathOf({ file }), sha256, size: sizeBytes, ...running })

    const same = this.#withDigest(sha256)
    const now = new Date().toISOString()
    const model: InstalledModel = {
      modelId,
      variantId,
      sha256,
      sizeBytes,
      file: same?.file ?? file,
      installedAt: now,
      verifiedAt: same?.verifiedAt ?? now,
      sourceUrl: url,
    }
    this.#models = [...this.#models.filter(other => keyOf(other) !== keyOf(model)), model]
    await this.#save()
    return model
  }

  /** The file stays as long as another entry means it. */
  async remove(modelId: string, variantId: string): Promise<void> {
    const model = this.get(modelId, variantId)
    const key = keyOf({ modelId, variantId })
    if (!model) throw new StoreError('not_installed', `${key} is not installed.`)
    if (this.isLoaded(model.sha256))
      throw new StoreError('in_use', `${key} is loaded; stop it before removing it.`)
    this.#models = this.#models.filter(other => other !== model)
    await this.#save()
    if (!this.#withDigest(model.sha256)) await rm(this.pathOf(model), { force: true })
  }

  /** Compares the whole file with its digest. */
  async verify(modelId: string, variantId: string, signal?: AbortSignal): Promise<ModelVerifyResult> {
    const model = this.get(modelId, variantId)
    if (!model) return { ok: false, reason: 'not installed', full: false }
    const result = await verifyFile(this.pathOf(model), model, signal)
    if (result.ok) {
      this.#update(model.sha256, { verifiedAt: new Date().toISOString() })
      await this.#save()
    }
    return result
  }

  /** New files go there; the ones that are here stay where they are. Without a folder, the usual one. */
  async setFolder(folder = this.#defaultFolder): Promise<void> {
    const chosen = resolve(folder)
    await mkdir(chosen, { recursive: true })
    this.#folder = chosen
    this.folderProblem = undefined
  }

  /** Looks again for the folder: its drive may be back, or gone. */
  async reopenFolder(): Promise<void> {
    try {
      await mkdir(this.#folder, { recursive: true })
      this.folderProblem = undefined
    } catch (error) {
      this.folderProblem = `The models folder ${this.#folder} cannot be opened (${messageOf(error)}). Plug the drive back in, or choose another folder in Models.`
    }
  }

  /** The files that moving to a folder would carry there. */
  async filesOutside(folder: string): Promise<readonly InstalledModel[]> {
    const target = await realFolder(resolve(folder))
    const folders = await Promise.all(this.files().map(model => realFolder(dirname(this.pathOf(model)))))
    return this.files().filter((_, index) => folders[index] !== target)
  }

  /** One file after another, so that each can be used whatever happens to the rest. */
  async moveTo(
    folder: string,
    { signal, onProgress }: { signal?: AbortSignal; onProgress?: (progress: MoveProgress) => void } = {},
  ): Promise<void> {
    const target = resolve(folder)
    await mkdir(target, { recursive: true })
    const files = await this.filesOutside(target)
    const used = files.find(({ sha256 }) => this.isLoaded(sha256))
    if (used) throw new StoreError('in_use', `${used.modelId} is running; stop it before moving models.`)
    const total = files.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0)
    let done = 0
    onProgress?.({ done, total })
    for (const model of files) {
      if (signal?.aborted)
        throw new StoreError(
          'cancelled',
          'Moving was stopped. The models not moved yet stay where they were.',
        )
      const { sha256, sizeBytes: size } = model
      const from = this.pathOf(model)
      const file = this.#fileFor(sha256, target)
      const onBytes = (bytes: number) => onProgress?.({ done: done + bytes, total })
      await moveFile({ from, to: this.pathOf({ file }), size, signal, onBytes })
      this.#update(sha256, { file })
      await this.#save()
      await rm(from, { force: true })
      done += size
    }
    if ((await realFolder(this.#folder)) !== (await realFolder(target)))
      await movePartials(this.#folder, target)
    this.#folder = target
    this.folderProblem = undefined
  }

  /** A server began to use the file; it can't be removed or moved until it ends. */
  markLoaded(sha256: string): void {
    this.#uses.set(sha256, (this.#uses.get(sha256) ?? 0) + 1)
  }

  markUnloaded(sha256: string): void {
    this.#uses.set(sha256, Math.max(0, (this.#uses.get(sha256) ?? 0) - 1))
  }

  isLoaded(sha256: string): boolean {
    return (this.#uses.get(sha256) ?? 0) > 0
  }

  get #defaultFolder(): string {
    return join(this.#root, 'models')
  }

  #fileFor(sha256: string, folder = this.#folder): string {
    const name = `${sha256}.gguf`
    return folder === this.#defaultFolder ? join('models', name) : join(folder, name)
  }

  #withDigest(sha256: string): InstalledModel | undefined {
    return this.#models.find(model => model.sha256 === sha256)
  }

  #update(sha256: string, fields: Partial<InstalledModel>): void {
    this.#models = this.#models.map(model => (model.sha256 === sha256 ? { ...model, ...fields } : model))
  }

  #save(): Promise<void> {
    return this.#list.write({ v: 1, models: this.#models })
  }

  async #fetch(request: Parameters<Downloader['download']>[0]): Promise<void> {
    const { sha256 } = request
    let running = this.#downloads.get(sha256)
    if (!running) {
      running = this.#downloader.download(request).finally(() => this.#downloads.delete(sha256))
      this.#downloads.set(sha256, running)
    }
    await running
  }
}

/** Where a folder really is, whatever links lead there. */
async function realFolder(folder: string): Promise<string> {
  return realpath(folder).catch(() => folder)
}
