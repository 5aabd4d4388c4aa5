import type { LocalEndpoint } from '@velmora/core/types'
import { Listeners, type Logger, messageOf, type SettingsTable } from '@velmora/ground'
import { InvalidInput } from '@velmora/ground/validate'
import { findModel, catalog as shippedCatalog } from '../catalog/catalog.ts'
import { detectHardware } from '../hardware/detectHardware.ts'
import type { LlamaServer } from '../server/LlamaServer.ts'
import type {
  AiStatus,
  Catalog,
  DownloadPlan,
  HardwareInfo,
  ModelChoice,
  ModelsFolderPreview,
  ModelsFolderView,
  TryChatEvent,
} from '../types/index.ts'
import { AiContext } from './AiContext.ts'
import { AiSettings } from './AiSettings.ts'
import { BuiltInModel } from './BuiltInModel.ts'
import { ChosenModel } from './ChosenModel.ts'
import { Companions } from './Companions.ts'
import { Downloads } from './Downloads.ts'
import { DriveWatch } from './DriveWatch.ts'
import { InstalledModels } from './InstalledModels.ts'
import { Leftovers } from './Leftovers.ts'
import { type LocalModelEndpoint, localEndpoints } from './localEndpoints.ts'
import { MainModel } from './MainModel.ts'
import { ModelsFolder } from './ModelsFolder.ts'
import { type NodeHello, nodeHello } from './nodeHello.ts'
import { ProcessFiles } from './ProcessFiles.ts'
import { startUp } from './startUp.ts'
import { statusView } from './statusView.ts'
import { TryOut } from './TryOut.ts'

export interface AiServiceDeps {
  /** The AI folder. */
  readonly dir: string
  readonly settings: SettingsTable
  readonly log: Logger
  readonly appVersion: string
  /** Whether Velmora's own model downloads by itself. */
  readonly autoBuiltIn: boolean
  readonly catalog?: Catalog
  readonly detect?: (folder: string) => Promise<HardwareInfo>
  readonly throttleMs?: number
  readonly builtInRetrySeconds?: number
  /** How often to look for the drive of the models, and after the chosen one. */
  readonly lookSeconds?: number
}

export type AiNews =
  | { readonly type: 'status'; readonly status: AiStatus }
  | { readonly type: 'chat'; readonly chat: TryChatEvent }
  /** Other models run than before, or in another state. */
  | { readonly type: 'servers' }

/**
 * The models of this computer: which suit it, how they get here, and which run.
 *
 * Where to read on: `Downloads` brings a model here, `MainModel` runs the one that does the tasks, and `startUp` starts
 * it again with Velmora. Tasks reach it by `agentEndpoint`, for which `ModelChoice` in the application asks.
 */
export class AiService {
  readonly #deps: AiServiceDeps
  readonly #news = new Listeners<[AiNews]>()
  readonly #context: AiContext
  readonly #processes: ProcessFiles
  readonly #main: MainModel
  readonly #chosen: ChosenModel
  readonly #companions: Companions
  readonly #downloads: Downloads
  readonly #builtIn: BuiltInModel
  readonly #installed: InstalledModels
  readonly #leftovers: Leftovers
  readonly #folder: ModelsFolder
  readonly #drive: DriveWatch
  readonly #tryOut = new TryOut(chat => this.#news.notify({ type: 'chat', chat }))
  #publishing: NodeJS.Timeout | undefined
  #started: Promise<void> | undefined
  #hasStarted = false

  constructor(deps: AiServiceDeps) {
    this.#deps = deps
    const { dir, log, catalog = shippedCatalog } = deps
    const serversChanged = () => this.#news.notify({ type: 'servers' })
    const settings = new AiSettings(deps.settings)
    const context = new AiContext({ dir, catalog, settings, log, changed: () => this.#changed() })
    this.#context = context
    const processes = new ProcessFiles(dir)
    this.#processes = processes
    const main = new MainModel({
      context,
      processes,
      serversChanged,
      isDamaged: model => this.#installed.isDamaged(model),
      failed: (...failure) => this.#chosen.failed(...failure),
    })
    this.#main = main
    const { lookSeconds = 5 } = deps
    const chosen = new ChosenModel({ context, main, lookSeconds })
    this.#chosen = chosen
    const companions = new Companions({ context, main, processes, serversChanged })
    this.#companions = companions
    const downloads = new Downloads(context, {
      modelInstalled: entry => main.welcome(entry),
      engineInstalled: () => (main.loaded ? main.changeEngine() : chosen.retry()),
      builtInFailed: () => this.#builtIn.failed(),
    })
    this.#downloads = downloads
    const { autoBuiltIn: automatic, builtInRetrySeconds: retrySeconds = 60 } = deps
    this.#builtIn = new BuiltInModel({ context, downloads, automatic, retrySeconds })
    this.#installed = new InstalledModels({ context, main, builtIn: this.#builtIn })
    this.#leftovers = new Leftovers({ context, downloads, main, companions })
    this.#folder = new ModelsFolder({
      context,
      downloads,
      main,
      chosen,
      companions,
      leftovers: this.#leftovers,
    })
    this.#drive = new DriveWatch({ context, lookSeconds, isBack: () => chosen.retry() })
  }

