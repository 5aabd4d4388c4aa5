import { mkdir, readdir, realpath, rm } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { Downloader, type DownloadProgress, fileSize } from '@velmora/download'
import { JsonFile, messageOf } from '@velmora/ground'
import type { CatalogModel, CatalogVariant, MoveProgress } from '../types/index.ts'
import { type InstalledModel, keyOf, parseInstalled } from './InstalledModel.ts'
import { ModelList } from './ModelList.ts'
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

/** Digests of files that have to stay, also if the list doesn't have them. */
interface NeededFiles {
  /** Of which a part is here. */
  readonly parts: readonly string[]
  /** A file that is here already needn't be downloaded. */
  readonly models: readonly string[]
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
  readonly #list: ModelList
  readonly #downloader: Downloader
  readonly #downloads = new Map<string, Promise<unknown>>()
  /** How many servers use a file, by its digest. */
  readonly #uses = new Map<string, number>()
  #folder: string

  static async open({ root, folder, downloader = new Downloader() }: Options): Promise<ModelStore> {
    await mkdir(join(root, 'models'), { recursive: true })
    const file = new JsonFile(join(root, 'installed.json'), parseInstalled)
    const { models, dropped, repairs } = await recoverList(file, root)
    const list = new ModelList(file, models)
    const store = new ModelStore(root, list, downloader, repairs)
    if (folder) {
      store.#folder = resolve(folder)
      await store.reopenFolder()
    }
    for (const place of new Set([store.#defaultFolder, store.#folder])) await removeHalfCopies(place)
    if (dropped) await list.save()
    return store
  }

  private constructor(root: string, list: ModelList, downloader: Downloader, repairs: readonly string[]) {
    this.#root = root
    this.#list = list
    this.#downloader = downloader
    this.repairs = repairs
    this.#folder = this.#defaultFolder
  }

  list(): readonly InstalledModel[] {
    return this.#list.all
  }

  get(modelId: string, variantId?: string): InstalledModel | undefined {
    return this.#list.get(modelId, variantId)
  }

  pathOf({ file }: Pick<InstalledModel, 'file'>): string {
    return resolve(this.#root, file)
  }

  /** One entry for each file. */
  files(): readonly InstalledModel[] {
    return this.#list.files()
  }

  /** Where new files go. */
  get folder(): string {
    return this.#folder
  }

  get usesDefaultFolder(): boolean {
    return this.#folder === this.#defaultFolder
  }

  /** Whether the user's folder has models, so that it must be there. */
  get holdsModels(): boolean {
    return this.#filesHere().length > 0
  }

  partPath(sha256: string): string {
    return `${this.pathOf({ file: this.#fileFor(sha256) })}.part`
  }

  /** What is still to be downloaded of a variant. */
  async remainingBytes({ sha256, sizeBytes }: CatalogVariant): Promise<number> {
    if (this.#list.withDigest(sha256)) return 0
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
    if (!this.#list.withDigest(sha256))
      await this.#fetch({
        url,
        dest: this.pathOf({ file }),
        sha256,
        size: sizeBytes,
        begins: 'GGUF',
        ...running,
      })

    const same = this.#list.withDigest(sha256)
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
    await this.#list.add(model)
    if (installed && !this.isLoaded(installed.sha256)) await this.#removeUnlisted(installed)
    return model
  }

  /** The file stays as long as another entry means it. */
  async remove(modelId: string, variantId: string): Promise<void> {
    const model = this.get(modelId, variantId)
    const key = keyOf({ modelId, variantId })
    if (!model) throw new StoreError('not_installed', `${key} is not installed.`)
    if (this.isLoaded(model.sha256))
      throw new StoreError('in_use', `${key} is loaded; stop it before removing it.`)
    await this.#list.remove(model)
    await this.#removeUnlisted(model)
  }

  /** Compares the whole file with its digest. */
  async verify(modelId: string, variantId: string, signal?: AbortSignal): Promise<ModelVerifyResult> {
    const model = this.get(modelId, variantId)
    if (!model) return { ok: false, reason: 'not installed', full: false }
    const result = await verifyFile(this.pathOf(model), model, signal)
    if (result.ok) await this.#list.update(model.sha256, { verifiedAt: new Date().toISOString() })
    return result
  }

  /**
   * New files go there, and unfinished ones are taken along; the finished ones that are here stay where they are.
   * Without a folder, the usual one.
   */
  async setFolder(folder = this.#defaultFolder, signal?: AbortSignal): Promise<void> {
    const chosen = resolve(folder)
    await mkdir(chosen, { recursive: true })
    await this.#findAgain(chosen)
    await this.#enter(chosen, signal)
  }

  /** Looks again for the folder: its drive may be back, or gone. Where no models are listed, it is made if missing. */
  async reopenFolder(): Promise<void> {
    const reason = await this.#whyClosed()
    this.folderProblem =
      reason &&
      `The models folder ${this.#folder} cannot be opened (${reason}). Plug the drive back in, or choose another folder in Models.`
  }

  /** The files that moving to a folder would carry there. */
  async filesOutside(folder: string): Promise<readonly InstalledModel[]> {
    const target = resolve(folder)
    const there = await realFolder(target)
    const outside = await Promise.all(
      this.files().map(async model => {
        const isThere = (await realFolder(dirname(this.pathOf(model)))) === there
        return !isThere && !(await this.#isFoundIn(target, model))
      }),
    )
    return this.files().filter((_, index) => outside[index])
  }

  /** One file after another, so that each can be used whatever happens to the rest. */
  async moveTo(
    folder: string,
    { signal, onProgress }: { signal?: AbortSignal; onProgress?: (progress: MoveProgress) => void } = {},
  ): Promise<void> {
    const target = resolve(folder)
    await mkdir(target, { recursive: true })
    await this.#findAgain(target)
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
      await this.#list.update(sha256, { file })
      await rm(from, { force: true })
      done += size
    }
    await this.#enter(target, signal)
  }

  /** Files that nothing needs: parts of downloads that nobody wants any more, and models that the list doesn't have. */
  async leftovers(needed: NeededFiles): Promise<readonly string[]> {
    const folders = new Set([this.#folder, this.#defaultFolder])
    const found = await Promise.all(
      [...folders].map(async folder => {
        const names = await readdir(folder).catch(() => [])
        return names.filter(name => this.#isLeftover(name, folder, needed)).map(name => join(folder, name))
      }),
    )
    return found.flat()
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

  /** Nothing when files can be written. */
  async #whyClosed(): Promise<string | undefined> {
    const sizes = await Promise.all(this.#filesHere().map(fileSize))
    // A drive may leave its empty place behind, where nothing must be written as if it were there.
    if (sizes.length > 0) return sizes.some(size => size > 0) ? undefined : 'its models are not there'
    try {
      await mkdir(this.#folder, { recursive: true })
      return undefined
    } catch (error) {
      return messageOf(error)
    }
  }

  /** The files of models that are to be in the user's folder. */
  #filesHere(): readonly string[] {
    if (this.usesDefaultFolder) return []
    return this.list()
      .map(model => this.pathOf(model))
      .filter(path => dirname(path) === this.#folder)
  }

  async #enter(folder: string, signal: AbortSignal | undefined): Promise<void> {
    if ((await realFolder(this.#folder)) !== (await realFolder(folder)))
      await movePartials(this.#folder, folder, signal)
    this.#folder = folder
    this.folderProblem = undefined
  }

  /** Models whose folder has another name now, or is on a drive that has. */
  async #findAgain(folder: string): Promise<void> {
    const files = this.files()
    const found = await Promise.all(files.map(model => this.#isFoundIn(folder, model)))
    for (const [index, { sha256 }] of files.entries())
      if (found[index]) await this.#list.update(sha256, { file: this.#fileFor(sha256, folder) })
  }

  /** Not where the list says, but there. */
  async #isFoundIn(folder: string, model: InstalledModel): Promise<boolean> {
    const [here, there] = await Promise.all(
      [model.file, this.#fileFor(model.sha256, folder)].map(file => fileSize(this.pathOf({ file }))),
    )
    return here === 0 && there === model.sizeBytes
  }

  /** The file stays as long as an entry means it. */
  async #removeUnlisted(model: InstalledModel): Promise<void> {
    if (!this.#list.withDigest(model.sha256)) await rm(this.pathOf(model), { force: true })
  }

  #isLeftover(name: string, folder: string, { parts, models }: NeededFiles): boolean {
    const [, digest = '', part] = /^([0-9a-f]{64})\.gguf(\.part(?:\.json)?)?$/.exec(name) ?? []
    if (!digest) return false
    if (part) return !parts.includes(digest) && !this.#downloads.has(digest)
    // In a folder of the user's, another Velmora may keep models too.
    return folder === this.#defaultFolder && !models.includes(digest) && !this.#list.withDigest(digest)
  }

  get #defaultFolder(): string {
    return join(this.#root, 'models')
  }

  #fileFor(sha256: string, folder = this.#folder): string {
    const name = `${sha256}.gguf`
    return folder === this.#defaultFolder ? join('models', name) : join(folder, name)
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

/** What a crash left of moving models there. */
async function removeHalfCopies(folder: string): Promise<void> {
  const names = await readdir(folder).catch(() => [])
  const halves = names.filter(name => /^[0-9a-f]{64}\.gguf.*\.moving$/.test(name))
  await Promise.all(halves.map(name => rm(join(folder, name), { force: true })))
}

/** Where a folder really is, whatever links lead there. */
async function realFolder(folder: string): Promise<string> {
  return realpath(folder).catch(() => folder)
}