  subscribe(listener: (news: AiNews) => void): () => void {
    return this.#news.add(listener)
  }

  /** Opens the folder, reads the hardware and starts the chosen model, once. Never fails: the status tells. */
  start(): Promise<void> {
    const { detect = folder => detectHardware({ folder }) } = this.#deps
    this.#started ??= startUp({
      context: this.#context,
      processes: this.#processes,
      downloads: this.#downloads,
      chosen: this.#chosen,
      builtIn: this.#builtIn,
      detect,
    }).finally(() => {
      this.#hasStarted = true
      this.#changed()
      if (!this.#context.closed) this.#drive.start()
    })
    return this.#started
  }

  /** Ends every server. Downloads go on where they stopped the next time. */
  async shutdown(): Promise<void> {
    this.#context.closed = true
    clearTimeout(this.#publishing)
    this.#builtIn.stop()
    this.#drive.stop()
    this.#chosen.end()
    this.#tryOut.cancelAll()
    this.#downloads.tasks.stopAll()
    await Promise.allSettled([this.#companions.stopAll(), this.#main.stop(), this.#folder.stop()])
    this.#processes.noteCompanions([])
    this.#processes.noteMain(undefined)
  }

  status(): AiStatus {
    return statusView({
      context: this.#context,
      downloads: this.#downloads,
      main: this.#main,
      companions: this.#companions,
      installed: this.#installed,
      awaited: this.#awaited(),
    })
  }

  /** The model that starts with Velmora, until it has had its turn. */
  #awaited(): ModelChoice | undefined {
    return this.#hasStarted || !this.#chosen.isDue ? undefined : this.#context.settings.selected
  }

  /** What this computer has, once it was read. */
  hardware(): HardwareInfo | undefined {
    return this.#context.hardware?.reading?.hardware
  }

  /** Reads the hardware again. */
  async detect(): Promise<AiStatus> {
    const { hardware } = this.#context
    if (hardware && !hardware.running) await hardware.read()
    return this.status()
  }

  planModelDownload(modelId: string, variantId: string): Promise<DownloadPlan> {
    return this.#downloads.plans.forModel(modelId, variantId)
  }

  planRuntimeInstall(): Promise<DownloadPlan> {
    return this.#downloads.plans.forRuntime()
  }

  /** Begins what the plan with that token says. */
  startDownload(token: string, acceptLicense: boolean): AiStatus {
    this.#downloads.start(token, acceptLicense)
    return this.status()
  }

  cancelDownload(key: string): AiStatus {
    this.#downloads.cancel(key)
    return this.status()
  }

  retryDownload(key: string): AiStatus {
    this.#downloads.retry(key)
    return this.status()
  }

  dismissDownload(key: string): AiStatus {
    this.#downloads.dismiss(key)
    return this.status()
  }

  /** Offers the builds of llama.cpp again that did not work here. */
  async retryRuntimeBuilds(): Promise<AiStatus> {
    await this.#context.need().runtimes.clearFailures()
    await this.#context.hardware?.refresh()
    return this.#after()
  }

  /** Done when the model runs tasks. What is remembered starts with Velmora from now on. */
  load(modelId: string, variantId: string, options: { readonly remember?: boolean } = {}): Promise<void> {
    return this.#main.load(modelId, variantId, options)
  }

  async loadCompanion(modelId: string, variantId: string): Promise<AiStatus> {
    await this.#companions.load(modelId, variantId)
    return this.status()
  }

  async stopCompanion(modelId: string, variantId: string): Promise<AiStatus> {
    await this.#companions.stop(modelId, variantId)
    return this.status()
  }

  /** Only the user, or the next start of Velmora, brings it back. The models beside it go on. */
  async stop(): Promise<AiStatus> {
    this.#context.wish = 'off'
    await this.#main.stop()
    return this.#after()
  }

  setAutostart(enabled: boolean): AiStatus {
    this.#context.settings.autoload = enabled
    return this.#after()
  }

  async remove(modelId: string, variantId: string): Promise<AiStatus> {
    await this.#installed.remove(modelId, variantId)
    this.#news.notify({ type: 'servers' })
    return this.#after()
  }

  /** Reads the whole file and compares it with its digest. */
  async verify(modelId: string, variantId: string): Promise<AiStatus> {
    await this.#installed.verify(modelId, variantId)
    return this.status()
  }

  modelsFolder(): Promise<ModelsFolderView> {
    return this.#folder.view()
  }

  previewModelsFolder(folder: string): Promise<ModelsFolderPreview> {
    return this.#folder.preview(folder)
  }

  /** Without a folder, the usual one. */
  async setModelsFolder(folder: string | undefined, move: boolean): Promise<AiStatus> {
    await this.#folder.set(folder, move)
    return this.status()
  }

  /** Takes away what earlier downloads and versions left. */
  async removeLeftovers(): Promise<AiStatus> {
    await this.#leftovers.remove()
    return this.status()
  }

  /** The answer follows as news. */
  tryPrompt(prompt: string): { readonly chatId: string } {
    return { chatId: this.#tryOut.ask(this.#main.server, prompt) }
  }

  cancelTry(chatId: string): void {
    this.#tryOut.cancel(chatId)
  }

  /** An address from the catalogue. */
  linkFor(link: 'upstream' | 'license' | 'runtime', modelId = ''): string {
    const { catalog } = this.#context
    if (link === 'runtime') return catalog.runtime.releaseUrl
    const model = findModel(modelId, catalog)
    if (!model) throw new InvalidInput('That model is not in the catalog.')
    return link === 'license' ? model.license.url : model.upstream.url
  }

  /** The main model, for tasks. Ask at every use: port and key change. */
  agentEndpoint(): LocalEndpoint | undefined {
    const { isCramped, missingBytes, server } = this.#main
    const endpoint = isCramped ? undefined : server?.endpoint()
    return endpoint && missingBytes > 0 ? { ...endpoint, lacksMemory: true } : endpoint
  }

  /** To be called when a task begins or goes on: unless the user stopped it, the chosen model runs for it. */
  need(): void {
    this.#chosen.need()
  }

  /** To be called when the computer is back: what kept the chosen model from running may have gone. */
  wake(): void {
    this.#chosen.retry()
  }

  /** Why tasks can't have the model that is wanted, and what to do about it. */
  trouble(): string | undefined {
    const { hardware, store } = this.#context
    if (hardware?.reading?.recommendation.isPossible === false && store?.list().length === 0)
      return 'No model can run on this computer: tasks need your own Anthropic key (Settings → Account and AI).'
    return this.#chosen.problem
  }

  /** What tasks wait for while their model starts, or the first one is being downloaded. */
  arrival(): string | undefined {
    const { catalog, store } = this.#context
    const nameOf = (modelId: string | null) => findModel(modelId ?? '', catalog)?.name ?? 'The model'
    const { loaded, isCramped } = this.#main
    if (isCramped)
      return `There is too little free memory for ${nameOf(loaded?.modelId ?? null)} to do tasks. Close some programs.`
    const starting = loaded ?? this.#main.loading ?? this.#awaited()
    if (starting) return `${nameOf(starting.modelId)} is starting.`
    const coming = this.#downloads.tasks
      .views()
      .find(({ kind, phase }) => kind === 'model' && phase === 'downloading')
    if (!coming || store?.list().length !== 0) return undefined
    return `${nameOf(coming.modelId)} is still downloading.`
  }

  /** All models that answer now, the main one first. */
  localEndpoints(): readonly LocalModelEndpoint[] {
    return localEndpoints(this.#context.catalog, this.#main, this.#companions)
  }

  /** Whether there is, or soon will be, a model for the user's other devices. */
  serving(): boolean {
    return this.#main.loaded !== undefined
  }

  /** The main model, if it is that one and answers. */
  engineFor(modelId: string): LlamaServer | undefined {
    const { server } = this.#main
    return server?.endpoint()?.model === modelId ? server : undefined
  }

  helloInfo(): NodeHello {
    return nodeHello(this.#context, this.#main, this.#deps.appVersion)
  }

  /** The status after a change that the page hears of too. */
  #after(): AiStatus {
    this.#changed()
    return this.status()
  }

  /** However much changes at once, the page gets one status of the end. */
  #changed(): void {
    if (this.#publishing || this.#context.closed) return
    const { throttleMs = 200 } = this.#deps
    this.#publishing = setTimeout(() => {
      this.#publishing = undefined
      if (this.#context.closed) return
      try {
        this.#news.notify({ type: 'status', status: this.status() })
      } catch (error) {
        this.#context.log.warn(`models: status failed: ${messageOf(error)}`)
      }
    }, throttleMs).unref()
  }
}
